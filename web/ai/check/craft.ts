import { firstLetters } from "@engine/basics";
import { type CheckIssue, type FlatLayer, labelOf, toolCall } from "./finding";
import type { Sheet } from "./frame-rules";

const sizeOf = ({ w, h }: FlatLayer) => `${Math.round(w)}×${Math.round(h)}`;

const linesDrawnAsShapes = (layers: readonly FlatLayer[]): CheckIssue[] =>
  layers
    .filter(({ node, w, h, cover }) => {
      const [short, long] = [Math.min(w, h), Math.max(w, h)];
      return node.kind === "rect" && !node.template && cover > 0 && short > 0 && short <= 3 && long >= 20;
    })
    .map((layer) => {
      const { eid, node, w, h } = layer;
      const width = Math.max(1, Math.round(Math.min(w, h)));
      const sides = w > h ? [width, 0, 0, 0] : [0, 0, 0, width];
      const stroke = toolCall("set_stroke", {
        layer_id: eid,
        color: node.fill,
        width,
        align: "inside",
        sides,
      });
      return {
        issue: `${labelOf(layer)} is a ${sizeOf(layer)} shape drawn as a line`,
        layer_id: eid,
        fix: `draw rules as strokes: ${stroke}, then ${toolCall("update_layer", { layer_id: eid, fill_opacity: 0 })}`,
      };
    });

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
    const layer_id = texts.find(({ node }) => Math.round(node.text!.size) === higher)!.eid;
    return [
      {
        issue: `"${firstLetters(content, 20)}" appears at ${lower} px and ${higher} px — nearly the same size reads as a mistake`,
        layer_id,
        fix: `${toolCall("update_layer", { layer_id, font_size: lower })}, or make it clearly larger (1.35 times or more)`,
      },
    ];
  });
}

function boxesAlmostSame(layers: readonly FlatLayer[], area: number): CheckIssue[] {
  const boxes = layers
    .filter(
      ({ node, w, h, cover }) =>
        node.kind === "rect" &&
        !node.template &&
        !node.media &&
        node.fill &&
        cover > 0 &&
        w * h > 0.02 * area,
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
        fix: `${toolCall("update_layer", { layer_id: second.eid, width: first.node.width, height: first.node.height })}, or make them clearly different`,
      })),
  );
}

/** Details that look almost right. */
export const velkCraftIssues = ({ layers, width, height }: Sheet): CheckIssue[] => [
  ...linesDrawnAsShapes(layers),
  ...sizesAlmostSame(layers),
  ...boxesAlmostSame(layers, width * height),
];
