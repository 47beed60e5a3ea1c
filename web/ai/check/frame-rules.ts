import type { EditorWorld } from "@engine/world/core";
import type { TreeOutlineNode } from "../assistant/tools/methods/tree";
import { type BrandSummary, SAME_COLOR } from "./brand";
import {
  type CheckIssue,
  colorDifference,
  contains,
  contrastRatio,
  type FlatLayer,
  flattenFrameLayers,
  isSeenTogether,
  shorten,
} from "./finding";

const DEFAULT_NAME =
  /^(frame|carousel|instagram story|marquee|iphone|stack|grid|deck|mockup|rectangle|ellipse|group|sequence)( \d*)?$/i;

/** The share of the margin that nobody would miss. */
const NEAR_EDGE = 0.85;
/** Letters that are set tightly reach into the line below, by this share of their size. */
const TIGHT = 0.12;
/** The share of a side from which on letters fill it. */
const WALL = 0.88;

/** The share of the shorter side from which on letters are a picture of their own. */
const PICTURE = 0.4;
/** What several texts have in common is meant, unless it is less than this share of what would be asked for. */
const MEANT_MARGIN = 0.55;
const MEANT_SIZE = 0.8;

/** A text with what its rules ask for. */
interface TextLayer extends FlatLayer {
  said: string;
  size: number;
}

interface Sheet {
  width: number;
  height: number;
  /** What has to stay free at each edge. */
  margin: number;
  /** Smaller letters can't be read on a phone. */
  smallest: number;
  /** The frame's own colour. */
  ground?: string;
  layers: readonly FlatLayer[];
  texts: readonly TextLayer[];
}

const quote = ({ said }: TextLayer, length: number) => `"${shorten(said, length)}"`;

const isPicture = ({ size }: TextLayer, { width, height }: Sheet): boolean =>
  size >= PICTURE * Math.min(width, height);

/** What a text leaves free at each edge. */
const marginsOf = ({ x, y, w, h }: FlatLayer, { width, height }: Sheet): number[] => [
  ...[x, y],
  ...[width - x - w, height - y - h],
];

/** Whether it stands nearer to an edge than the margin, without others that keep the same distance. */
function isCrowding(text: TextLayer, sheet: Sheet): boolean {
  const { margin, texts } = sheet;
  const kept = texts.filter((other) => other !== text).flatMap((other) => marginsOf(other, sheet));
  return marginsOf(text, sheet).some((free) => {
    const isShared = kept.some((other) => Math.abs(other - free) <= 2);
    return free < margin * (isShared ? MEANT_MARGIN : NEAR_EDGE);
  });
}

function isTooSmall({ eid, size }: TextLayer, { smallest, texts }: Sheet): boolean {
  const isShared = texts.some((other) => other.eid !== eid && other.size === size);
  return size < smallest * (isShared ? MEANT_SIZE : 1);
}

/** What is wrong with a text by itself. */
function checkText(text: TextLayer, sheet: Sheet): CheckIssue[] {
  const { width: W, height: H, margin: M, smallest } = sheet;
  const { x, y, w, h, size, node } = text;
  const layer_id = text.eid;
  const name = quote(text, 30);
  // Letters from one edge to the other are meant to be as large as the frame.
  const isWall = w >= WALL * W || h >= WALL * H || isPicture(text, sheet);
  const issues: CheckIssue[] = [];
  // What moves by keyframes may pass the edges.
  const isMoving = Array.isArray(node.tracks) && node.tracks.some((track) => track.startsWith("position."));
  if (isMoving) {
    // Its place is a moment's.
  } else if (x < -1 || y < -1 || x + w > W + 1 || y + h > H + 1) {
    const [left, top, wide, high] = [x, y, w, h].map(Math.round);
    issues.push({
      issue: `${name} runs off the frame (box ${left},${top} ${wide}×${high} in ${W}×${H})`,
      layer_id,
      fix: "make it smaller, break the line, or move it inside",
    });
  } else if (!isWall && isCrowding(text, sheet)) {
    issues.push({
      issue: `${name} crowds the edge (under ${M} px)`,
      layer_id,
      fix: `keep at least ${M} px from every edge`,
    });
  }
  if (isTooSmall(text, sheet))
    issues.push({
      issue: `${name} is ${size} px — too small to read on a phone`,
      layer_id,
      fix: `${smallest} px or more`,
    });
  const lines = text.said.split("\n").length;
  const box = { w: node.width ?? 0, h: node.height ?? 0 };
  if (node.text!.grow !== "auto" && box.h > lines * size * 1.25 + 8)
    issues.push({
      issue: `${name} sits in a ${Math.round(box.w)}×${Math.round(box.h)} box much taller than its ${lines} line${lines > 1 ? "s" : ""} at ${size} px — spacing measured from the box is wrong`,
      layer_id,
      fix: 'style_text grow "auto" (+ vertical_trim) so the box hugs the text, then space by the render',
    });
  return [...issues, ...checkContrast(text, sheet)];
}

