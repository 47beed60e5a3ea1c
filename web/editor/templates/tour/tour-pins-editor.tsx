import { clamp } from "@engine/basics";
import { layerLocalFrame } from "@engine/world/animation";
import { type BezierEasing, EASE_LINEAR } from "@templates/draw/easing";
import { readWaypoints } from "@templates/draw/waypoints";
import type { WaypointsControl } from "@templates/registry/controls";
import {
  LabelledRow,
  NumberField,
  useDeletionKeys,
  useDocumentValue,
  usePointerFollower,
  useWorld,
} from "@ui/controls";
import { cn, TooltipIconButton } from "@ui/kit";
import { createMemo, createSignal, For, onCleanup, onMount, Show } from "solid-js";
import type { EditedTemplate } from "../edited-template";
import {
  addTourPin,
  CELLS,
  isRemovable,
  moveTourPin,
  removeTourPin,
  resetTourPins,
  setTourLegDuration,
  type TourPin,
  tourLegSeconds,
  tourPositionAt,
} from "./pins";

interface Cell {
  c: number;
  r: number;
}
const isSame = (a: Cell | null, b: Cell | null) => a !== null && b !== null && a.c === b.c && a.r === b.r;
const cellOf = ({ c, r }: Cell): Cell => ({ c: Math.round(c), r: Math.round(r) });
const ALL_CELLS = Array.from({ length: CELLS * CELLS }, (_, at) => ({
  c: at % CELLS,
  r: Math.floor(at / CELLS),
}));

const DRAG_PX = 4;
/** A pin that is let go a little beside the board lands on its edge. */
const REACH = 0.08;
/** Pins on one cell stand side by side. */
const FAN_PX = 10;
const share = (cells: number) => `${((cells + 0.5) / CELLS) * 100}%`;

