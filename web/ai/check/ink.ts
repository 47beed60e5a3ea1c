import type { EditorWorld } from "@engine/world/core";
import type { TreeOutlineNode } from "../assistant/tools/methods/tree";
import {
  type CheckIssue,
  contains,
  type FlatLayer,
  flattenFrameLayers,
  isSeenTogether,
  labelOf,
} from "./finding";

/** An edge that letters could stand on, with the stretch that it covers. */
interface Edge {
  at: number;
  from: number;
  to: number;
  layer: FlatLayer;
}

/** Nearer than this, letters and edge are one to the eye. */
const ALIGNED = 1.5;
/** Farther than this they have nothing to do with each other. */
const NEAR = 16;
const SLACK = 4;

/** What a side of the letters almost stands on; null where it does, and where nothing is near. */
function missedEdge(side: string, at: number, span: [number, number], edges: readonly Edge[]): string | null {
  const beside = edges
    .filter(({ from, to }) => from - SLACK < span[1] && span[0] < to + SLACK)
    .map((edge) => ({ edge, off: Math.abs(edge.at - at) }))
    .sort((a, b) => a.off - b.off);
  const [nearest] = beside;
  if (!nearest || nearest.off <= ALIGNED || nearest.off > NEAR) return null;
  return `${side} ink ${Math.round(nearest.off)} px off ${labelOf(nearest.edge.layer)}`;
}

/** A box that the letters span from one edge almost to the other. */
function shortSpan(text: FlatLayer, obstacles: readonly FlatLayer[]): string | null {
  for (const layer of obstacles) {
    const { x, w } = layer;
    if (w < 60 || !contains(layer, text, ALIGNED)) continue;
    const [before, after] = [text.x - x, x + w - (text.x + text.w)];
    const [least, most] = [Math.min(before, after), Math.max(before, after)];
    if (least > ALIGNED || most <= ALIGNED || most > 0.12 * w) continue;
    return `spans ${labelOf(layer)} but stops ${Math.round(most)} px short of its ${before > after ? "left" : "right"} edge`;
  }
  return null;
}

function edgesOf(obstacles: readonly FlatLayer[]): { upright: Edge[]; level: Edge[] } {
  const upright = obstacles.flatMap((layer) =>
    [layer.x, layer.x + layer.w].map((at) => ({ at, from: layer.y, to: layer.y + layer.h, layer })),
  );
  const level = obstacles.flatMap((layer) =>
    [layer.y, layer.y + layer.h].map((at) => ({ at, from: layer.x, to: layer.x + layer.w, layer })),
  );
  return { upright, level };
}

/** Letters that almost line up with what stands beside them. */
export function velkInkIssues(world: EditorWorld, frame: TreeOutlineNode): CheckIssue[] {
  const { width = 0, height = 0 } = frame;
  const layers = flattenFrameLayers(world, frame);
  const beside = layers.filter(
    ({ node, w, h }) => !node.text && w > 0 && h > 0 && !(w >= width - 1 && h >= height - 1),
  );
  return layers
    .filter(({ node }) => node.text)
    .flatMap((text) => {
      const obstacles = beside.filter((layer) => isSeenTogether(layer, text));
      const { upright, level } = edgesOf(obstacles);
      const across: [number, number] = [text.x, text.x + text.w];
      const down: [number, number] = [text.y, text.y + text.h];
      const found = [
        missedEdge("left", across[0], down, upright),
        missedEdge("right", across[1], down, upright),
        missedEdge("top", down[0], across, level),
        missedEdge("bottom", down[1], across, level),
        shortSpan(text, obstacles),
      ].filter((one) => one !== null);
      if (!found.length) return [];
      return [
        {
          issue: `${labelOf(text)}: ${found.join(", ")} — it almost lines up but doesn't`,
          layer_id: text.eid,
          fix: "align the visible INK, not the text box: render, measure the letters, then move/size until the ink sits exactly on the edge (or clearly away from it)",
        },
      ];
    });
}
