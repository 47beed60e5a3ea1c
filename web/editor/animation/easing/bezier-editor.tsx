/*
 * Draws an easing curve as a graph with two draggable handles. The handles live in the props and
 * not here: a drag in Handle passes graph coordinates to move, which turns them into curve values
 * and reports them, and the drawing follows once the caller passes the new handles back in.
 */
import { createSignal } from "solid-js";
import type { CurveHandles } from "./easing-text";
import { PLOT, plotX, plotY, toHundredths, useGraphDrag } from "./graph";
import { Graph, GraphEnd, GraphLevels } from "./graph-parts";

/** A curve whose two handles are dragged. Every move reports. */
export function BezierHandlesEditor(props: {
  handles: CurveHandles;
  onChange: (handles: CurveHandles) => void;
}) {
  let graph!: SVGSVGElement;
  const first = () => ({ x: plotX(props.handles.h1x), y: plotY(props.handles.h1y) });
  const second = () => ({ x: plotX(props.handles.h2x), y: plotY(props.handles.h2y) });
  // The ends of the curve are fixed, so unlike the handles they are worked out once.
  const [start, end] = [
    { x: plotX(0), y: plotY(0) },
    { x: plotX(1), y: plotY(1) },
  ];
  // SVG's y grows downwards, hence the 1 minus. Time is clamped to 0..1, while the value may leave
  // that range so that a curve can overshoot: a point halfway across and a quarter of the height
  // above the plot comes to 0.5 and 1.25.
  const move = (which: "h1" | "h2") => (x: number, y: number) => {
    const time = toHundredths(Math.min(1, Math.max(0, (x - PLOT.left) / PLOT.width)));
    const value = toHundredths(1 - (y - PLOT.top) / PLOT.height);
    // The computed keys replace one handle and keep the other as it is in the props.
    props.onChange({ ...props.handles, [`${which}x`]: time, [`${which}y`]: value });
  };
  return (
    <Graph
      label="Easing curve"
      ref={(element) => {
        graph = element;
      }}
    >
      <GraphLevels />
      <path
        d={`M${start.x} ${start.y}L${first().x} ${first().y}M${end.x} ${end.y}L${second().x} ${second().y}`}
        class="stroke-ring"
      />
      <path
        d={`M${start.x} ${start.y}C${first().x} ${first().y} ${second().x} ${second().y} ${end.x} ${end.y}`}
        stroke-width={2}
        class="stroke-foreground"
      />
      <GraphEnd {...start} />
      <GraphEnd {...end} />
      <Handle label="First handle" at={first()} graph={() => graph} onMove={move("h1")} />
      <Handle label="Second handle" at={second()} graph={() => graph} onMove={move("h2")} />
    </Graph>
  );
}

function Handle(props: {
  label: string;
  at: { x: number; y: number };
  graph: () => SVGSVGElement;
  onMove: (x: number, y: number) => void;
}) {
  const [isHovered, setHovered] = createSignal(false);
  const drag = useGraphDrag(
    () => props.graph(),
    (x, y) => props.onMove(x, y),
  );
  // The transparent circle gives the pointer a target of radius 11 around a dot of radius 4. With
  // a fill of none it would catch no events.
  return (
    <g
      data-handle={props.label}
      transform={`translate(${props.at.x} ${props.at.y})`}
      style={{ cursor: drag.isDragging() ? "grabbing" : "grab" }}
      onPointerEnter={() => setHovered(true)}
      onPointerLeave={() => setHovered(false)}
      onPointerDown={drag.onPointerDown}
    >
      <title>{props.label}</title>
      <circle r={11} fill="transparent" />
      <circle r={isHovered() || drag.isDragging() ? 5.5 : 4} class="fill-ring" />
    </g>
  );
}
