import { usePointerDrag } from "@ui/controls";

/** Easings are drawn in a square of this side, whatever its size on screen. */
export const GRAPH_SIZE = 236;

/** Where steps and curves lie in the square: time to the right, values upwards from the bottom margin. */
export const PLOT = { left: 12, top: 20, width: 212, height: 196 };
export const plotX = (time: number): number => PLOT.left + PLOT.width * time;
export const plotY = (value: number): number => PLOT.top + PLOT.height * (1 - value);

/** Follows a drag on a handle of a graph, in units of the square. */
export function useGraphDrag(graph: () => SVGSVGElement, onMove: (x: number, y: number) => void) {
  return usePointerDrag({
    onDragMove(point) {
      const box = graph().getBoundingClientRect();
      const x = ((point.x - box.left) / box.width) * GRAPH_SIZE;
      const y = ((point.y - box.top) / box.height) * GRAPH_SIZE;
      onMove(x, y);
    },
  });
}

export const toHundredths = (value: number): number => Math.round(value * 100) / 100 || 0;
