/*
 * Draws a number of steps as a staircase and reports a new number while its handle is dragged up
 * or down.
 */
import { PLOT, plotX, plotY, useGraphDrag } from "./graph";
import { Graph, GraphEnd, GraphLevels, GraphPill } from "./graph-parts";

const MOST = 20;

/** A staircase whose steps are counted by the height of one handle. */
export function StepsEditor(props: { steps: number; onStepsChange: (steps: number) => void }) {
  let graph!: SVGSVGElement;
  const stairs = () => {
    // Each step runs level first and then rises. With 4 steps the line stays at 0 until a quarter
    // of the time, jumps to 0.25, and reaches 1 only at the very end.
    let path = `M${plotX(0)} ${plotY(0)}`;
    for (let step = 1; step <= props.steps; step++) {
      path += `H${plotX(step / props.steps)}V${plotY(step / props.steps)}`;
    }
    return path;
  };
  // One step puts the handle at the bottom and 20 at the top; a higher count puts it above the
  // plot.
  const guideY = () => plotY((props.steps - 1) / (MOST - 1));
  const drag = useGraphDrag(
    () => graph,
    (_, y) => {
      // Undoes `guideY`: y = 118 is half the height, so 19 * 0.5 + 1 = 10.5 rounds to 11. Many
      // moves round to the same count, and only a different one is reported.
      const height = (PLOT.top + PLOT.height - y) / PLOT.height;
      const steps = Math.min(MOST, Math.max(1, Math.round((MOST - 1) * height + 1)));
      if (steps !== props.steps) props.onStepsChange(steps);
    },
  );
  return (
    <Graph
      label="Steps"
      ref={(element) => {
        graph = element;
      }}
    >
      <GraphLevels />
      <path d={`M${plotX(0)} ${guideY()}H${plotX(1)}`} class="stroke-ring/50" />
      <path d={stairs()} stroke-width={2} stroke-linejoin="round" class="stroke-foreground" />
      <GraphEnd x={plotX(0)} y={plotY(0)} />
      <GraphEnd x={plotX(1)} y={plotY(1)} />
      <GraphPill
        label="Steps"
        x={plotX(0.5)}
        y={guideY()}
        width={16}
        height={8}
        cursor="grab"
        dragging={drag.isDragging()}
        onPointerDown={drag.onPointerDown}
      />
    </Graph>
  );
}
