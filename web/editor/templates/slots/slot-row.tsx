/*
 * Draws one row of a template's slot list: number, thumbnail, name, a warning for a frozen clip,
 * and a remove button. Selection, dragging and the slot itself come in as props, and presses go
 * back out through callbacks, so the row decides nothing about the list. Hover is shared through
 * the signals in picked-slots: the row writes the list's signal and lights up for either that one
 * or the canvas's. The inner buttons stop their events on the way up, since the row itself listens
 * for presses and clicks.
 */
import { entityDisplayName, findEntityByKey, referencedFrameKey } from "@document/commands";
import type { EditorWorld } from "@document/world/core";
import { isSampleCardPath } from "@templates/slots/sample-cards";
import type { SlotState } from "@templates/slots/slots";
import { velkTrimLeavesFrozen } from "@templates/slots/timing";
import { useDocumentValue, useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import { cn, TooltipIconButton } from "@ui/kit";
import { type JSX, onCleanup, Show } from "solid-js";
import { getCanvasHoveredSlot, getListHoveredSlot, setListHoveredSlot } from "./picked-slots";
import { SlotThumbnail } from "./slot-thumbnail";

/**
 * Tries the image string in order: nothing, a reference to a scene, a sample card, then an asset.
 * The scene panel calls this too, so a slot has the same name in the list and in its own settings.
 */
export function nameOfSlot(world: EditorWorld, image: string): string {
  if (!image) return "Empty";
  const frameKey = referencedFrameKey(image);
  if (frameKey === null) {
    // The digit between a zero and the extension becomes the number, so a path ending in 03.svg
    // gives "Placeholder 3". Without a match the number is empty, and trim removes the space that
    // would be left.
    if (isSampleCardPath(image)) return `Placeholder ${/0(\d)\.svg$/.exec(image)?.[1] ?? ""}`.trim();
    return world.assets.get(image)?.name ?? "Missing";
  }
  const frame = findEntityByKey(world, frameKey);
  return frame === null ? "Missing scene" : entityDisplayName(world, frame);
}

/** One slot in the list of a template's pictures. */
export function SlotRow(props: {
  templateKey: string;
  index: number;
  /**
   * Its hidden flag dims the thumbnail and the name to half opacity, just as unseenBecause does.
   */
  slot: SlotState;
  /** Its number on the canvas; undefined where there is only one slot. */
  number: JSX.Element;
  /** Why it isn't shown, though nobody hid it. */
  unseenBecause?: string;
  /** What the slot is called. */
  label?: string;
  selected: boolean;
  /** It is being dragged. */
  raised: boolean;
  style: JSX.CSSProperties;
  /** How long the template takes. */
  loopSec: number;
  /**
   * Gets a pointerdown anywhere on the row except on its buttons.
   */
  onPress: (event: PointerEvent) => void;
  onPick: (event: MouseEvent) => void;
  /**
   * Called from the thumbnail and from the frozen-clip warning, as both lead to the slot's
   * settings.
   */
  onOpen: () => void;
  onRemove: () => void;
}) {
  const world = useWorld();
  const name = useDocumentValue(() => nameOfSlot(world, props.slot.image));
  // The key is compared as well as the index, because slot 0 exists in other templates too. A null
  // place, with nothing hovered, matches no row.
  const isPointedAt = () =>
    [getCanvasHoveredSlot(), getListHoveredSlot()].some(
      (place) => place?.key === props.templateKey && place.slot === props.index,
    );
  // A row that goes hears of no pointer that leaves it.
  onCleanup(() => setListHoveredSlot(null));
  // Keeps an event on an inner button from reaching onPress or onPick of the row. The buttons need
  // it on pointerdown and on click, because stopping one of the two doesn't stop the other.
  const keepsRow = (event: Event) => event.stopPropagation();
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the buttons inside answer the keyboard
    // biome-ignore lint/a11y/useSemanticElements: lists of the browser lay their rows out in their own way
    <div
      role="listitem"
      data-slot-row={props.index}
      title={props.unseenBecause}
      aria-current={props.selected}
      class={cn(
        "group/slot relative flex h-9 shrink-0 select-none items-center gap-2 pr-2 pl-1",
        props.number === undefined && "pl-3",
        isPointedAt() && "bg-accent/70",
        props.selected && "bg-accent",
        props.raised && "rounded-md bg-accent shadow-lift",
      )}
      style={props.style}
      onPointerDown={(event) => props.onPress(event)}
      onClick={(event) => props.onPick(event)}
      onPointerEnter={() => setListHoveredSlot({ key: props.templateKey, slot: props.index })}
      onPointerLeave={() => setListHoveredSlot(null)}
    >
      <Show when={props.number !== undefined}>
        <span class="-mr-2 grid w-6 shrink-0 cursor-grab place-items-center text-muted-foreground">
          <span class="group-hover/slot:hidden">{props.number}</span>
          <Icon name="more-three-dots-small-horizontal" class="hidden group-hover/slot:block" />
        </span>
      </Show>
      <button
        type="button"
        aria-label="Adjust this asset"
        data-slot-thumbnail=""
        class={cn(
          "group/picture relative size-7 shrink-0 overflow-hidden rounded-sm bg-input",
          (props.slot.hidden || props.unseenBecause) && "opacity-50",
        )}
        onPointerDown={keepsRow}
        onClick={(event) => {
          keepsRow(event);
          props.onOpen();
        }}
      >
        <SlotThumbnail slot={props.slot} />
        <span class="absolute inset-0 hidden place-items-center bg-black/45 text-white group-hover/picture:grid group-focus-visible/picture:grid">
          <Icon name="sliders-vertical" />
        </span>
      </button>
      <span class={cn("min-w-0 flex-1 truncate", (props.slot.hidden || props.unseenBecause) && "opacity-50")}>
        <Show when={props.label}>
          <span class="mr-2 text-muted-foreground">{props.label}</span>
        </Show>
        {name()}
      </span>
      <Show when={velkTrimLeavesFrozen(props.slot.trim, props.loopSec)}>
        <TooltipIconButton
          icon="alert-warning"
          label="Start at reaches the animation’s end: this clip stays frozen. Click to adjust."
          class="-ml-2 text-warning"
          onPointerDown={keepsRow}
          onClick={(event) => {
            keepsRow(event);
            props.onOpen();
          }}
        />
      </Show>
      <TooltipIconButton
        icon="close-remove-small"
        label="Remove file"
        class={cn(
          "-ml-2 opacity-0 focus-visible:opacity-100 group-hover/slot:opacity-100",
          props.selected && "opacity-100",
        )}
        onPointerDown={keepsRow}
        onClick={(event) => {
          // Without this, onPick would also run for the very slot that is being removed.
          keepsRow(event);
          props.onRemove();
        }}
      />
    </div>
  );
}
