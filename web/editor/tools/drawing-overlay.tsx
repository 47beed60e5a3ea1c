import type { EditorEngine } from "@canvas/run";
import {
  boxEnd,
  continueGesture,
  type DrawingTool,
  type DrawnGesture,
  drawingToolOf,
  lineEnd,
  prepareFirstText,
  startGesture,
  updateTextHover,
} from "@canvas/tools";
import {
  forwardWheelToCanvas,
  isHeldByFingers,
  isPanMode,
  screenToCanvasPoint,
  startMiddlePan,
} from "@document/camera";
import { useLiveValue } from "@document/live";
import { whenIdle } from "@document/store";
import { detachEverywhere, EditorTool, type EditorWorld, saveWorldState } from "@document/world/core";
import type { Point } from "@document/world/geometry";
import { formatDimensions } from "@ground/basics";
import { createRenderEffect, createSignal, Match, onCleanup, onMount, Show, Switch } from "solid-js";

interface DrawingOverlayProps {
  engine: Pick<EditorEngine, "world" | "camera">;
}

/** Covers the canvas while a drawing tool is on, and turns a drag or a click into a layer. */
export function DrawingOverlay(props: DrawingOverlayProps) {
  const { world } = props.engine;
  const chosen = () => (isPanMode(world) ? null : drawingToolOf(world.selection.tool));
  const live = useLiveValue(chosen, drawingToolOf(world.selection.tool));
  const [tool, setTool] = createSignal(live());
  createRenderEffect(() => setTool(live()));

  /** A press may come before the frame that shows the tool just chosen. It goes where that frame would send it. */
  const sendOn = (event: PointerEvent) => {
    const stage = world.canvas?.parentElement;
    if (chosen() === tool() || !stage?.contains(event.target as Node)) return;
    event.stopImmediatePropagation();
    setTool(chosen());
    document
      .elementFromPoint(event.clientX, event.clientY)
      ?.dispatchEvent(new PointerEvent(event.type, event));
  };
  /** What was drawn between two frames leaves the canvas free, too. */
  const letGo = () => setTool(chosen());
  // Not while the project's own pictures are on their way.
  whenIdle(prepareFirstText, 3000, 5000);
  window.addEventListener("pointerdown", sendOn, { capture: true });
  window.addEventListener("pointerup", letGo);
  onCleanup(() => {
    window.removeEventListener("pointerdown", sendOn, { capture: true });
    window.removeEventListener("pointerup", letGo);
  });
  return (
    <Show when={tool()} keyed>
      {(drawingTool) => <DrawingSurface tool={drawingTool} engine={props.engine} />}
    </Show>
  );
}

function DrawingSurface(props: DrawingOverlayProps & { tool: DrawingTool }) {
  const { world, camera } = props.engine;
  const [gesture, setGesture] = createSignal<DrawnGesture | null>(null);
  const [isOverText, setOverText] = createSignal(false);
  const isTextTool = props.tool === drawingToolOf(EditorTool.TEXT);
  let surface!: HTMLDivElement;
  const pointOf = (event: PointerEvent): Point => {
    const box = surface.getBoundingClientRect();
    return { x: event.clientX - box.left, y: event.clientY - box.top };
  };
  const hoverText = (at: Point | null) => {
    if (isTextTool) setOverText(updateTextHover(world, at) !== null);
  };
  onMount(() => camera.followFingers(surface));
  onCleanup(() => hoverText(null));
  if (isTextTool) prepareFirstText();
  // The canvas below no longer hears where the pointer is.
  detachEverywhere(world, world.components.Hovering, false);

  function press(event: PointerEvent) {
    if (startMiddlePan(world, { pan: camera.pan, saveView: () => saveWorldState(world) }, event, surface))
      return;
    if (isHeldByFingers()) setGesture(null);
    if (event.button !== 0 || isHeldByFingers()) return;
    surface.setPointerCapture(event.pointerId);
    setGesture(startGesture(world, pointOf(event)));
  }
  function move(event: PointerEvent) {
    const drawn = gesture();
    if (drawn) setGesture(continueGesture(world, drawn, pointOf(event), event.shiftKey));
    else hoverText(pointOf(event));
  }
  function release(event: PointerEvent) {
    const drawn = gesture();
    setGesture(null);
    // Escape has put the tool away.
    if (!drawn || drawingToolOf(world.selection.tool) !== props.tool) return;
    props.tool.draw(world, continueGesture(world, drawn, pointOf(event), event.shiftKey));
  }

  return (
    <div
      ref={surface}
      class="absolute inset-0 z-10 touch-none"
      classList={{ "cursor-text": isOverText(), "cursor-crosshair": !isOverText() }}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={() => setGesture(null)}
      onPointerLeave={() => hoverText(null)}
      on:wheel={{ handleEvent: (event) => forwardWheelToCanvas(event, surface), passive: false }}
    >
      <Show when={gesture()}>{(drawn) => <Preview world={world} tool={props.tool} gesture={drawn()} />}</Show>
    </div>
  );
}

