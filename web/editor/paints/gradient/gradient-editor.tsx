import { ColorPanel } from "@editor/inspector/layers";
import { clearGradientEditTarget, setGradientEditTarget } from "@engine/canvas/gradient";
import { useLiveField } from "@engine/live";
import { colorIntToHex } from "@engine/world/colour";
import { PaintKind, setComponent } from "@engine/world/core";
import {
  checkerboardStyle,
  type DragPoint,
  NumberField,
  useOpenEditor,
  usePointerDrag,
  useSliderTransaction,
  useWorld,
} from "@ui/controls";
import {
  ChoiceSelect,
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { createEffect, createMemo, createSignal, For, onCleanup, onMount } from "solid-js";
import { GRADIENT_NAMES } from "../fill/labels";
import { gradientBarCss } from "./css";
import { type ShownStop, useStops } from "./live-stops";
import { GradientPresetsBlock } from "./presets";
import { SavedGradientsBlock } from "./saved-gradients";
import { GradientStopRow, stopName } from "./stop-row";
import {
  addStop,
  deleteAllStops,
  deleteStop,
  duplicateStop,
  flipGradient,
  insertStop,
  spreadStops,
  wrapAngle,
} from "./stops";

/** From the editor, past the padding of the panel that it stands in. */
const BESIDE_PANEL = 20;
/** A press that hardly moves only selects the stop. */
const DRAG_PX = 2;

const toTwoPlaces = (value: number) => Math.round(value * 100) / 100;
const isTyping = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement || target.isContentEditable);

