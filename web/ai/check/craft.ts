/*
 * Finds details that miss by a little: rectangles so thin that they serve as lines, the same words
 * in two close sizes, and boxes that are nearly equal. Each finder takes the flat layers of a
 * sheet and gives findings with several ways to mend them. The ways are tried in their order and
 * the first that works without side effects is taken, so the order is a preference. Keys are built
 * from layer ids, by which a finding is known again after a change.
 */
import type { EditorWorld } from "@document/world/core";
import { firstLetters } from "@ground/basics";
import { type Finding, type FlatLayer, labelOf, updateCall } from "./finding";
import type { Sheet } from "./sheet";

const sizeOf = ({ w, h }: FlatLayer) => `${Math.round(w)}×${Math.round(h)}`;

const linesDrawnAsShapes = (
  layers: readonly FlatLayer[],
  fillsOf: (layer: number) => readonly number[],
): Finding[] =>
  layers
    .filter((layer) => {
      const { node, w, h, cover } = layer;
      const [short, long] = [Math.min(w, h), Math.max(w, h)];
      // A gradient or picture can't be a stroke's colour.
      const isPlain = node.fill && !node.media && !node.template && fillsOf(layer.eid).length === 1;
      // A shape of 800 × 2 counts as a line; one of 3 × 10 is too short and may be a dot or tick.
      return node.kind === "rect" && isPlain && cover > 0 && short > 0 && short <= 3 && long >= 20;
    })
    .map((layer) => {
      const { eid, node, w, h } = layer;
      const width = Math.max(1, Math.round(Math.min(w, h)));
      // Just one side gets the stroke: 800 × 2 gives [2, 0, 0, 0]. Drawn inside, it stays where
      // the fill was, which the second call then makes clear.
      const sides = w > h ? [width, 0, 0, 0] : [0, 0, 0, width];
      const stroke = { layer_id: eid, color: node.fill, width, align: "inside", sides };
      return {
        key: `line ${eid}`,
        issue: `${labelOf(layer)} is a ${sizeOf(layer)} shape drawn as a line`,
        layer_id: eid,
        mends: [[["set_stroke", stroke], updateCall(eid, { fill_opacity: 0 })]],
        advice: "draw rules as strokes",
      };
    });

/** The same words in two sizes that differ by less than a step. */
function sizesAlmostSame(layers: readonly FlatLayer[]): Finding[] {
  const groups = new Map<string, FlatLayer[]>();
  for (const layer of layers) {
    const content = layer.node.text?.content.trim();
    if (content) groups.set(content, [...(groups.get(content) ?? []), layer]);
  }
  return [...groups].flatMap(([content, texts]) => {
    // Equal sizes fall together first, so a pair below always differs. Of several close pairs,
    // only the lowest is told at a time.
    const sizes = [...new Set(texts.map(({ node }) => Math.round(node.text!.size)))].sort((a, b) => a - b);
    const at = sizes.findIndex((size, index) => index > 0 && size / sizes[index - 1]! < 1.35);
    if (at < 0) return [];
    const [lower, higher] = [sizes[at - 1], sizes[at]];
    const ofSize = (size: number | undefined) =>
      texts.filter(({ node }) => Math.round(node.text!.size) === size).map(({ eid }) => eid);
    const setSize = (size: number | undefined, font_size: number) =>
      ofSize(size).map((eid) => updateCall(eid, { font_size }));
    // For 60 and 70 px the ways are: all to 60, all to 70, the larger to 84, the smaller to 50.
    // Aiming at 1.4 and rounding away from the other size keeps the result above 1.35.
    return [
      {
        key: `sizes ${texts[0]!.eid}`,
        issue: `"${firstLetters(content, 20)}" appears at ${lower} px and ${higher} px — nearly the same size reads as a mistake`,
        layer_id: ofSize(higher)[0],
        mends: [
          setSize(higher, lower!),
          setSize(lower, higher!),
          setSize(higher, Math.ceil(lower! * 1.4)),
          setSize(lower, Math.floor(higher! / 1.4)),
        ],
        advice: "make one clearly larger (1.35 times or more)",
      },
    ];
  });
}

const sizeLike = ({ eid }: FlatLayer, { node: { width = 0, height = 0 } }: FlatLayer, share = 1) => [
  updateCall(eid, { width: Math.round(width * share), height: Math.round(height * share) }),
];

function boxesAlmostSame(layers: readonly FlatLayer[], area: number): Finding[] {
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
  // 800 and 790 differ by 10, under 15% of 800, which is 120: near. At 0.7 of the size, 560 is 240
  // away and clearly other.
  const compare = (a: number, b: number): "same" | "near" | "other" => {
    const off = Math.abs(a - b);
    if (off <= 2) return "same";
    return off < 0.15 * Math.max(a, b) ? "near" : "other";
  };
  // Sorted by id and compared with later ones only, each pair comes up once and its key stays the
  // same.
  return boxes.flatMap((first, at) =>
    boxes
      .slice(at + 1)
      .filter((second) => {
        // One side must be near and none clearly different, so equal boxes pass, as do boxes that
        // share just a width.
        const sides = [compare(first.w, second.w), compare(first.h, second.h)];
        return first.parent === second.parent && sides.includes("near") && !sides.includes("other");
      })
      .map((second) => ({
        key: `boxes ${first.eid} ${second.eid}`,
        issue: `${labelOf(first)} ${sizeOf(first)} and ${labelOf(second)} ${sizeOf(second)} are almost the same size`,
        layer_id: second.eid,
        mends: [
          sizeLike(second, first),
          sizeLike(first, second),
          sizeLike(second, first, 0.7),
          sizeLike(first, second, 0.7),
        ],
        advice: "make them clearly different",
      })),
  );
}

/** Details that look almost right. */
export const velkCraftIssues = (world: EditorWorld, { layers, width, height }: Sheet): Finding[] => [
  ...linesDrawnAsShapes(layers, (layer) => world.components.Cache.fills[layer] ?? []),
  ...sizesAlmostSame(layers),
  ...boxesAlmostSame(layers, width * height),
];