const OUTLINE = "#008CFF";
const OUTLINE_WIDTH = 2;

function Preview(props: { world: EditorWorld; tool: DrawingTool; gesture: DrawnGesture }) {
  const from = () => props.gesture.from;
  const to = () => (props.tool.preview === "line" ? lineEnd : boxEnd)(props.gesture);
  const box = () => ({
    left: Math.min(from().x, to().x),
    top: Math.min(from().y, to().y),
    width: Math.abs(to().x - from().x),
    height: Math.abs(to().y - from().y),
  });
  const fill = () => {
    const { previewColour } = props.tool;
    return typeof previewColour === "string"
      ? previewColour
      : previewColour(props.world, props.gesture.scene);
  };
  const ownShape = () => (typeof props.tool.preview === "function" ? props.tool.preview : null);
  const label = () => {
    const [start, end] = [from(), to()].map(({ x, y }) => screenToCanvasPoint(props.world, x, y));
    const [width, height] = [Math.abs(end.x - start.x), Math.abs(end.y - start.y)];
    if (props.tool.preview === "line") return String(Math.round(Math.hypot(width, height)));
    return formatDimensions(Math.round(width), Math.round(height));
  };
  /** A line is measured at its lower end, everything else below its middle. */
  const labelX = () => {
    if (props.tool.preview !== "line") return box().left + box().width / 2;
    return (to().y >= from().y ? to() : from()).x;
  };

  return (
    <>
      <Switch
        fallback={
          <div
            class="absolute"
            style={{
              left: `${box().left}px`,
              top: `${box().top}px`,
              width: `${box().width}px`,
              height: `${box().height}px`,
              background: fill(),
              "border-radius": props.tool.preview === "ellipse" ? "50%" : undefined,
              outline: `${OUTLINE_WIDTH}px solid ${OUTLINE}`,
            }}
          />
        }
      >
        <Match when={props.tool.preview === "line"}>
          <svg class="absolute inset-0 size-full" aria-hidden="true">
            <line
              x1={from().x}
              y1={from().y}
              x2={to().x}
              y2={to().y}
              stroke={OUTLINE}
              stroke-width={OUTLINE_WIDTH}
            />
          </svg>
        </Match>
        <Match when={ownShape()}>
          {(pathData) => (
            <svg class="absolute inset-0 size-full" aria-hidden="true">
              <path
                transform={`translate(${box().left} ${box().top})`}
                d={pathData()(box().width, box().height)}
                fill={fill()}
                stroke={OUTLINE}
                stroke-width={OUTLINE_WIDTH}
              />
            </svg>
          )}
        </Match>
      </Switch>
      <span
        class="absolute -translate-x-1/2 whitespace-nowrap rounded-[3px] px-1 text-xs leading-4"
        style={{
          left: `${labelX()}px`,
          top: `${box().top + box().height + 8}px`,
          background: OUTLINE,
          color: "#FFFFFF",
        }}
      >
        {label()}
      </span>
    </>
  );
}
