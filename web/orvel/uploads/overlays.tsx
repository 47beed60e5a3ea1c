/*
 * Puts the upload dialog, library picker, drop veil, create menu and closing toast on the page,
 * each driven by the shared uploads state. The children report back through callbacks that change
 * this state, which in turn shows or removes them.
 */
import { closeOnBack } from "@ui/controls";
import { batch, createSignal, Show } from "solid-js";
import { useBoards } from "../boards/state";
import type { MediaItem } from "../client";
import { mediaSources } from "../pictures/sources";
import { useOrvel } from "../root/context";
import { NoticeToast } from "../root/notice-toast";
import { CreateMenuSheet } from "./create-menu";
import { UploadDialog } from "./dialog";
import { PageFileDropOverlay } from "./drop";
import { OrvelLibraryPicker } from "./own-library";
import { useUploads } from "./state";

/** What shows itself while somebody adds something, and at the end of it. */
export function Uploads() {
  const uploads = useUploads();
  // These are accessors and functions, so taking them out of the object loses no reactivity; the
  // value is read at each call.
  const { sheet, trigger, libraryRequest, isDragging, result, createMenu, setCreateMenu, open } = uploads;
  const { client } = useOrvel();
  const boards = useBoards();
  // What is being sent arrives though somebody leaves Orvel.
  closeOnBack(
    () => !!createMenu() || (sheet.isOpen() && !sheet.locked()),
    () => {
      // Back closes whichever of the two is open. A locked sheet with no menu isn't covered by the
      // condition above, so back leaves it alone.
      setCreateMenu(undefined);
      sheet.close();
    },
  );
  /** One covers Orvel in the place of the other. */
  const leaveMenuFor = (mode: "file" | "url", from: HTMLElement) =>
    batch(() => {
      // In one batch the menu goes and the sheet comes, without a moment in which neither or both
      // are drawn. The opening element is handed on as the argument, so clearing the signal
      // doesn't lose it.
      setCreateMenu(undefined);
      open(mode, from);
    });
  // The keyed blocks are built anew when their value changes, so a second result gets a fresh
  // toast instead of the state of the first.
  return (
    <>
      <UploadDialog controller={sheet} trigger={trigger()} />
      <Show when={libraryRequest()} keyed>
        {({ media, settle, fail }) => <OrvelLibraryPicker media={media} onPick={settle} onFail={fail} />}
      </Show>
      <Show when={isDragging()}>
        <PageFileDropOverlay />
      </Show>
      <Show when={createMenu()} keyed>
        {(from) => (
          <CreateMenuSheet
            client={client}
            trigger={from}
            onChooseFiles={() => leaveMenuFor("file", from)}
            onChooseLink={() => leaveMenuFor("url", from)}
            onCreated={boards.created}
            onClose={() => setCreateMenu(undefined)}
          />
        )}
      </Show>
      <Show when={result()} keyed>
        {({ message, item }) => (
          <NoticeToast
            message={message}
            thumbnail={item && <ResultPicture item={item} />}
            onDismiss={uploads.clearResult}
          />
        )}
      </Show>
    </>
  );
}

function ResultPicture(props: { item: MediaItem }) {
  /** The service had nothing to draw it with: a film shows itself. */
  const [hasNone, setNone] = createSignal(false);
  // An image that fails stays an image element; the change to a video needs both the failed load
  // and a media type of "video".
  return (
    <Show
      when={hasNone() && props.item.mediaType === "video"}
      fallback={<img src={mediaSources.layerSource(props.item)} alt="" onError={() => setNone(true)} />}
    >
      <video src={props.item.src} muted playsinline preload="metadata" />
    </Show>
  );
}