/** Its colour follows what is behind it. */
const hasColorKeys = ({ node }: FlatLayer): boolean =>
  Array.isArray(node.tracks) && node.tracks.includes("color");

function checkContrast(text: TextLayer, { layers, ground }: Sheet): CheckIssue[] {
  const { color } = text.node.text!;
  const [x, y] = [text.x + text.w / 2, text.y + text.h / 2];
  const under = layers.filter(
    (layer) =>
      !layer.node.text &&
      isSeenTogether(layer, text) &&
      layer.x <= x &&
      x <= layer.x + layer.w &&
      layer.y <= y &&
      y <= layer.y + layer.h,
  );
  // Of a picture nobody knows what is in it there.
  if (!color || hasColorKeys(text) || under.some(({ node }) => node.media || node.template)) return [];
  const backdrop = under.findLast(({ node }) => node.fill)?.node.fill ?? ground;
  if (!backdrop) return [];
  const ratio = contrastRatio(color, backdrop);
  if (ratio >= 3) return [];
  return [
    {
      issue: `${quote(text, 30)} has low contrast (${ratio.toFixed(1)}:1 on ${backdrop})`,
      layer_id: text.eid,
      fix: "use a darker/lighter colour from the palette — 4.5:1 for small text, 3:1 for big",
    },
  ];
}

const checkHidden = ({ layers, texts }: Sheet): CheckIssue[] =>
  texts.flatMap((text) => {
    const above = layers.slice(layers.findIndex(({ eid }) => eid === text.eid) + 1);
    const cover = above.find(
      (layer) =>
        !layer.node.text &&
        layer.node.fill &&
        layer.start <= text.start &&
        layer.end >= text.end &&
        contains(layer, text, 1),
    );
    if (!cover) return [];
    return [
      {
        issue: `${quote(text, 24)} is hidden under "${cover.name}"`,
        layer_id: text.eid,
        fix: "bring the text to the front (reorder_layers front) — the last layer in get_frame is on top",
      },
    ];
  });

/** Texts whose colours change may take turns in one place. */
const meet = (a: FlatLayer, b: FlatLayer): boolean =>
  isSeenTogether(a, b) && !(hasColorKeys(a) && hasColorKeys(b));

const pairsOf = <T>(list: readonly T[]): [T, T][] =>
  list.flatMap((one, at) => list.slice(at + 1).map((other): [T, T] => [one, other]));

const checkOverlap = ({ texts }: Sheet): CheckIssue[] =>
  pairsOf(texts)
    .filter(
      ([a, b]) =>
        meet(a, b) &&
        Math.min(a.x + a.w, b.x + b.w) - Math.max(a.x, b.x) > 4 &&
        Math.min(a.y + a.h, b.y + b.h) - Math.max(a.y, b.y) > Math.max(4, TIGHT * Math.min(a.size, b.size)),
    )
    .map(([a, b]) => ({
      issue: `${quote(a, 20)} and ${quote(b, 20)} overlap`,
      layer_id: b.eid,
      fix: "space them apart (or confirm they never show at the same time)",
    }));

/** Two left edges that were meant to be one. */
function checkLeftEdges({ layers, texts }: Sheet, frame: number): CheckIssue[] {
  const panels = layers.filter(
    (layer) =>
      layer.parent === frame &&
      !layer.node.text &&
      !layer.node.template &&
      layer.node.kind !== "scene" &&
      layer.w > 0 &&
      !layer.node.media,
  );
  const outer = panels.filter(
    (panel) => !panels.some((other) => other !== panel && contains(other, panel, 0.5)),
  );
  const beside = texts.flatMap((text) =>
    outer
      .filter((panel) => !contains(panel, text, 0.5) && !contains(text, panel, 0.5))
      .map((panel): [FlatLayer, FlatLayer] => [text, panel]),
  );
  // A headline and a caption begin where the eye wants them.
  const akin = pairsOf(texts).filter(([a, b]) => Math.max(a.size, b.size) < 2 * Math.min(a.size, b.size));
  for (const [a, b] of [...akin, ...beside]) {
    // Letters of two sizes begin at other places than their boxes: either may stand on one line.
    const [letters, boxes] = [a.x - b.x, a.left - b.left].map((gap) => Math.round(Math.abs(gap)));
    const off = Math.min(letters!, boxes!);
    const isSmall = [a, b].some(({ node }) => node.text && node.text.size <= 32);
    const tolerance = isSmall && !b.node.text ? 24 : 12;
    if (off < 2 || off > tolerance || !meet(a, b)) continue;
    return [
      {
        issue: `"${a.name}" and "${b.name}" almost line up on the left (${off} px off)`,
        layer_id: b.eid,
        fix: `set x to ${Math.round(a.left)}, or move it clearly apart`,
      },
    ];
  }
  return [];
}