/** Edits a gradient fill: its kind, angle and colour stops. Its handles show on the canvas meanwhile. */
export function GradientEditor(props: { nodeEid: number; fillEid: number }) {
  const world = useWorld();
  const { Computed, Paint, Rotation } = world.components;
  const kind = useLiveField(Paint, () => props.fillEid, PaintKind.LINEAR_GRADIENT);
  const rotation = useLiveField(Computed.rotation, () => props.fillEid, 0);
  const stops = useStops(() => props.fillEid);
  const stopIds = createMemo(() => stops().map(({ eid }) => eid), [], {
    equals: (a, b) => a.length === b.length && a.every((eid, at) => eid === b[at]),
  });
  const stopOf = (eid: number | null) => stops().find((stop) => stop.eid === eid);
  const isListed = (eid: number) => stopIds().includes(eid);
  const [selected, setSelected] = useOpenEditor(isListed);
  const [coloredId, setColored] = useOpenEditor(isListed);
  const [editor, setEditor] = createSignal<HTMLElement>();

  const colored = () => stopOf(coloredId());
  const writeColored = (change: { color?: number; opacity?: number }) =>
    setComponent(world, coloredId()!, world.components.ColorStop, change);

  createEffect(() => {
    // The canvas shows the handles of this kind.
    void kind();
    const { nodeEid, fillEid } = props;
    setGradientEditTarget(world, nodeEid, fillEid);
    onCleanup(() => clearGradientEditTarget(world, fillEid));
  });

  onMount(() => {
    /** A stop went with the last key press. Another press is meant for stops too, not for the layer. */
    let isDeletingStops = false;
    const onKeyDown = (event: KeyboardEvent) => {
      const stop = selected();
      if (event.key !== "Backspace" || isTyping(event.target) || (stop === null && !isDeletingStops)) {
        isDeletingStops = false;
        return;
      }
      // Else the canvas would delete the layer.
      event.preventDefault();
      event.stopImmediatePropagation();
      if (stop !== null && deleteStop(world, props.fillEid, stop)) isDeletingStops = true;
    };
    const onPress = () => {
      isDeletingStops = false;
    };
    window.addEventListener("keydown", onKeyDown, true);
    window.addEventListener("pointerdown", onPress, true);
    onCleanup(() => {
      window.removeEventListener("keydown", onKeyDown, true);
      window.removeEventListener("pointerdown", onPress, true);
    });
  });

  const turnTo = (degrees: number) =>
    setComponent(world, props.fillEid, Rotation, toTwoPlaces(wrapAngle(degrees)));

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: pressing beside the stops lets go of them */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: pressing beside the stops lets go of them */}
      <div
        ref={setEditor}
        data-slot="gradient-editor"
        class="flex flex-col gap-2"
        onClick={(event) => {
          const target = event.target as Element;
          const isInside = event.currentTarget.contains(target);
          if (isInside && !target.closest("[data-gradient-stop], [data-keeps-stop]")) setSelected(null);
        }}
      >
        <div class="flex items-center gap-1">
          <ChoiceSelect
            label="Gradient type"
            choices={GRADIENT_NAMES}
            value={kind() as (typeof GRADIENT_NAMES)[number]["value"]}
            onChange={(next) => setComponent(world, props.fillEid, Paint, next)}
          />
          <NumberField
            aria-label="Angle"
            class="flex-none basis-16"
            value={toTwoPlaces(rotation())}
            unit="°"
            step={1}
            typedStep={0.01}
            autoSelect
            limitEvents
            skipEmpty
            onNumber={turnTo}
          />
          <div class="flex">
            <TooltipIconButton
              icon="rotate-90"
              label="Rotate 90°"
              onClick={() => turnTo((Computed.rotation[props.fillEid] ?? 0) + 90)}
            />
            <TooltipIconButton
              icon="flip-horizontal"
              label="Flip"
              onClick={() => flipGradient(world, props.fillEid)}
            />
          </div>
        </div>

        <GradientBar fillEid={props.fillEid} stops={stops()} selected={selected()} onSelect={setSelected} />

        <div class="flex h-6 items-center justify-between text-muted-foreground">
          Stops
          <TooltipIconButton
            data-keeps-stop=""
            icon="plus-add"
            label="Add stop"
            class="-mr-1 h-6"
            onClick={() => setSelected(addStop(world, props.fillEid))}
          />
        </div>
        <For each={stopIds()}>
          {(eid) => {
            let last: ShownStop | undefined;
            const stop = () => (last = stopOf(eid) ?? last)!;
            return (
              <GradientStopRow
                eid={eid}
                offset={stop().offset}
                color={stop().color}
                opacity={stop().opacity}
                selected={selected() === eid}
                onSelect={() => setSelected(eid)}
                spawnColorPicker={() => {
                  setSelected(eid);
                  setColored(eid);
                }}
              />
            );
          }}
        </For>

        <GradientPresetsBlock fillEid={props.fillEid} stops={stops()} />
        <SavedGradientsBlock
          fillEid={props.fillEid}
          fillType={kind()}
          rotation={rotation()}
          stops={stops()}
        />
      </div>
      <ColorPanel
        title="Stop color"
        anchor={editor}
        offset={BESIDE_PANEL}
        open={colored() !== undefined}
        onClose={() => setColored(null)}
        color={colored()?.color ?? 0}
        opacity={colored()?.opacity ?? 1}
        onColorChange={(color) => writeColored({ color })}
        onOpacityChange={(opacity) => writeColored({ opacity })}
      />
    </>
  );
}

/** Offsets above 1 begin anew. */
const placeOf = (offset: number) => (offset <= 1 ? Math.max(0, offset) : offset % 1);

