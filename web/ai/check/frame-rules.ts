import { firstLetters } from "@engine/basics";
import { textLinesOf } from "@engine/text";
import type { EditorWorld } from "@engine/world/core";
import { isTranslation } from "@engine/world/geometry";
import type { TreeOutlineNode } from "../assistant/tools/methods/tree";
import { type BrandSummary, SAME_COLOR } from "./brand";
import {
  blendOver,
  type CheckIssue,
  colorDifference,
  contains,
  contrastRatio,
  type FlatLayer,
  flattenFrameLayers,
  frontCall,
  isSeenTogether,
  moveCall,
  toolCall,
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
export interface TextLayer extends FlatLayer {
  said: string;
  /** As it is seen. */
  size: number;
}

export interface Sheet {
  /** The frame itself. */
  eid: number;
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
  /** Colours that fit: those of its texts, then the project's. */
  colors: readonly string[];
}

const quote = ({ said }: TextLayer, length: number) => `"${firstLetters(said, length)}"`;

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

const update = ({ eid }: FlatLayer, change: object) => toolCall("update_layer", { layer_id: eid, ...change });

/** The calls that bring a text inside the margins: moved, else smaller, and in several lines before it is too small. */
function fitInside(text: TextLayer, { width, height, margin, smallest }: Sheet): string {
  const { x, y, w, h, node } = text;
  const [roomX, roomY] = [width - 2 * margin, height - 2 * margin];
  const inside = (at: number, length: number, side: number) =>
    Math.min(Math.max(at, margin), Math.max(margin, side - margin - length));
  if (w <= roomX && h <= roomY) return moveCall(text, inside(x, w, width) - x, inside(y, h, height) - y);
  const shrink = Math.min(roomX / w, roomY / h) * 0.97;
  const isDirect = isTranslation(text.outer);
  const isPlain = isDirect && Math.abs(text.scale - 1) < 0.01;
  if (shrink >= 0.6 || text.size * shrink > 2 * smallest || !isPlain) {
    // It turns and grows about its middle, which comes nearer to its corner.
    const place = (at: number, offset: number, side: number, length: number, room: number) => {
      const edge = offset + at + (side - length) * (shrink / 2);
      return Math.round(at + inside(edge, length * shrink, room) - edge);
    };
    const corner = isDirect && {
      x: place(node.x ?? 0, text.outer.e, node.width ?? 0, w, width),
      y: place(node.y ?? 0, text.outer.f, node.height ?? 0, h, height),
    };
    return update(text, { font_size: Math.floor(node.text!.size * shrink), ...corner });
  }
  const wrapped = toolCall("style_text", { layer_ids: [text.eid], grow: "auto-height" });
  return `${update(text, { x: margin, width: roomX })}, then ${wrapped}`;
}

/** What moves by keyframes may pass the edges: its place is a moment's. */
const isMoving = ({ node }: FlatLayer): boolean =>
  Array.isArray(node.tracks) && node.tracks.some((track) => track.startsWith("position."));

/** What is wrong with a text by itself. */
function checkText(world: EditorWorld, text: TextLayer, sheet: Sheet): CheckIssue[] {
  const { width: W, height: H, margin: M, smallest } = sheet;
  const { x, y, w, h, size, node } = text;
  const layer_id = text.eid;
  const name = quote(text, 30);
  // Letters from one edge to the other are meant to be as large as the frame.
  const isWall = w >= WALL * W || h >= WALL * H || isPicture(text, sheet);
  const issues: CheckIssue[] = [];
  if (isMoving(text)) {
    // Nothing can be said of its place.
  } else if (x < -1 || y < -1 || x + w > W + 1 || y + h > H + 1) {
    const [left, top, wide, high] = [x, y, w, h].map(Math.round);
    issues.push({
      issue: `${name} runs off the frame (box ${left},${top} ${wide}×${high} in ${W}×${H})`,
      layer_id,
      fix: fitInside(text, sheet),
    });
  } else if (!isWall && isCrowding(text, sheet)) {
    issues.push({
      issue: `${name} crowds the edge (under ${M} px)`,
      layer_id,
      fix: fitInside(text, sheet),
    });
  }
  if (isTooSmall(text, sheet))
    issues.push({
      issue: `${name} is ${Math.round(size)} px — too small to read on a phone`,
      layer_id,
      fix: update(text, { font_size: Math.ceil(smallest / text.scale) }),
    });
  const lines = textLinesOf(world, layer_id)?.length ?? 1;
  const box = { w: node.width ?? 0, h: node.height ?? 0 };
  const isTall = box.h * text.scale > h + size * 1.25 + 8 && box.h > lines * node.text!.size * 1.25 + 8;
  if (node.text!.grow === "fixed" && isTall)
    issues.push({
      issue: `${name} sits in a ${Math.round(box.w)}×${Math.round(box.h)} box much taller than its ${lines} line${lines > 1 ? "s" : ""} at ${Math.round(size)} px — spacing measured from the box is wrong`,
      layer_id,
      fix: toolCall("style_text", { layer_ids: [layer_id], grow: "auto-height" }),
    });
  return [...issues, ...checkContrast(text, sheet)];
}

/** Its colour follows what is behind it. */
const hasColorKeys = ({ node }: FlatLayer): boolean =>
  Array.isArray(node.tracks) && node.tracks.includes("color");

/** What lies under the middle of a text, from the back to the front. */
const layersUnder = (text: FlatLayer, layers: readonly FlatLayer[]): FlatLayer[] => {
  const [x, y] = [text.x + text.w / 2, text.y + text.h / 2];
  const below = layers.slice(
    0,
    layers.findIndex(({ eid }) => eid === text.eid),
  );
  return below.filter(
    (layer) =>
      !layer.node.text &&
      isSeenTogether(layer, text) &&
      layer.x <= x &&
      x <= layer.x + layer.w &&
      layer.y <= y &&
      y <= layer.y + layer.h,
  );
};

/** The colour behind a text; null where something is there whose colours nobody knows. */
export function backdropOf(text: FlatLayer, { layers, ground }: Sheet): string | null {
  const under = layersUnder(text, layers).filter(({ cover, node }) => cover > 0.02 || node.template);
  const isPlain = ({ node }: FlatLayer) =>
    node.fill && !node.media && !node.template && node.kind !== "scene";
  // Nothing is seen through what is dense.
  const first = under.findLastIndex((layer) => isPlain(layer) && layer.cover > 0.98);
  const seen = under.slice(Math.max(0, first));
  if (!seen.every(isPlain) || (first < 0 && !ground)) return null;
  return seen.reduce((color, { node, cover }) => blendOver(color, node.fill!, cover), ground ?? "#000000");
}

/** A colour of the frame or project that can be read on another one. */
export function readableOn(backdrop: string, colors: readonly string[]): string {
  const withContrast = (least: number) => colors.find((color) => contrastRatio(color, backdrop) >= least);
  const known = withContrast(4.5) ?? withContrast(3.5);
  return known ?? (contrastRatio("#ffffff", backdrop) >= 4.5 ? "#ffffff" : "#000000");
}

function checkContrast(text: TextLayer, sheet: Sheet): CheckIssue[] {
  const { color } = text.node.text!;
  const backdrop = backdropOf(text, sheet);
  if (!color || !backdrop || hasColorKeys(text)) return [];
  const ratio = contrastRatio(blendOver(backdrop, color, text.cover), backdrop);
  if (ratio >= 3) return [];
  const isFaint = text.cover < 0.98 && contrastRatio(color, backdrop) >= 4.5;
  return [
    {
      issue: `${quote(text, 30)} has low contrast (${ratio.toFixed(1)}:1 on ${backdrop})`,
      layer_id: text.eid,
      fix: update(
        text,
        isFaint ? { opacity: 1, fill_opacity: 1 } : { color: readableOn(backdrop, sheet.colors) },
      ),
    },
  ];
}

const checkHidden = ({ layers, texts }: Sheet): CheckIssue[] =>
  texts.flatMap((text) => {
    const above = layers.slice(layers.findIndex(({ eid }) => eid === text.eid) + 1);
    const cover = above.find(
      (layer) =>
        !layer.node.text &&
        layer.cover > 0.85 &&
        layer.node.kind !== "ellipse" &&
        layer.start <= text.start &&
        layer.end >= text.end &&
        contains(layer, text, 1),
    );
    if (!cover) return [];
    return [
      {
        issue: `${quote(text, 24)} is hidden under "${cover.name}"`,
        layer_id: text.eid,
        fix: frontCall(text, cover),
      },
    ];
  });

/** Texts whose colours change may take turns in one place. */
const meet = (a: FlatLayer, b: FlatLayer): boolean =>
  isSeenTogether(a, b) && !(hasColorKeys(a) && hasColorKeys(b));

const pairsOf = <T>(list: readonly T[]): [T, T][] =>
  list.flatMap((one, at) => list.slice(at + 1).map((other): [T, T] => [one, other]));

const checkOverlap = ({ texts, height, margin }: Sheet): CheckIssue[] =>
  pairsOf(texts)
    .filter(
      ([a, b]) =>
        meet(a, b) &&
        Math.min(a.x + a.w, b.x + b.w) - Math.max(a.x, b.x) > 4 &&
        Math.min(a.y + a.h, b.y + b.h) - Math.max(a.y, b.y) > Math.max(4, TIGHT * Math.min(a.size, b.size)),
    )
    .map(([a, b]) => {
      const gap = Math.round(Math.max(12, 0.2 * Math.min(a.size, b.size)));
      const below = a.y + a.h + gap;
      const hasRoom = below + b.h <= height - margin;
      return {
        issue: `${quote(a, 20)} and ${quote(b, 20)} overlap`,
        layer_id: b.eid,
        fix: `${moveCall(b, 0, (hasRoom ? below : a.y - b.h - gap) - b.y)}, or let them show at different times`,
      };
    });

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
        fix: `${moveCall(b.node.text ? b : a, b.node.text ? a.left - b.left : b.left - a.left, 0)}, or move it clearly apart`,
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
    (text) =>
      text !== lead &&
      isSeenTogether(text, lead) &&
      away(text) > width * 0.02 &&
      // A line that is as wide as the frame by chance begins where the others do.
      Math.abs(text.left - lead.left) > 2,
  );
  if (!others.length) return [];
  const named = others.map((text) => quote(text, 18)).join(", ");
  return [
    {
      issue: `${quote(lead, 20)} is centred but ${named} ${others.length > 1 ? "are" : "is"} not — mixed alignment reads as floating`,
      layer_id: others[0]!.eid,
      fix: `${others.map((text) => moveCall(text, width / 2 - text.x - text.w / 2, 0)).join(", ")}, or move everything to one left margin`,
    },
  ];
}

