import type { JSX } from "solid-js";
import { GRAPH_SIZE, PLOT } from "./graph";

/** The ground that every easing graph stands on. A handle drawn out of it can still be taken hold of. */
export function Graph(props: {
  label: string;
  ref?: (graph: SVGSVGElement) => void;
  stretched?: boolean;
  children: JSX.Element;
}) {
  return (
    <svg
      ref={props.ref}
      viewBox={`0 0 ${GRAPH_SIZE} ${GRAPH_SIZE}`}
      preserveAspectRatio={props.stretched ? "none" : undefined}
      role="img"
      aria-label={props.label}
      class="aspect-square w-full touch-none overflow-visible select-none rounded-md bg-input"
      fill="none"
    >
      {props.children}
    </svg>
  );
}

/** Marks an end that nobody can move. */
export const GraphEnd = (props: { x: number; y: number }) => (
  <rect
    x={-4}
    y={-4}
    width={8}
    height={8}
    rx={1}
    transform={`translate(${props.x} ${props.y}) rotate(45)`}
    class="fill-muted-foreground"
  />
);

/** The levels at which an easing starts and ends. */
export const GraphLevels = () => (
  <path
    d={`M0 ${PLOT.top}H${GRAPH_SIZE}M0 ${PLOT.top + PLOT.height}H${GRAPH_SIZE}`}
    class="stroke-border-input opacity-40"
  />
);

/** A handle on a guide, with room around it to press on. */
export function GraphPill(props: {
  label: string;
  x: number;
  y: number;
  width: number;
  height: number;
  cursor: string;
  dragging: boolean;
  onPointerDown: (event: PointerEvent) => void;
}) {
  return (
    <g
      data-handle={props.label}
      class="group/pill"
      style={{ cursor: props.dragging ? "grabbing" : props.cursor }}
      onPointerDown={props.onPointerDown}
    >
      <title>{props.label}</title>
      <rect
        x={props.x - props.width / 2 - 6}
        y={props.y - props.height / 2 - 6}
        width={props.width + 12}
        height={props.height + 12}
        fill="transparent"
      />
      <rect
        x={props.x - props.width / 2}
        y={props.y - props.height / 2}
        width={props.width}
        height={props.height}
        rx={Math.min(props.width, props.height) / 2}
        class="fill-ring group-hover/pill:brightness-115"
      />
    </g>
  );
}
