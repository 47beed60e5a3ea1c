/*
 * Wraps its children in a context menu with one entry that copies a picture, and reports the
 * attempt in a notice. Picking the entry runs copy(), which shows a loading notice, waits for
 * copyPictureToClipboard and then replaces the notice with success or error. The counter newest
 * and one shared timer tie the notice to the latest attempt.
 */
import { ContextMenu, ContextMenuContent, ContextMenuItem, ContextMenuTrigger } from "@ui/kit";
import { createSignal, type JSX, onCleanup, Show } from "solid-js";
import { NoticeToast } from "../../root/notice-toast";
import { copyPictureToClipboard, PictureCopyUnavailableError } from "./copy";

const SUCCESS_MS = 2800;
const ERROR_MS = 4000;

interface CopyToast {
  kind: "loading" | "success" | "error";
  message: string;
}

/** Copies the picture inside it from a menu at the pointer. */
export function ImageCopyMenu(props: {
  sources(): readonly string[];
  /** A small picture for the notice that it worked. */
  thumbnail?: string | undefined;
  class?: string;
  style?: JSX.CSSProperties;
  children: JSX.Element;
}) {
  const [told, setTold] = createSignal<CopyToast | null>(null);
  let newest = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  onCleanup(() => {
    // Raising the counter makes a copy still under way stale, so it sets no notice or timer once
    // the menu is gone. The copy itself isn't cancelled.
    newest++;
    clearTimeout(timer);
  });
  const tell = (toast: CopyToast, ms?: number) => {
    // A timer left from an earlier notice would clear this one too soon. Without ms, as for
    // loading, the notice stays until the next one or a dismissal.
    clearTimeout(timer);
    setTold(toast);
    if (ms) timer = setTimeout(() => setTold(null), ms);
  };

  async function copy(): Promise<void> {
    // Two quick picks get 1 and 2. When the first settles, 1 no longer equals newest and its
    // result goes untold.
    const own = ++newest;
    tell({ kind: "loading", message: "Copying image…" });
    try {
      await copyPictureToClipboard(props.sources());
      if (own === newest) tell({ kind: "success", message: "Copied image" }, SUCCESS_MS);
    } catch (error) {
      if (own !== newest) return;
      const message =
        error instanceof PictureCopyUnavailableError ? error.message : "Could not copy the image";
      tell({ kind: "error", message }, ERROR_MS);
    }
  }
  return (
    <ContextMenu>
      <ContextMenuTrigger class={props.class} style={props.style}>
        {props.children}
      </ContextMenuTrigger>
      <ContextMenuContent class="orvel min-w-40" aria-label="Image actions">
        <ContextMenuItem onSelect={() => void copy()}>Copy image</ContextMenuItem>
      </ContextMenuContent>
      <Show when={told()}>
        {(told) => (
          <NoticeToast
            kind={told().kind}
            message={told().message}
            thumbnail={
              told().kind === "success" && props.thumbnail ? <img src={props.thumbnail} alt="" /> : undefined
            }
            onDismiss={() => setTold(null)}
          />
        )}
      </Show>
    </ContextMenu>
  );
}