const familyOf = ({ node }: FlatLayer): string => node.text!.font.replace(/ \d+$/, "");

function checkBrand({ eid, layers, texts, ground }: Sheet, brand: BrandSummary | null): CheckIssue[] {
  const issues: CheckIssue[] = [];
  const families = [...new Set(texts.map(familyOf))];
  const own = brand?.fonts.slice(0, 2).map(({ family }) => family) ?? [];
  const restyle = (isWrong: (text: TextLayer) => boolean, font_family: string) =>
    toolCall("style_text", { layer_ids: texts.filter(isWrong).map((text) => text.eid), font_family });
  if (families.length > 2) {
    const uses = (family: string) => texts.filter((text) => familyOf(text) === family).length;
    const kept = families.toSorted((a, b) => uses(b) - uses(a)).slice(0, 2);
    issues.push({
      issue: `${families.length} typefaces (${families.join(", ")})`,
      fix: `${restyle((text) => !kept.includes(familyOf(text)), kept[0]!)}, as one typeface is enough and two are the most`,
    });
  }
  if (own.length && families.length && !families.some((family) => own.includes(family)))
    issues.push({
      issue: `type is ${families.join(", ")} — the project uses ${own.join(", ")}`,
      fix: `${restyle(() => true, own[0]!)}, unless another typeface was asked for`,
    });
  const palette = brand && brand.colors.length >= 3 ? brand.colors.slice(0, 8).map(({ hex }) => hex) : [];
  const used = [ground, ...layers.map(({ node }) => node.fill), ...texts.map(({ node }) => node.text!.color)];
  const foreign = [...new Set(used)].filter(
    (color): color is string => !!color && !palette.some((hex) => colorDifference(hex, color) <= SAME_COLOR),
  );
  if (palette.length && foreign.length) {
    const nearest = (color: string) =>
      palette.toSorted((a, b) => colorDifference(a, color) - colorDifference(b, color))[0];
    const map = Object.fromEntries(foreign.map((color) => [color, nearest(color)]));
    issues.push({
      issue: `colours outside the project's palette: ${foreign.join(", ")}`,
      fix: `${toolCall("recolor", { frame_id: eid, map })} (the palette: ${palette.join(", ")})`,
    });
  }
  return issues;
}