/** The path of a template's camera: numbered pins on a board, each of which can be moved, timed and taken out. */
export function TourPinsEditor(props: { control: WaypointsControl; edited: EditedTemplate }) {
  const world = useWorld();
  const { control, edited } = props;
  const { key } = control;
  const numberOf = (name: string) => Number(edited.params()[name]) || 0;
  const timing = () => ({ duration: numberOf("duration"), delay: numberOf("delay") });
  const seed = createMemo(() => resetTourPins(readWaypoints(edited.base(), [])));
  const pins = createMemo((): TourPin[] => {
    const stored = edited.params()[key];
    return Array.isArray(stored) && readWaypoints(edited.params(), []).length ? stored : seed();
  });
  /** All but the one that closes the path. */
  const stops = () => pins().slice(0, -1);
  const write = (next: readonly TourPin[], duration?: number) =>
    edited.applyTemplateParams({ [key]: next, ...(duration === undefined ? {} : { duration }) });

  const [selected, setSelected] = createSignal<number | null>(null);
  const [pending, setPending] = createSignal<Cell | null>(null);
  const [drag, setDrag] = createSignal<{ pin: number; at: Cell; cell: Cell | null } | null>(null);
  const pinAt = (index: number): Cell => {
    const moved = drag();
    const isMoved = moved?.pin === index || (moved?.pin === 0 && index === pins().length - 1);
    return isMoved ? moved!.at : pins()[index];
  };

  const seconds = useDocumentValue(() => {
    const layer = edited.layer();
    return layer === null ? 0 : layerLocalFrame(world, layer) / world.frameRate;
  });
  const camera = () => {
    const easing = (edited.params().bezier as BezierEasing | undefined) ?? EASE_LINEAR;
    return tourPositionAt(pins(), timing(), easing, seconds());
  };

  const add = (cell: Cell | null) => {
    const from = selected() ?? 0;
    const added = addTourPin(pins(), cell ?? cellOf(pins()[from]), timing());
    write(added.pins, added.duration);
    setPending(null);
    setSelected(added.index);
  };
  const remove = (index: number) => {
    const tour = removeTourPin(pins(), index, timing());
    if (tour) write(tour.pins, tour.duration);
    setSelected(null);
    keepKeys();
  };
  const keepKeys = useDeletionKeys(
    () => selected() !== null,
    () => isRemovable(pins(), selected()!) && remove(selected()!),
  );
  const pressCell = (cell: Cell) => {
    const here = stops().flatMap((pin, index) => (isSame(cellOf(pin), cell) ? [index] : []));
    if (!here.length) {
      setSelected(null);
      setPending((before) => (isSame(before, cell) ? null : cell));
      return;
    }
    setPending(null);
    setSelected((before) => here[(here.indexOf(before ?? -1) + 1) % here.length]);
  };

  let root!: HTMLDivElement;
  let board!: HTMLDivElement;
  const pointer = usePointerFollower();
  const dragPin = (pin: number, press: PointerEvent) => {
    if (press.button !== 0) return;
    press.preventDefault();
    press.stopPropagation();
    const follow = ({ clientX, clientY }: PointerEvent) => {
      const distance = Math.abs(clientX - press.clientX) + Math.abs(clientY - press.clientY);
      if (!drag() && distance <= DRAG_PX) return;
      const { left, top, width, height } = board.getBoundingClientRect();
      const [x, y] = [(clientX - left) / width, (clientY - top) / height];
      const isNear = [x, y].every((part) => part >= -REACH && part <= 1 + REACH);
      const cellAt = (part: number) => clamp(Math.floor(part * CELLS), 0, CELLS - 1);
      const at = { c: clamp(x, 0, 1) * CELLS - 0.5, r: clamp(y, 0, 1) * CELLS - 0.5 };
      setDrag({ pin, at, cell: isNear ? { c: cellAt(x), r: cellAt(y) } : null });
    };
    pointer.follow(press, {
      onMove: follow,
      onEnd(release) {
        const moved = drag();
        setDrag(null);
        if (release?.type !== "pointerup") return;
        if (!moved) return pressCell(cellOf(pins()[pin]));
        if (!moved.cell) return;
        write(moveTourPin(pins(), pin, moved.cell.c, moved.cell.r));
        setPending(null);
        setSelected(pin);
      },
    });
  };

  onMount(() => {
    const listeners = new AbortController();
    const options = { capture: true, signal: listeners.signal };
    document.addEventListener(
      "pointerdown",
      ({ target }) => {
        if (root.contains(target as Node)) return;
        setSelected(null);
        setPending(null);
      },
      options,
    );
    onCleanup(() => listeners.abort());
  });

  const isBare = (cell: Cell) => !stops().some((pin) => isSame(cellOf(pin), cell));
  const fanOf = (index: number) => {
    const here = stops().flatMap((pin, at) => (isSame(cellOf(pin), cellOf(stops()[index])) ? [at] : []));
    return (here.indexOf(index) - (here.length - 1) / 2) * FAN_PX;
  };
  const isAsSeeded = () => JSON.stringify(resetTourPins(pins())) === JSON.stringify(seed());

  return (
    <div ref={root} class="relative flex flex-col gap-2">
      {/* They stand in the line of the section's title. */}
      <div class="-top-[34px] absolute right-0 flex gap-1">
        <TooltipIconButton icon="plus-add" label="Add pin" onClick={() => add(pending())} />
        <TooltipIconButton
          icon="undo-3"
          label="Reset path"
          disabled={isAsSeeded()}
          onClick={() => {
            write(seed());
            setSelected(null);
            setPending(null);
          }}
        />
      </div>
      <div ref={board} class="relative aspect-square w-full touch-none">
        <div class="grid size-full grid-cols-7 gap-0.5">
          <For each={ALL_CELLS}>
            {(cell) => (
              // biome-ignore lint/a11y/noStaticElementInteractions: "Add pin" and the pins answer the keyboard
              // biome-ignore lint/a11y/useKeyWithClickEvents: "Add pin" and the pins answer the keyboard
              <div
                class={cn(
                  "grid place-items-center rounded-sm bg-input text-muted-foreground hover:bg-input-hover",
                  (isSame(pending(), cell) ||
                    (selected() !== null && isSame(cellOf(pins()[selected()!]), cell))) &&
                    "bg-inset",
                  isSame(drag()?.cell ?? null, cell) && "bg-tertiary",
                )}
                title={
                  isSame(cellOf(pins().at(-1)!), cell) && isBare(cell) ? "Loops back to pin 1" : undefined
                }
                onClick={() => pressCell(cell)}
                onDblClick={() => add(cell)}
              >
                <Show when={isSame(cellOf(pins().at(-1)!), cell) && isBare(cell)}>↻</Show>
              </div>
            )}
          </For>
        </div>
        <svg
          viewBox={`0 0 ${CELLS} ${CELLS}`}
          class="pointer-events-none absolute inset-0"
          aria-hidden="true"
        >
          <polyline
            points={pins()
              .map((_, index) => pinAt(index))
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
        <For each={stops().map((_, index) => index)}>
          {(index) => {
            const isDragged = () => drag()?.pin === index;
            return (
              <button
                type="button"
                aria-label={`Pin ${index + 1}`}
                aria-pressed={selected() === index}
                class={cn(
                  "-translate-1/2 absolute grid size-5 cursor-grab place-items-center rounded-full bg-primary text-2xs text-primary-foreground ring-2 ring-background",
                  "transition-[left,top] duration-300 aria-pressed:outline-2 aria-pressed:outline-ring aria-pressed:outline-offset-2",
                  camera().stop === index && "bg-foreground text-background",
                  isDragged() && "pointer-events-none z-10 scale-125 shadow-lift transition-none",
                )}
                style={{
                  left: `calc(${share(pinAt(index).c)} + ${isDragged() ? 0 : fanOf(index)}px)`,
                  top: share(pinAt(index).r),
                }}
                onPointerDown={(event) => dragPin(index, event)}
                // A press with the pointer has been seen to; this one comes from the keyboard.
                onClick={(event) => event.detail === 0 && setSelected(index)}
              >
                {index + 1}
              </button>
            );
          }}
        </For>
      </div>
      <Show when={selected() !== null && selected()! < stops().length}>
        <LabelledRow label={`Pin ${selected()! + 1}`}>
          <Show when={selected()! > 0} fallback={<span class="flex-1 text-muted-foreground">Start</span>}>
            <NumberField
              aria-label="Travel time"
              title="Time to travel here from the previous pin"
              unit="s"
              min={0}
              step={0.01}
              autoSelect
              limitEvents
              skipEmpty
              value={tourLegSeconds(pins(), selected()!, timing()).toFixed(2)}
              onNumber={(value) => {
                const tour = setTourLegDuration(pins(), selected()!, Math.max(0, value), timing());
                if (tour) write(tour.pins, tour.duration);
              }}
            />
          </Show>
          <Show when={isRemovable(pins(), selected()!)}>
            <TooltipIconButton icon="trash" label="Delete pin" onClick={() => remove(selected()!)} />
          </Show>
        </LabelledRow>
      </Show>
    </div>
  );
}
