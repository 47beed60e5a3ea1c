/*
 * Shows a small bar over the plane while it holds a search for similar pictures: a thumbnail of
 * the picture searched from, the state of the search, the owner and a button to close. It keeps no
 * state of its own; everything comes from `search`, and closing is left to the caller through
 * `onClose`.
 */
import { Icon } from "@ui/icons";
import { Button } from "@ui/kit";
import { Show } from "solid-js";
import { OwnerLink } from "../profile/links";
import type { SimilarSearch } from "./controller";
import { FAST_MOTION_BAND, pictureUrl } from "./image-cache";

/**
 * Keyed by the status type, so a status added to the controller won't compile until it has a text
 * here.
 */
const TEXTS: Record<SimilarSearch["status"], string> = {
  loading: "Finding similar",
  empty: "No similar images found",
  failed: "Couldn't load similar images",
  ready: "Showing similar",
};

/** Says what the plane shows instead of everything, and leads back. */
export function SimilarImagesToast(props: { search: SimilarSearch; onClose(): void }) {
  // What the plane has loaded is there at once.
  const thumbnail = () => pictureUrl(props.search.tile, FAST_MOTION_BAND);
  // As a polite status region, a change from "Finding similar" to its outcome is read out without
  // interrupting. The thumbnail's empty `alt` keeps it out of that, and without a picture address
  // no image is rendered.
  return (
    <div
      role="status"
      aria-live="polite"
      class="app-toast space-similar-toast absolute bottom-4 left-1/2 flex max-w-[calc(100%-32px)] -translate-x-1/2 items-center gap-2.5 rounded-xl border border-border bg-background p-2 shadow-panel max-[821px]:bottom-[calc(84px+env(safe-area-inset-bottom))]"
    >
      <Show when={thumbnail()}>
        <img src={thumbnail()} alt="" class="size-8 shrink-0 rounded-sm object-cover" />
      </Show>
      <span class="flex min-w-0 flex-col whitespace-nowrap text-xs">
        <b class="truncate font-medium text-sm">{TEXTS[props.search.status]}</b>
        <OwnerLink
          item={props.search.tile.item}
          class="space-similar-toast-owner flex max-w-full self-start text-muted-foreground hover:text-foreground"
        />
      </span>
      <Button
        variant="ghost"
        size="icon-square"
        aria-label="Close similar search"
        title="Close similar search"
        class="ml-2 text-muted-foreground hover:text-foreground max-[821px]:size-11"
        onClick={() => props.onClose()}
      >
        <Icon name="close-remove-small" />
      </Button>
    </div>
  );
}
