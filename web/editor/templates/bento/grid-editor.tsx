import { clamp } from "@engine/basics";
import { pausePlaybackOf } from "@engine/world/animation";
import {
  type Corner,
  moveBentoBlock,
  replaceBentoLayout,
  resizeBentoBlock,
  resizeBentoPlace,
} from "@templates/families/bento01/edits";
import type { BentoLayoutPreset } from "@templates/families/bento01/grids";
import {
  type BentoLayout,
  type BentoParams,
  bentoHoles,
  orderBentoBlocksByPlacement,
} from "@templates/families/bento01/state";
import { usePointerFollower, useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import { cn } from "@ui/kit";
import { createMemo, createSignal, For, onCleanup, Show } from "solid-js";
import {
  getCanvasHoveredSlot,
  getListHoveredSlot,
  getSelectedTemplateSlots,
  setListHoveredSlot,
} from "../slots/picked-slots";
import { addBlock, editBento, pressBlock, setBentoDragState, slotOfBlock } from "./blocks";
import { placeStyle } from "./grid-look";

const SPACE = { inset: 6, gap: 4 };
const DRAG_PX = 4;
/** The grid never gets higher than this, so that the rows below stay in sight. */
const MAX_HEIGHT_PX = 260;

const CORNERS: readonly (readonly [Corner, string])[] = [
  ["nw", "-top-1 -left-1 cursor-nwse-resize"],
  ["ne", "-top-1 -right-1 cursor-nesw-resize"],
  ["se", "-right-1 -bottom-1 cursor-nwse-resize"],
  ["sw", "-bottom-1 -left-1 cursor-nesw-resize"],
];

interface Lift {
  id: string;
  x: number;
  y: number;
  width: number;
  height: number;
}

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
  onDrag: (isDragging: boolean) => void;
}) {
  const world = useWorld();
  const key = world.components.Key[props.host] ?? "";
  const [preview, setPreview] = createSignal<BentoLayout | null>(null);
  const [lift, setLift] = createSignal<Lift | null>(null);
  const [isDragging, setDragging] = createSignal(false);
  const shown = createMemo(() => preview() ?? props.state.layouts[props.layout]);
  const ids = createMemo(() => orderBentoBlocksByPlacement(shown(), props.state.blocks));
  const numberOf = (id: string) => props.state.blocks.findIndex((block) => block.id === id);
  const slotOf = (id: string) => slotOfBlock(props.pictures, numberOf(id));
  const labelOf = (id: string) =>
    (numberOf(id) % Math.max(1, props.pictures.length || Number.POSITIVE_INFINITY)) + 1;
  const isPicked = (id: string) => getSelectedTemplateSlots(key).has(slotOf(id));
  const isPointed = (id: string) =>
    [getListHoveredSlot(), getCanvasHoveredSlot()].some(
      (place) => place?.key === key && place.slot === slotOf(id),
    );
  const leave = () => {
    if (getListHoveredSlot()?.key === key) setListHoveredSlot(null);
  };
  onCleanup(leave);

  let box!: HTMLDivElement;
  const pointer = usePointerFollower();

  /** Follows a press on a block, or on one of its corners. */
  function press(id: string, corner: Corner | null, event: PointerEvent): void {
    if (event.button !== 0) return;
    event.preventDefault();
    event.stopPropagation();
    const { layout: index, state } = props;
    const base = state.layouts[index];
    const place = base?.places[id];
    if (!place) return;
    const frame = box.getBoundingClientRect();
    const sideOf = (length: number, tracks: number) =>
      (length - 2 * SPACE.inset - (tracks - 1) * SPACE.gap) / tracks;
    const cell = { width: sideOf(frame.width, base.cols), height: sideOf(frame.height, base.rows) };
    const [pitchX, pitchY] = [cell.width + SPACE.gap, cell.height + SPACE.gap];
    const grab = {
      x: event.clientX - frame.left - SPACE.inset - place.c * pitchX,
      y: event.clientY - frame.top - SPACE.inset - place.r * pitchY,
    };
    let asked = "";
    let result = base;

    const ask = (c: number, r: number, edit: () => BentoLayout | null) => {
      if (asked === `${c},${r}`) return;
      asked = `${c},${r}`;
      result = edit() ?? result;
      setPreview(result);
      setBentoDragState(world, props.host, { layout: index, places: result.places, lift: null });
    };
    const follow = ({ clientX, clientY }: PointerEvent) => {
      if (!isDragging()) {
        if (Math.hypot(clientX - event.clientX, clientY - event.clientY) < DRAG_PX) return;
        setDragging(true);
        props.onDrag(true);
        pausePlaybackOf(world, props.host);
      }
      const [x, y] = [clientX - frame.left - SPACE.inset, clientY - frame.top - SPACE.inset];
      if (corner) {
        const c = clamp(Math.floor(x / pitchX), 0, base.cols - 1);
        const r = clamp(Math.floor(y / pitchY), 0, base.rows - 1);
        const from = {
          c: corner.endsWith("e") ? place.c + place.w - 1 : place.c,
          r: corner.startsWith("s") ? place.r + place.h - 1 : place.r,
        };
        const resized = resizeBentoPlace(place, corner, c - from.c, r - from.r);
        ask(c, r, () => resizeBentoBlock(base, state.blocks, id, resized));
        return;
      }
      const [left, top] = [x - grab.x, y - grab.y];
      const c = clamp(Math.round(left / pitchX), 0, base.cols - place.w);
      const r = clamp(Math.round(top / pitchY), 0, base.rows - place.h);
      ask(c, r, () => moveBentoBlock(base, state.blocks, id, c, r));
      setLift({
        id,
        x: left + SPACE.inset,
        y: top + SPACE.inset,
        width: place.w * pitchX - SPACE.gap,
        height: place.h * pitchY - SPACE.gap,
      });
    };
    pointer.follow(event, {
      capture: box,
      onMove: follow,
      onEnd(release) {
        const wasDragging = isDragging();
        setDragging(false);
        setPreview(null);
        setLift(null);
        if (!wasDragging) {
          if (release?.type === "pointerup") pressBlock(world, props.host, id, event);
          return;
        }
        setBentoDragState(world, props.host, null);
        if (release?.type === "pointerup" && result !== base)
          editBento(world, props.host, (now) => replaceBentoLayout(now, index, result));
        props.onDrag(false);
      },
    });
  }

  const aspect = () => clamp(props.aspect || 0.75, 0.2, 5);
  const liftOf = (id: string) => (lift()?.id === id ? lift() : null);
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
              !isDragging() && "hover:border-ring hover:text-foreground focus-visible:text-foreground",
            )}
            style={placeStyle(cell, shown(), SPACE)}
            onClick={() => addBlock(world, props.host, props.layout, cell)}
          >
            <Icon name="plus-add" />
          </button>
        )}
      </For>
      <For each={ids()}>
        {(id) => {
          const place = () => shown().places[id];
          const style = () => {
            const held = liftOf(id);
            if (!held) return place() ? placeStyle(place()!, shown(), SPACE) : {};
            const { x, y, width, height } = held;
            return { left: `${x}px`, top: `${y}px`, width: `${width}px`, height: `${height}px` };
          };
          return (
            <div
              class={cn(
                "absolute",
                liftOf(id)
                  ? "z-10 scale-104 shadow-panel"
                  : "transition-[left,top,width,height,opacity] duration-180 ease-[cubic-bezier(0.2,0.8,0.2,1)]",
                props.ghost && "opacity-25",
              )}
              style={style()}
            >
              <button
                type="button"
                aria-label={`Block ${labelOf(id)}`}
                aria-pressed={isPicked(id)}
                class={cn(
                  "grid size-full place-items-center rounded-sm bg-secondary font-figures text-muted-foreground text-xs outline-offset-1",
                  liftOf(id) ? "cursor-grabbing" : "cursor-grab",
                  isPointed(id) && "inset-ring inset-ring-ring bg-secondary-hover text-foreground",
                  isPicked(id) && "inset-ring-2 inset-ring-ring font-semibold text-foreground",
                )}
                onPointerDown={(event) => press(id, null, event)}
                onPointerEnter={() => setListHoveredSlot({ key, slot: slotOf(id) })}
                onPointerLeave={leave}
                // Presses of the pointer are followed; this is for the keyboard.
                onClick={(event) => event.detail === 0 && pressBlock(world, props.host, id, event)}
              >
                {labelOf(id)}
              </button>
              <Show when={isPicked(id) && !liftOf(id) && !props.ghost}>
                <For each={CORNERS}>
                  {([corner, look]) => (
                    <span
                      data-corner={corner}
                      class={cn("absolute z-10 size-2 border border-ring bg-white", look)}
                      onPointerDown={(event) => press(id, corner, event)}
                    />
                  )}
                </For>
              </Show>
            </div>
          );
        }}
      </For>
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