/** A frame with all that its rules go by; null when it has no size. */
export function readSheet(
  world: EditorWorld,
  frame: TreeOutlineNode,
  brand: BrandSummary | null,
): Sheet | null {
  const { eid, width = 0, height = 0 } = frame;
  if (!width || !height) return null;
  const side = Math.min(width, height);
  const layers = flattenFrameLayers(world, frame);
  const texts = layers.flatMap((layer) => {
    const { text } = layer.node;
    return text?.content ? { ...layer, said: text.content, size: text.size * layer.scale } : [];
  });
  const colors = [
    ...texts.map(({ node }) => node.text!.color),
    ...(brand?.colors.map(({ hex }) => hex) ?? []),
  ];
  return {
    ...{ eid, width, height, layers, texts, ground: frame.fill },
    margin: Math.round(side * 0.04),
    smallest: Math.round(side * (width > 1.2 * height ? 0.013 : 0.026)),
    colors: colors.filter((color) => color !== undefined),
  };
}

const SHAPES = ["1:1", "4:5", "3:4", "2:3", "9:16", "16:9", "3:2", "4:3", "21:9"];

/** Such as "Open all night | 9:16". */
function nameFor({ texts, width, height }: Sheet): string {
  const [lead] = texts.toSorted((a, b) => b.size - a.size);
  const far = (shape: string) => {
    const [across, down] = shape.split(":").map(Number);
    return Math.abs(Math.log((across! / down!) * (height / width)));
  };
  const shape = SHAPES.toSorted((a, b) => far(a) - far(b))[0];
  return `${lead ? firstLetters(lead.said.replace(/\s+/g, " "), 30) : "Picture"} | ${shape}`;
}

/** The rules that go by the layers of a frame alone. */
export function checkFrameDesign(
  world: EditorWorld,
  frame: TreeOutlineNode,
  sheet: Sheet | null,
  brand: BrandSummary | null,
): CheckIssue[] {
  const { name, eid } = frame;
  if (!sheet) return [{ issue: "not a frame with a size", fix: "check_design takes a frame id" }];
  const named: CheckIssue[] = DEFAULT_NAME.test(name ?? "")
    ? [
        {
          issue: `frame has a default name "${name}"`,
          layer_id: eid,
          fix: toolCall("update_layer", { layer_id: eid, name: nameFor(sheet) }),
        },
      ]
    : [];
  return [
    ...named,
    ...sheet.texts.flatMap((text) => checkText(world, text, sheet)),
    ...checkHidden(sheet),
    ...checkOverlap(sheet),
    ...checkLeftEdges(sheet, eid),
    ...checkAlignment(sheet),
    ...checkBrand(sheet, brand),
  ];
}
