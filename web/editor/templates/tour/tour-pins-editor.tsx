/*
 * Draws a square board in layers: the grid of cells, the line of the path, a dot for the camera
 * and a button for each stop. They share the one tour object from createTourEditing; a change made
 * through it goes into the template's params and comes back through tour.pins(). The dot also
 * depends on the document's time, taken from the local frame of the edited layer. Below the board,
 * a row for the selected pin sets the time of the way to it or takes it out.
 */
import { layerLocalFrame } from "@document/world/animation";
import { type BezierEasing, EASE_LINEAR } from "@templates/draw/easing";
import type { WaypointsControl } from "@templates/registry/controls";
import { LabelledRow, NumberField, useDocumentValue, useWorld } from "@ui/controls";
import { cn, TooltipIconButton } from "@ui/kit";
import { For, onCleanup, onMount, Show } from "solid-js";
import type { EditedTemplate } from "../edited-template";
import { CELLS, isRemovable, tourPositionAt } from "./pins";
import { type Cell, cellOf, createTourEditing, isSameCell, type TourEditing } from "./tour-editing";

/**
 * Row by row, as a grid fills: index 9 is column 2, row 1. The class grid-cols-7 on the board has
 * to match CELLS, or the cells no longer lie under their pins.
 */
const ALL_CELLS = Array.from({ length: CELLS * CELLS }, (_, at) => ({
  c: at % CELLS,
  r: Math.floor(at / CELLS),
}));
/** Pins on one cell stand side by side. */
const FAN_PX = 10;
/**
 * The middle of a cell as a part of the board: 0 gives about 7.14%, 3 gives 50%. A dragged pin has
 * fractions, down to -0.5, which is the edge at 0%.
 */
const share = (cells: number) => `${((cells + 0.5) / CELLS) * 100}%`;

/** The path of a template's camera: numbered pins on a board, each of which can be moved, timed and taken out. */
export function TourPinsEditor(props: { control: WaypointsControl; edited: EditedTemplate }) {
  const world = useWorld();
  const { control, edited } = props;
  let root!: HTMLDivElement;
  let board!: HTMLDivElement;
  // The board is passed as a function, because its ref is set only when the markup below is made.
  const tour = createTourEditing(edited, control.key, () => board);

  // Without a layer the time is 0, so the camera stands at the start of its path.
  const seconds = useDocumentValue(() => {
    const layer = edited.layer();
    return layer === null ? 0 : layerLocalFrame(world, layer) / world.frameRate;
  });
  const camera = () => {
    const easing = (edited.params().bezier as BezierEasing | undefined) ?? EASE_LINEAR;
    return tourPositionAt(tour.pins(), tour.timing(), easing, seconds());
  };

  onMount(() => {
    const listeners = new AbortController();
    // The capture phase sees a press even where a handler further in stops it. Presses inside root
    // keep the selection, or the row below the board would vanish when somebody reaches for it.
    const leave = ({ target }: PointerEvent) => root.contains(target as Node) || tour.letGo();
    document.addEventListener("pointerdown", leave, { capture: true, signal: listeners.signal });
    onCleanup(() => listeners.abort());
  });

  // The stops are listed by index, not as pin objects: an edit makes new objects, for which the
  // list would build new buttons, and those would lose the focus and the gliding to a new place.
  return (
    <div ref={root} class="relative flex flex-col gap-2">
      {/* They stand in the line of the section's title. */}
      <div class="-top-[34px] absolute right-0 flex gap-1">
        <TooltipIconButton icon="plus-add" label="Add pin" onClick={() => tour.add()} />
        <TooltipIconButton
          icon="undo-3"
          label="Reset path"
          disabled={tour.isAsSeeded()}
          onClick={tour.reset}
        />
      </div>
      <div ref={board} class="relative aspect-square w-full touch-none">
        <div class="grid size-full grid-cols-7 gap-0.5">
          <For each={ALL_CELLS}>{(cell) => <BoardCell tour={tour} cell={cell} />}</For>
        </div>
        <svg
          viewBox={`0 0 ${CELLS} ${CELLS}`}
          class="pointer-events-none absolute inset-0"
          aria-hidden="true"
        >
          <polyline
            points={tour
              .pins()
              .map((_, index) => tour.shownAt(index))
              .map(({ c, r }) => `${c + 0.5},${r + 0.5}`)
              .join(" ")}
            fill="none"
            stroke="var(--color-ring)"
            stroke-width="1.5"
            vector-effect="non-scaling-stroke"
          />
        </svg>
        <i
          class="-translate-1/2 pointer-events-none absolute size-2 rounded-full bg-foreground"
          style={{ left: share(camera().c), top: share(camera().r) }}
        />
        <For each={tour.stops().map((_, index) => index)}>
          {(index) => <Pin tour={tour} index={index} isAtCamera={camera().stop === index} />}
        </For>
      </div>
      <Show when={tour.selected() !== null}>
        <PinRow tour={tour} index={tour.selected()!} />
      </Show>
    </div>
  );
}

