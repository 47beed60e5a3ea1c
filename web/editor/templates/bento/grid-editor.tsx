/*
 * Draws one layout as a grid that can be edited: empty cells are buttons that add a block, blocks
 * lie over them, and a ready grid may lie over both. What is drawn comes from the drag's preview
 * while there is one, else from the stored layout, so holes and blocks move together during a
 * drag. Pointer presses go to the drag, which also decides on picks, and keyboard clicks pick
 * directly. Picks and hovers are kept by template key and slot, outside this component, so the
 * canvas and the grid mark the same blocks.
 */
import { clamp } from "@ground/basics";
import type { Corner } from "@templates/families/bento01/edits";
import type { BentoLayoutPreset } from "@templates/families/bento01/grids";
import {
  type BentoParams,
  bentoBlockIndex,
  bentoHoles,
  orderBentoBlocksByPlacement,
} from "@templates/families/bento01/state";
import { useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import { cn } from "@ui/kit";
import { createMemo, For, onCleanup, Show } from "solid-js";
import {
  getCanvasHoveredSlot,
  getListHoveredSlot,
  getSelectedTemplateSlots,
  setListHoveredSlot,
} from "../slots/picked-slots";
import { addBlock, pressBlock, slotOfBlock } from "./blocks";
import { SPACE, useGridDrag } from "./grid-drag";
import { placeStyle } from "./grid-look";

/** The grid never gets higher than this, so that the rows below stay in sight. */
const MAX_HEIGHT_PX = 260;

/**
 * The drag reads these names by letter: a leading "s" means the bottom side and a trailing "e" the
 * right one. The offsets centre each handle on its corner, within the grid's inset, as the box
 * cuts off what overflows.
 */
const CORNERS: readonly (readonly [Corner, string])[] = [
  ["nw", "-top-1 -left-1 cursor-nwse-resize"],
  ["ne", "-top-1 -right-1 cursor-nesw-resize"],
  ["se", "-right-1 -bottom-1 cursor-nwse-resize"],
  ["sw", "-bottom-1 -left-1 cursor-nesw-resize"],
];

/** One layout of a bento: its blocks are picked, moved, resized and added by hand. */
export function BentoGridEditor(props: {
  host: number;
  state: BentoParams;
  /** Which layout is edited. */
  layout: number;
  /** Width to height of the template. */
  aspect: number;
  /** The stored pictures that are shown. */
  pictures: readonly number[];
  /** A ready grid that is being looked at. */
  ghost: BentoLayoutPreset | null;
  /**
   * Told true when a press has become a drag, and false once that drag has ended and its result is
   * stored.
   */
  onDrag: (isDragging: boolean) => void;
}) {
  const world = useWorld();
  // Read once at setup, so the picks and hovers used here stay those of the host given first.
  const key = world.components.Key[props.host] ?? "";
  // Filled by `ref` when the grid is rendered, hence handed to the drag as a function that is
  // called only at a press.
  let box!: HTMLDivElement;
  const drag = useGridDrag(props, () => box);
  const shown = createMemo(() => drag.preview() ?? props.state.layouts[props.layout]);
  // Follows the preview too. `For` matches ids by value, so a block keeps its element when its
  // rank changes.
  const ids = createMemo(() => orderBentoBlocksByPlacement(shown(), props.state.blocks));
  // Clears the hover only if it belongs to this template, so that of another one isn't lost.
  const leave = () => {
    if (getListHoveredSlot()?.key === key) setListHoveredSlot(null);
  };
  // An element that is removed under the pointer may get no leave event, and its hover would
  // remain.
  onCleanup(leave);
  // A missing or zero ratio becomes 0.75, and extreme ones are limited so the grid stays usable.
  const aspect = () => clamp(props.aspect || 0.75, 0.2, 5);

  const Block = (own: { id: string }) => {
    const { id } = own;
    const number = () => bentoBlockIndex(props.state.blocks, id);
    // Blocks that show the same picture have the same slot, so they are marked as picked and
    // pointed at together.
    const slot = () => slotOfBlock(props.pictures, number());
    // Numbers the picture and not the block: with 3 pictures, the block at index 3 shows the first
    // again and reads 1. Without pictures the divisor is infinite, which leaves the index as it
    // is, so that block reads 4.
    const label = () => (number() % Math.max(1, props.pictures.length || Number.POSITIVE_INFINITY)) + 1;
    const isPicked = () => getSelectedTemplateSlots(key).has(slot());
    const isPointed = () =>
      [getListHoveredSlot(), getCanvasHoveredSlot()].some(
        (place) => place?.key === key && place.slot === slot(),
      );
    const lift = () => (drag.lift()?.id === id ? drag.lift() : null);
    // A held block is placed in pixels under the pointer, and the others in cells. The held one
    // also loses its CSS transition below, which would make it lag behind the pointer.
    const style = () => {
      const [held, place] = [lift(), shown().places[id]];
      if (!held) return place ? placeStyle(place, shown(), SPACE) : {};
      const { x, y, width, height } = held;
      return { left: `${x}px`, top: `${y}px`, width: `${width}px`, height: `${height}px` };
    };
    // Corner handles appear on picked blocks only, and not while one is lifted or a ready grid is
    // shown. Resizing sets no lift, so the handles stay during it.
    return (
      <div
        class={cn(
          "absolute",
          lift()
            ? "z-10 scale-104 shadow-panel"
            : "transition-[left,top,width,height,opacity] duration-180 ease-[cubic-bezier(0.2,0.8,0.2,1)]",
          props.ghost && "opacity-25",
        )}
        style={style()}
      >
        <button
          type="button"
          aria-label={`Block ${label()}`}
          aria-pressed={isPicked()}
          class={cn(
            "grid size-full place-items-center rounded-sm bg-secondary font-figures text-muted-foreground text-xs outline-offset-1",
            lift() ? "cursor-grabbing" : "cursor-grab",
            isPointed() && "inset-ring inset-ring-ring bg-secondary-hover text-foreground",
            isPicked() && "inset-ring-2 inset-ring-ring font-semibold text-foreground",
          )}
          onPointerDown={(event) => drag.press(id, null, event)}
          onPointerEnter={() => setListHoveredSlot({ key, slot: slot() })}
          onPointerLeave={leave}
          // Presses of the pointer are followed; this is for the keyboard.
          onClick={(event) => event.detail === 0 && pressBlock(world, props.host, id, event)}
        >
          {label()}
        </button>
        <Show when={isPicked() && !lift() && !props.ghost}>
          <For each={CORNERS}>
            {([corner, look]) => (
              <span
                data-corner={corner}
                class={cn("absolute z-10 size-2 border border-ring bg-white", look)}
                onPointerDown={(event) => drag.press(id, corner, event)}
              />
            )}
          </For>
        </Show>
      </div>
    );
  };

  // The maximum width limits the height through the aspect ratio: at 0.75 it is 260 * 0.75 = 195
  // px, which makes the grid 260 px high. The ready grid on top takes no pointer events, so it
  // can't block what lies below.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset lays its children out in its own way
    <div
      ref={box}
      role="group"
      aria-label={`Bento ${props.layout + 1}`}
      class="relative mx-auto w-full select-none overflow-hidden rounded-md border bg-background"
      style={{ "aspect-ratio": String(aspect()), "max-width": `${MAX_HEIGHT_PX * aspect()}px` }}
    >
      <For each={bentoHoles(shown())}>
        {(cell) => (
          <button
            type="button"
            aria-label={`Add a block at column ${cell.c + 1}, row ${cell.r + 1}`}
            class={cn(
              "absolute grid place-items-center rounded-sm border border-border-input border-dashed text-transparent",
              !drag.isDragging() && "hover:border-ring hover:text-foreground focus-visible:text-foreground",
            )}
            style={placeStyle(cell, shown(), SPACE)}
            onClick={() => addBlock(world, props.host, props.layout, cell)}
          >
            <Icon name="plus-add" />
          </button>
        )}
      </For>
      <For each={ids()}>{(id) => <Block id={id} />}</For>
      <Show when={props.ghost}>
        {(grid) => (
          <For each={grid().cells}>
            {(cell, at) => (
              <span
                class="pointer-events-none absolute z-20 grid place-items-center rounded-sm bg-tertiary font-figures text-tertiary-foreground text-xs"
                style={placeStyle(cell, grid(), SPACE)}
              >
                {at() + 1}
              </span>
            )}
          </For>
        )}
      </Show>
    </div>
  );
}
