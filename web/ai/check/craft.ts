import type { EditorWorld } from "@engine/world/core";
import type { TreeOutlineNode } from "../assistant/tools/methods/tree";
import { type CheckIssue, type FlatLayer, flattenFrameLayers, labelOf, shorten } from "./finding";

const sizeOf = ({ w, h }: FlatLayer) => `${Math.round(w)}×${Math.round(h)}`;

const linesDrawnAsShapes = (layers: readonly FlatLayer[]): CheckIssue[] =>
  layers
    .filter(({ node, w, h }) => {
      const [short, long] = [Math.min(w, h), Math.max(w, h)];
      return node.kind === "rect" && !node.template && short > 0 && short <= 3 && long >= 20;
    })
    .map((layer) => ({
      issue: `${labelOf(layer)} is a ${sizeOf(layer)} shape drawn as a line`,
      layer_id: layer.eid,
      fix: 'draw rules and outlines as STROKES — an outline-only shape (add_shape color "none") + set_stroke; a shared edge drawn once with set_stroke sides',
    }));

/** The same words in two sizes that differ by less than a step. */
function sizesAlmostSame(layers: readonly FlatLayer[]): CheckIssue[] {
  const groups = new Map<string, FlatLayer[]>();
  for (const layer of layers) {
    const content = layer.node.text?.content.trim();
    if (content) groups.set(content, [...(groups.get(content) ?? []), layer]);
  }
  return [...groups].flatMap(([content, texts]) => {
    const sizes = [...new Set(texts.map(({ node }) => Math.round(node.text!.size)))].sort((a, b) => a - b);
    const at = sizes.findIndex((size, index) => index > 0 && size / sizes[index - 1]! < 1.35);
    if (at < 0) return [];
    const [lower, higher] = [sizes[at - 1], sizes[at]];
    return [
      {
        issue: `"${shorten(content, 20)}" appears at ${lower} px and ${higher} px — nearly the same size reads as a mistake`,
        layer_id: texts.find(({ node }) => Math.round(node.text!.size) === higher)!.eid,
        fix: "make them the same size, or clearly different (a deliberate step, ≥1.35×)",
      },
    ];
  });
}

function boxesAlmostSame(layers: readonly FlatLayer[], area: number): CheckIssue[] {
  const boxes = layers
    .filter(
      ({ node, w, h }) =>
        node.kind === "rect" && !node.template && !node.media && node.fill && w * h > 0.02 * area,
    )
    .sort((a, b) => a.eid - b.eid);
  const compare = (a: number, b: number): "same" | "near" | "other" => {
    const off = Math.abs(a - b);
    if (off <= 2) return "same";
    return off < 0.15 * Math.max(a, b) ? "near" : "other";
  };
  return boxes.flatMap((first, at) =>
    boxes
      .slice(at + 1)
      .filter((second) => {
        const sides = [compare(first.w, second.w), compare(first.h, second.h)];
        return first.parent === second.parent && sides.includes("near") && !sides.includes("other");
      })
      .map((second) => ({
        issue: `${labelOf(first)} ${sizeOf(first)} and ${labelOf(second)} ${sizeOf(second)} are almost the same size`,
        layer_id: second.eid,
        fix: "make the set identical so only the thing being shown changes — or clearly different on purpose",
      })),
  );
}

/** Details that look almost right. */
export function velkCraftIssues(world: EditorWorld, frame: TreeOutlineNode): CheckIssue[] {
  const layers = flattenFrameLayers(world, frame);
  return [
    ...linesDrawnAsShapes(layers),
    ...sizesAlmostSame(layers),
    ...boxesAlmostSame(layers, (frame.width ?? 0) * (frame.height ?? 0)),
  ];
}