function BoardCell(props: { tour: TourEditing; cell: Cell }) {
  const { tour, cell } = props;
  // Marks the cell where "Add pin" would put the next one: the pending cell, or that of the
  // selected pin. With neither, the new pin goes to the first one's cell, which stays unmarked.
  const isMarked = () => {
    const selected = tour.selected();
    return (
      isSameCell(tour.pending(), cell) ||
      (selected !== null && isSameCell(cellOf(tour.pins()[selected]), cell))
    );
  };
  /** Only the end of the path is here. */
  const isEnd = () => isSameCell(cellOf(tour.pins().at(-1)!), cell) && !tour.stopsOn(cell).length;
  // A double click comes after two single ones, which on an empty cell can set the pending cell
  // and clear it again, so add gets the cell directly.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: "Add pin" and the pins answer the keyboard
    // biome-ignore lint/a11y/useKeyWithClickEvents: "Add pin" and the pins answer the keyboard
    <div
      class={cn(
        "grid place-items-center rounded-sm bg-input text-muted-foreground hover:bg-input-hover",
        isMarked() && "bg-inset",
        isSameCell(tour.drag()?.cell ?? null, cell) && "bg-tertiary",
      )}
      title={isEnd() ? "Loops back to pin 1" : undefined}
      onClick={() => tour.pressCell(cell)}
      onDblClick={() => tour.add(cell)}
    >
      <Show when={isEnd()}>↻</Show>
    </div>
  );
}

function Pin(props: { tour: TourEditing; index: number; isAtCamera: boolean }) {
  // The index can be read once, since a button keeps its number for as long as it stands.
  // isAtCamera changes with the time and is therefore read from props where it is used.
  const { tour, index } = props;
  const isDragged = () => tour.drag()?.pin === index;
  const fan = () => {
    const here = tour.stopsOn(cellOf(tour.stops()[index]));
    // Spreads the pins evenly about the middle of their cell: two stand at -5 and 5 pixels, three
    // at -10, 0 and 10.
    return (here.indexOf(index) - (here.length - 1) / 2) * FAN_PX;
  };
  // A dragged pin drops its fan offset and its transition, or it would stand beside the pointer
  // and trail behind it. It also lets pointer events through to what lies below.
  return (
    <button
      type="button"
      aria-label={`Pin ${index + 1}`}
      aria-pressed={tour.selected() === index}
      class={cn(
        "-translate-1/2 absolute grid size-5 cursor-grab place-items-center rounded-full bg-primary text-2xs text-primary-foreground ring-2 ring-background",
        "transition-[left,top] duration-300 aria-pressed:outline-2 aria-pressed:outline-ring aria-pressed:outline-offset-2",
        props.isAtCamera && "bg-foreground text-background",
        isDragged() && "pointer-events-none z-10 scale-125 shadow-lift transition-none",
      )}
      style={{
        left: `calc(${share(tour.shownAt(index).c)} + ${isDragged() ? 0 : fan()}px)`,
        top: share(tour.shownAt(index).r),
      }}
      onPointerDown={(event) => tour.dragPin(index, event)}
      // A press with the pointer has been seen to; this one comes from the keyboard.
      onClick={(event) => event.detail === 0 && tour.select(index)}
    >
      {index + 1}
    </button>
  );
}

/** The selected pin: how long the way to it takes, and its removal. */
const PinRow = (props: { tour: TourEditing; index: number }) => (
  <LabelledRow label={`Pin ${props.index + 1}`}>
    <Show when={props.index > 0} fallback={<span class="flex-1 text-muted-foreground">Start</span>}>
      <NumberField
        aria-label="Travel time"
        title="Time to travel here from the previous pin"
        unit="s"
        min={0}
        step={0.01}
        autoSelect
        limitEvents
        skipEmpty
        value={props.tour.legSeconds(props.index).toFixed(2)}
        onNumber={(seconds) => props.tour.setLegSeconds(props.index, seconds)}
      />
    </Show>
    <Show when={isRemovable(props.tour.pins(), props.index)}>
      <TooltipIconButton
        icon="close-remove-small"
        label="Remove pin"
        onClick={() => props.tour.remove(props.index)}
      />
    </Show>
  </LabelledRow>
);
