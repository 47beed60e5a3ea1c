/*
 * Shows the view count, title, description and owner of one item, with the caller's actions in a
 * footer that is hidden while empty.
 */
import { Icon } from "@ui/icons";
import { type JSX, Show } from "solid-js";
import type { MediaItem } from "../client";

/**
 * At most one fraction digit: 1234 becomes 1.2K, and 1000 becomes 1K.
 */
const short = new Intl.NumberFormat("en", { notation: "compact", maximumFractionDigits: 1 });

/** What is told of a picture beside it. */
export function MediaInfo(props: {
  item: MediaItem;
  /**
   * Separate from the item, because the caller can learn a newer count than the item carries.
   */
  viewCount: number;
  /** What can be done with it. */
  children?: JSX.Element;
}) {
  const owner = () => {
    const { ownerUsername, ownerDisplayName } = props.item;
    return ownerUsername ? `@${ownerUsername.replace(/^@+/, "")}` : ownerDisplayName;
  };
  return (
    <aside
      aria-label="About this picture"
      class="flex min-w-0 flex-1 flex-col gap-5 px-2 pb-4 text-sm max-md:px-4"
    >
      <p class="-ml-1 flex h-7 items-center text-muted-foreground" title="Viewer opens">
        <Icon name="eye-on" />
        {short.format(props.viewCount)}
      </p>
      <div>
        <h1 class="select-text font-medium text-xl tracking-[-0.015em]">{props.item.title || "Untitled"}</h1>
        <Show when={props.item.description}>
          <p class="mt-1.5 max-w-[44ch] select-text whitespace-pre-line text-muted-foreground leading-[18px]">
            {props.item.description}
          </p>
        </Show>
      </div>
      <Show when={owner()}>
        <p class="font-medium">{owner()}</p>
      </Show>
      <footer class="mt-auto flex flex-wrap items-center justify-end gap-2 empty:hidden">
        {props.children}
      </footer>
    </aside>
  );
}
