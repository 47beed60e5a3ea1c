import { Icon } from "@ui/icons";
import { Button, toast } from "@ui/kit";
import { createEffect, createSignal, type JSX, on, onCleanup, Show } from "solid-js";
import { isMemberId } from "../../boards/record";
import { type BoardRemoval, createBoardRemoval } from "../../boards/removal";
import { useBoards } from "../../boards/state";
import type { MediaItem } from "../../client";
import { useOrvel } from "../../root/context";
import { NoticeToast } from "../../root/notice-toast";
import { createSaverList, formatCompactCount } from "../../tiles/people";
import { useReactions } from "../reactions/state";
import { LikeControl, LikeErrorRow } from "./likes";
import { MediaActionMenu } from "./menu";
import { SaverStack } from "./savers";
import { createShareLink } from "./share";
import { Colors, Source, Uploader, Words } from "./story";

const ITS_PEOPLE = "Only people on its boards see it.";
/** Why the picture couldn't be taken off the board. */
function RemovalRow(props: { removal: BoardRemoval }) {
  const { state, refresh } = props.removal;
  return (
    <Show when={state().error}>
      <div role="alert" class="flex flex-wrap items-center gap-2 text-destructive-text text-xs">
        {state().error}
        <Show when={state().uncertain}>
          <Button
            variant="secondary"
            class="max-md:h-11"
            disabled={state().pending}
            onClick={() => void refresh()}
          >
            Try again
          </Button>
        </Show>
      </div>
    </Show>
  );
}

/** All that is told of an open picture, and what can be done with it. */
export function MediaInfoPanel(props: {
  item: MediaItem;
  viewCount: number;
  /** The picture is shown at full size over everything. */
  isFullSize: boolean;
  children?: JSX.Element;
}) {
  const { client, viewer, place, geometry, collection } = useOrvel();
  // The panel belongs to one picture; another one gets a panel of its own.
  const { id } = props.item;
  const viewerId = viewer().id;
  const { likes, reports, owner } = useReactions();
  const boards = useBoards();
  const entry = likes.acquire(props.item);
  onCleanup(entry.release);
  const savers = createSaverList(client, id, viewerId, props.item.savedCount ?? 0, boards.saves.revision);
  const removal = createBoardRemoval(
    client,
    boards.saves,
    () => {
      const { searchParams } = place.url();
      const boardId = searchParams.get("boardId") ?? searchParams.get("board");
      return isMemberId(boardId) ? { itemId: id, boardId } : null;
    },
    boards.creator.locked,
    () => toast("Removed from the board.", { duration: 6000 }),
  );
  /** What is open of the panel's own. */
  const [opened, setOpened] = createSignal<"menu" | "savers" | null>(null);
  const open = (what: "menu" | "savers", isOpen: boolean) => {
    setOpened((now) => (isOpen ? what : now === what ? null : now));
    if (isOpen) boards.closePicker();
  };
  // A picture of one's own goes with its boards, onto everybody's wall and off it.
  const life = new AbortController();
  onCleanup(() => life.abort());
  createEffect(
    on(
      boards.saves.revision,
      () => {
        if (props.item.ownerId !== viewerId) return;
        client.image(id, life.signal).then(
          ({ isPrivate = false }) => collection.update(id, { isPrivate }),
          () => {},
        );
      },
      { defer: true },
    ),
  );
  const link = createShareLink(client, id);
  let likeButton: HTMLButtonElement | undefined;

  const isPicking = () => boards.pickerOpen(id);
  const isElsewhere = () =>
    !!boards.picked() || props.isFullSize || !!reports.state()?.open || !!owner.state()?.open;
  const closeOwn = () => void setOpened(null);
  createEffect(on(isElsewhere, (isElsewhere) => isElsewhere && closeOwn()));

  onCleanup(boards.savedStates.watch(id));
  const isSaved = () => boards.isSaved(id, props.item.viewerSaved);
  return (
    <aside
      id="viewer-info-sidebar"
      aria-label="Media information"
      class="flex min-w-0 flex-1 flex-col gap-5 px-2 pb-4 text-sm max-md:px-4"
    >
      <fieldset aria-label="Media stats" class="-ml-1 flex h-7 items-center gap-2 text-muted-foreground">
        <span class="flex items-center" title="Board adds">
          <Icon name="bookmark" title="Board adds" />
          {formatCompactCount(savers.savedCount())}
        </span>
        <span class="flex items-center" title="Viewer opens">
          <Icon name="eye-on" title="Viewer opens" />
          {formatCompactCount(props.viewCount)}
        </span>
        <MediaActionMenu
          item={props.item}
          removal={removal}
          isOpen={opened() === "menu"}
          onOpen={(isOpen) => open("menu", isOpen)}
          isSharing={link.pending()}
          hasShared={link.copied()}
          onShare={() => void link.share()}
        />
      </fieldset>
      <Show when={props.item.isPrivate}>
        <p class="flex items-center gap-1 text-muted-foreground">
          <Icon name="lock-closed-small" class="-mx-1 shrink-0" />
          Private. {ITS_PEOPLE}
        </p>
      </Show>
      <Words item={props.item} />
      <Show when={props.item.ownerId}>{(ownerId) => <Uploader item={props.item} ownerId={ownerId()} />}</Show>
      <Colors item={props.item} />
      <Source item={props.item} />
      <footer class="mt-auto flex flex-col gap-2">
        <div class="flex flex-wrap items-center gap-2">
          <LikeControl
            mediaId={id}
            entry={entry}
            buttonRef={(button) => (likeButton = button)}
            blocked={!!opened() || isElsewhere()}
            onOpen={() => {
              closeOwn();
              boards.closePicker();
            }}
          />
          <SaverStack
            list={savers}
            isOpen={opened() === "savers"}
            onOpen={(isOpen) => open("savers", isOpen)}
          />
          <span class="ml-auto" />
          {props.children}
          <Button
            class="text-sm max-md:h-11 max-md:px-4"
            variant={isSaved() ? "secondary" : "default"}
            aria-haspopup="dialog"
            aria-expanded={isPicking()}
            onClick={(event) => {
              closeOwn();
              boards.pick(props.item, event.currentTarget);
            }}
          >
            {isSaved() ? "Saved" : "Save to board"}
          </Button>
        </div>
        <LikeErrorRow entry={entry} likeButton={() => likeButton} />
        <RemovalRow removal={removal} />
        <Show when={link.message() && !link.copied()}>
          <p role="status" class="text-xs">
            {link.message()}
          </p>
        </Show>
      </footer>
      <Show when={link.told()}>
        <NoticeToast
          kind="success"
          message={props.item.isPrivate ? `${link.message()} ${ITS_PEOPLE}` : link.message()}
          thumbnail={<img src={geometry.layerSource(props.item)} alt="" />}
          onDismiss={link.dismiss}
        />
      </Show>
    </aside>
  );
}