/** The gradient from left to right, with a handle below it for each stop. */
function GradientBar(props: {
  fillEid: number;
  stops: readonly ShownStop[];
  selected: number | null;
  onSelect: (stop: number | null) => void;
}) {
  const world = useWorld();
  let bar!: HTMLElement;
  let dragged: number | null = null;
  let pressedAt = 0;
  const insertion = useSliderTransaction("Insert gradient stop");
  const move = useSliderTransaction("Move gradient stop");

  const offsetAt = (clientX: number) => {
    const { left, width } = bar.getBoundingClientRect();
    return width ? toTwoPlaces(Math.min(1, Math.max(0, (clientX - left) / width))) : null;
  };
  const follow = ({ x }: DragPoint) => {
    const offset = offsetAt(x);
    if (dragged === null || offset === null || !hasMoved(x)) return;
    move.begin();
    if (world.components.ColorStop.offset[dragged] !== offset) {
      setComponent(world, dragged, world.components.ColorStop, { offset });
    }
  };
  const hasMoved = (x: number) => {
    if (Math.abs(x - pressedAt) >= DRAG_PX) pressedAt = Number.NEGATIVE_INFINITY;
    return pressedAt === Number.NEGATIVE_INFINITY;
  };
  const drag = usePointerDrag({
    onDragStart: ({ x }) => {
      pressedAt = x;
    },
    onDragMove: follow,
    onDragEnd: (point, event) => {
      if (event.type === "pointerup") follow(point);
      dragged = null;
      move.end();
      insertion.end();
    },
  });
  const grab = (stop: number, event: PointerEvent) => {
    dragged = stop;
    props.onSelect(stop);
    drag.onPointerDown(event);
  };
  const isPlainPress = (event: PointerEvent) => event.button === 0 && !event.ctrlKey;

  const commonItems = () => (
    <ContextMenuItem disabled={props.stops.length < 2} onSelect={() => spreadStops(world, props.fillEid)}>
      Redistribute stops evenly
    </ContextMenuItem>
  );
  const deleteAll = () => (
    <>
      <ContextMenuSeparator />
      <ContextMenuItem disabled={!props.stops.length} onSelect={() => deleteAllStops(world, props.fillEid)}>
        Delete all stops
      </ContextMenuItem>
    </>
  );

  return (
    <div data-keeps-stop="">
      <ContextMenu>
        <ContextMenuTrigger
          as="div"
          ref={(element: HTMLElement) => {
            bar = element;
          }}
          data-slot="gradient-bar"
          class="relative h-7 touch-none overflow-hidden rounded-md"
          style={checkerboardStyle(8)}
          onPointerDown={(event: PointerEvent & { currentTarget: HTMLElement }) => {
            const offset = offsetAt(event.clientX);
            if (!isPlainPress(event) || offset === null) return;
            insertion.begin();
            grab(insertStop(world, props.fillEid, offset), event);
          }}
        >
          <span class="absolute inset-0" style={{ background: gradientBarCss(props.stops) }} />
          <span class="absolute inset-0 rounded-[inherit] inset-ring inset-ring-white/16" />
        </ContextMenuTrigger>
        <ContextMenuContent>
          {commonItems()}
          {deleteAll()}
        </ContextMenuContent>
      </ContextMenu>
      <div class="relative mt-0.5 h-4">
        <For each={props.stops.map(({ eid }) => eid).toSorted((a, b) => a - b)}>
          {(eid) => {
            let last: ShownStop | undefined;
            const stop = () => (last = props.stops.find((one) => one.eid === eid) ?? last)!;
            const isSelected = () => props.selected === eid;
            return (
              <ContextMenu>
                <ContextMenuTrigger
                  as="button"
                  type="button"
                  data-gradient-handle={eid}
                  aria-label={stopName(stop().color, stop().offset)}
                  aria-pressed={isSelected()}
                  class="absolute top-0 -ml-1.5 h-4 w-3 touch-none outline-none"
                  style={{
                    left: `${placeOf(stop().offset) * 100}%`,
                    "z-index": isSelected() ? 1 : undefined,
                    opacity: isSelected() ? 1 : 0.8,
                  }}
                  onPointerDown={(event: PointerEvent) => isPlainPress(event) && grab(eid, event)}
                  onFocus={() => props.onSelect(eid)}
                >
                  <svg viewBox="0 0 12 16" class="size-full overflow-visible" aria-hidden="true">
                    <path
                      d="M6 1.5 11 6v8a1 1 0 0 1-1 1H2a1 1 0 0 1-1-1V6z"
                      fill={colorIntToHex(stop().color)}
                      stroke={isSelected() ? "var(--color-ring)" : "var(--color-border-input)"}
                      stroke-width={isSelected() ? 2 : 1}
                      stroke-linejoin="round"
                    />
                  </svg>
                </ContextMenuTrigger>
                <ContextMenuContent>
                  {commonItems()}
                  <ContextMenuSeparator />
                  <ContextMenuItem onSelect={() => props.onSelect(duplicateStop(world, props.fillEid, eid))}>
                    Duplicate stop
                  </ContextMenuItem>
                  <ContextMenuItem
                    disabled={props.stops.length <= 2}
                    onSelect={() => deleteStop(world, props.fillEid, eid)}
                  >
                    Delete stop
                  </ContextMenuItem>
                  {deleteAll()}
                </ContextMenuContent>
              </ContextMenu>
            );
          }}
        </For>
      </div>
    </div>
  );
}