function checkAlignment(sheet: Sheet): CheckIssue[] {
  const { texts, width } = sheet;
  const [first, ...rest] = texts;
  if (!first || !rest.length) return [];
  const lead = rest.reduce((largest, text) => (text.size > largest.size ? text : largest), first);
  const away = ({ x, w }: FlatLayer) => Math.abs(x + w / 2 - width / 2);
  if (isPicture(lead, sheet) || lead.x <= width * 0.1 || away(lead) >= width * 0.015) return [];
  const others = texts.filter(
    (text) => text !== lead && isSeenTogether(text, lead) && away(text) > width * 0.02,
  );
  if (!others.length) return [];
  const named = others.map((text) => quote(text, 18)).join(", ");
  return [
    {
      issue: `${quote(lead, 20)} is centred but ${named} ${others.length > 1 ? "are" : "is"} not — mixed alignment reads as floating`,
      layer_id: others[0]!.eid,
      fix: "centre the supporting text on the same axis (centre-aligned), or move everything to one left margin",
    },
  ];
}

function checkBrand({ layers, texts, ground }: Sheet, brand: BrandSummary | null): CheckIssue[] {
  const issues: CheckIssue[] = [];
  const families = [...new Set(texts.map(({ node }) => node.text!.font.replace(/ \d+$/, "")))];
  if (families.length > 2)
    issues.push({
      issue: `${families.length} typefaces (${families.join(", ")})`,
      fix: "one typeface (two at most), as the brand uses",
    });
  const own = brand?.fonts.slice(0, 2).map(({ family }) => family) ?? [];
  if (own.length && families.length && !families.some((family) => own.includes(family)))
    issues.push({
      issue: `type is ${families.join(", ")} — the project uses ${own.join(", ")}`,
      fix: "use the project's typeface unless asked otherwise",
    });
  const palette = brand && brand.colors.length >= 3 ? brand.colors.slice(0, 8).map(({ hex }) => hex) : [];
  const used = [ground, ...layers.map(({ node }) => node.fill), ...texts.map(({ node }) => node.text!.color)];
  const foreign = [...new Set(used)].filter(
    (color) => color && !palette.some((hex) => colorDifference(hex, color) <= SAME_COLOR),
  );
  if (palette.length && foreign.length)
    issues.push({
      issue: `colours outside the project's palette: ${foreign.join(", ")}`,
      fix: `use the palette: ${palette.join(", ")}`,
    });
  return issues;
}

/** The rules that go by the layers of a frame alone. */
export function checkFrameDesign(
  world: EditorWorld,
  frame: TreeOutlineNode,
  brand: BrandSummary | null,
): CheckIssue[] {
  const { width = 0, height = 0, name, eid } = frame;
  if (!width || !height) return [{ issue: "not a frame with a size", fix: "check_design takes a frame id" }];
  const side = Math.min(width, height);
  const layers = flattenFrameLayers(world, frame);
  const sheet: Sheet = {
    ...{ width, height, layers, ground: frame.fill },
    margin: Math.round(side * 0.04),
    smallest: Math.round(side * (width > 1.2 * height ? 0.013 : 0.026)),
    texts: layers.flatMap((layer) => {
      const { text } = layer.node;
      return text?.content ? { ...layer, said: text.content, size: text.size } : [];
    }),
  };
  const named: CheckIssue[] = DEFAULT_NAME.test(name ?? "")
    ? [
        {
          issue: `frame has a default name "${name}"`,
          layer_id: eid,
          fix: 'name it for what it is + format, e.g. "Launch poster | 9:16"',
        },
      ]
    : [];
  return [
    ...named,
    ...sheet.texts.flatMap((text) => checkText(text, sheet)),
    ...checkHidden(sheet),
    ...checkOverlap(sheet),
    ...checkLeftEdges(sheet, eid),
    ...checkAlignment(sheet),
    ...checkBrand(sheet, brand),
  ];
}
