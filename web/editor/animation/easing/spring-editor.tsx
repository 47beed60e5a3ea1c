/*
 * Draws a spring's motion and lets two handles change it: one moves sideways for the duration, the
 * other up and down for the bounce. A drag is turned into a share of the inner square, then into a
 * number that goes to the caller; the handles move only when that number comes back through the
 * props. The curve is sampled from the spring's own easing function and scaled to fit.
 */
import { createSpringEasing } from "@document/world/animation";
import { createMemo } from "solid-js";
import { GRAPH_SIZE, toHundredths, useGraphDrag } from "./graph";
import { Graph, GraphPill } from "./graph-parts";

const MARGIN = 20;
const SIDE = GRAPH_SIZE - 2 * MARGIN;
const FAR = MARGIN + SIDE;

export const SPRING_DURATIONS = { min: 10, max: 2000 };
const DURATION_RANGE = SPRING_DURATIONS.max - SPRING_DURATIONS.min;

/**
 * Turns a place in the graph into a share of the inner square, from 0 at the margin to 1 at the
 * far side. The middle, 118, gives (118 - 20) / 196 = 0.5; a pointer outside the square counts as
 * being on its edge.
 */
const part = (at: number) => Math.min(1, Math.max(0, (at - MARGIN) / SIDE));

/** A spring's motion, with a guide for its duration and one for its bounce. Every move reports. */
export function SpringCurveEditor(props: {
  bounce: number;
  duration: number;
  onBounceChange: (bounce: number) => void;
  onDurationChange: (duration: number) => void;
}) {
  let graph!: SVGSVGElement;
  const curve = createMemo(() => springPath(props.bounce, props.duration));
  // The reverse of what the drag below does: a duration of 1005 stands at 20 + 995 / 1990 * 196 =
  // 118, and a drag to 118 reports 1005.
  const durationX = () => MARGIN + ((props.duration - SPRING_DURATIONS.min) / DURATION_RANGE) * SIDE;
  // A larger bounce stands higher, while y grows downwards, hence the 1 minus here and in the
  // drag.
  const bounceY = () => MARGIN + (1 - props.bounce) * SIDE;
  const durationDrag = useGraphDrag(
    () => graph,
    (x) => props.onDurationChange(Math.round(SPRING_DURATIONS.min + DURATION_RANGE * part(x))),
  );
  const bounceDrag = useGraphDrag(
    () => graph,
    (_, y) => props.onBounceChange(toHundredths(1 - part(y))),
  );
  return (
    <Graph
      label="Spring"
      stretched
      ref={(element) => {
        graph = element;
      }}
    >
      {[MARGIN, FAR].flatMap((x) =>
        [MARGIN, FAR].map((y) => <circle cx={x} cy={y} r={1.5} class="fill-border-input" />),
      )}
      <path d={`M${durationX()} 0V${GRAPH_SIZE}M0 ${bounceY()}H${GRAPH_SIZE}`} class="stroke-ring/50" />
      <path d={curve()} stroke-width={2} class="stroke-foreground" />
      <GraphPill
        label="Duration"
        x={durationX()}
        y={GRAPH_SIZE / 2}
        width={7}
        height={16}
        cursor="ew-resize"
        dragging={durationDrag.isDragging()}
        onPointerDown={durationDrag.onPointerDown}
      />
      <GraphPill
        label="Bounce"
        x={GRAPH_SIZE / 2}
        y={bounceY()}
        width={16}
        height={7}
        cursor="ns-resize"
        dragging={bounceDrag.isDragging()}
        onPointerDown={bounceDrag.onPointerDown}
      />
    </Graph>
  );
}

/** The value at which the spring settles stands in the middle, with equal room for what swings past it. */
function springPath(bounce: number, duration: number): string {
  const { ease } = createSpringEasing({ bounce, duration });
  // A short spring has all its swings in a small part of the drawing.
  const count = Math.round((64 + 192 * bounce) * Math.min(8, Math.max(1, 600 / duration)));
  const values = Array.from({ length: count + 1 }, (_, at) => ease(at / count));
  // The largest distance from 1 on either side, and a little more so the line keeps off the edge.
  // The floor of 0.05 keeps the division below from reaching zero when all values are close to 1.
  const room = 1.05 * Math.max(Math.max(...values) - 1, 1 - Math.min(...values), 0.05);
  // For values from 0 to 1.2 the room is 1.05, which puts 1 at y = 118 and 0 at about 211.3.
  // Sideways the curve runs past the inner square to the right edge.
  const points = values.map((value, at) => ({
    x: MARGIN + (GRAPH_SIZE - MARGIN) * (at / count),
    y: MARGIN + ((1 + room - value) / (2 * room)) * SIDE,
  }));
  // Repeats the first and last points beyond the ends, so the end pieces below have neighbours
  // too.
  const point = (at: number) => points[Math.min(count, Math.max(0, at))];
  const text = (x: number, y: number) => `${x.toFixed(1)} ${y.toFixed(1)}`;
  let path = `M${text(points[0].x, points[0].y)}`;
  for (let at = 0; at < count; at++) {
    const [before, from, to, after] = [point(at - 1), point(at), point(at + 1), point(at + 2)];
    // Each piece leaves and arrives along the line between the neighbours of its point. Pieces
    // that meet therefore share a direction, and the curve passes smoothly through every sample.
    const leave = text(from.x + (to.x - before.x) / 6, from.y + (to.y - before.y) / 6);
    const arrive = text(to.x - (after.x - from.x) / 6, to.y - (after.y - from.y) / 6);
    path += `C${leave} ${arrive} ${text(to.x, to.y)}`;
  }
  return path;
}
