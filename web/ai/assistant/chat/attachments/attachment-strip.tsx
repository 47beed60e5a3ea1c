/*
 * Draws the attachments waiting to go with a message as a row of square tiles that wraps, and
 * nothing while there are none. The list comes from ./strip and a tile's button hands its id back
 * there, so nothing is kept here.
 */
import { Icon } from "@ui/icons";
import { cn, Spinner } from "@ui/kit";
import { For, Show } from "solid-js";
import { DurationBadge } from "./duration-badge";
import { type AttachmentTile, attachments, removeAttachment } from "./strip";

/** What goes with the next message, as small pictures. */
export function AttachmentStrip() {
  return (
    <Show when={attachments().length}>
      <ul aria-label="Attachments" class="flex flex-wrap gap-1 px-1 pt-1.5 pb-0.5">
        <For each={attachments()}>{(tile) => <Tile tile={tile} />}</For>
      </ul>
    </Show>
  );
}

/**
 * A thumbnail wins over everything else. Without one, a failed tile shows a cross and any other a
 * spinner, so a file that is still being read can be removed too.
 */
function Tile(props: { tile: AttachmentTile }) {
  // A function, because Solid runs a component's body only once: a plain value would keep the
  // first status, and a tile that fails later would go on spinning.
  const isFailed = () => props.tile.status === "failed";
  return (
    <li
      title={isFailed() ? `${props.tile.name} — ${props.tile.error}` : props.tile.name}
      class="group/tile relative size-12"
    >
      <div
        class={cn(
          "relative grid size-full place-items-center overflow-hidden rounded-md bg-input-fill",
          isFailed() && "outline outline-destructive-text",
        )}
      >
        <Show
          when={props.tile.ready?.thumb}
          fallback={
            <Show when={isFailed()} fallback={<Spinner label={`Reading ${props.tile.name}`} />}>
              <Icon name="close-remove-small" title={props.tile.error} class="text-destructive-text" />
            </Show>
          }
        >
          {(thumb) => (
            <img src={thumb()} alt={props.tile.name} draggable={false} class="size-full object-cover" />
          )}
        </Show>
        <DurationBadge seconds={props.tile.ready?.duration} />
      </div>
      <button
        type="button"
        aria-label={`Remove ${props.tile.name}`}
        class="absolute -top-1 -right-1 size-4 rounded-full bg-inset text-inset-foreground opacity-0 focus-visible:opacity-100 group-hover/tile:opacity-100"
        onClick={() => removeAttachment(props.tile.id)}
      >
        <Icon name="close-remove-small" class="size-4 p-0.5" />
      </button>
    </li>
  );
}
