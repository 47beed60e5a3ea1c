import type { EditorWorld } from "@document/world/core";
import { firstLetters } from "@ground/basics";
import { textLinesOf } from "@picture/text";
import type { TreeOutlineNode } from "../assistant/tools/methods/tree";
import { type BrandSummary, SAME_COLOR } from "./brand";
import { colorDifference } from "./colours";
import {
  contains,
  type Finding,
  type FlatLayer,
  isSeenTogether,
  move,
  type Step,
  updateCall,
} from "./finding";
import { fitInto, goTo, goToFreePlace, makeRoom, moveApart } from "./places";
import { inSight, isCutInside, isOutside, type Sheet, type TextLayer } from "./sheet";
import { type EdgeCheck, type EdgeFinding, keepSeen } from "./sight";

const DEFAULT_NAME =
  /^(frame|carousel|instagram story|marquee|iphone|stack|grid|deck|mockup|rectangle|ellipse|group|sequence)( \d*)?$/i;

/** The share of the margin that nobody would miss. */
const NEAR_EDGE = 0.85;
/** Letters that are set tightly reach into the line below, by this share of their size. */
const TIGHT = 0.12;
/** The share of a side from which on letters fill it. */
const WALL = 0.88;
/** By how much of a side its margins may differ then. */
const LOPSIDED = 0.04;

/** The share of the shorter side from which on letters are a picture of their own. */
const PICTURE = 0.4;
/** What several texts have in common is meant, unless it is less than this share of what would be asked for. */
const MEANT_MARGIN = 0.55;
const MEANT_SIZE = 0.8;

export const quote = ({ said }: TextLayer, length: number) => `"${firstLetters(said, length)}"`;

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

export const isOffFrame = ({ x, y, w, h }: FlatLayer, { width, height }: Sheet): boolean =>
  x < -1 || y < -1 || x + w > width + 1 || y + h > height + 1;

/** Whether letters go from one edge to the other on purpose: a line that became too long has its margin at one end only. */
const isAsLargeAs = (start: number, length: number, side: number): boolean =>
  length >= WALL * side && Math.abs(2 * start + length - side) <= LOPSIDED * side;

/** What is wrong with a text by itself. */
function checkText(world: EditorWorld, text: TextLayer, sheet: Sheet): Finding[] {
  const { width: W, height: H, margin: M, smallest } = sheet;
  const { x, y, w, h, size, node, eid } = text;
  const name = quote(text, 30);
  const isWall = isAsLargeAs(x, w, W) || isAsLargeAs(y, h, H) || isPicture(text, sheet);
  const findings: Finding[] = [];
  const add = (key: string, issue: string, mends: Step[][], advice?: string) =>
    findings.push({ key: `${key} ${eid}`, issue, layer_id: eid, mends, advice });
  if (text.isMoving) {
    // Nothing can be said of its place, which is a moment's.
  } else if (isCutInside(text)) {
    const seen = inSight(text);
    const isPart = seen.w < w - 0.3 * size || seen.h < 0.8 * h;
    if (isOutside(text))
      add("cut", `${name} lies outside what it is in, where nobody sees it`, [
        ...fitInto(text),
        ...makeRoom(text, sheet),
      ]);
    else if (isPart && !isWall)
      add("cut", `${name} is cut off by what it lies in`, fitInto(text), "make what it lies in larger");
  } else if (isOffFrame(text, sheet)) {
    const [left, top, wide, high] = [x, y, w, h].map(Math.round);
    const issue = `${name} runs off the frame (box ${left},${top} ${wide}×${high} in ${W}×${H})`;
    add("place", issue, makeRoom(text, sheet), "shorten it, or move it inside");
  } else if (!isWall && isCrowding(text, sheet))
    add(
      "place",
      `${name} crowds the edge (under ${M} px)`,
      makeRoom(text, sheet),
      "keep more room around it",
    );
  if (isTooSmall(text, sheet)) {
    const larger = updateCall(eid, { font_size: Math.ceil(smallest / text.scale) });
    add(
      "small",
      `${name} is ${Math.round(size)} px — too small to read on a phone`,
      [[larger], [larger, goToFreePlace(eid)]],
      `it needs ${smallest} px and room for that: say less, or drop something`,
    );
  }
  const lines = textLinesOf(world, eid)?.length ?? 1;
  const box = { w: node.width ?? 0, h: node.height ?? 0 };
  const isTall = box.h * text.scale > h + size * 1.25 + 8 && box.h > lines * node.text!.size * 1.25 + 8;
  if (node.text!.grow === "fixed" && isTall) {
    const hug: Step = ["style_text", { layer_ids: [eid], grow: "auto-height" }];
    // Letters that stood in the middle of the box stay where they are.
    add(
      "tall",
      `${name} sits in a ${Math.round(box.w)}×${Math.round(box.h)} box much taller than its ${lines} line${lines > 1 ? "s" : ""} at ${Math.round(size)} px — spacing measured from the box is wrong`,
      [[hug, goTo(eid, text)], [hug]],
    );
  }
  return findings;
}

/** Its colour follows what is behind it. */
export const hasColorKeys = ({ node }: FlatLayer): boolean =>
  Array.isArray(node.tracks) && node.tracks.includes("color");

/** Texts whose colours change may take turns in one place. */
const meet = (a: FlatLayer, b: FlatLayer): boolean =>
  isSeenTogether(a, b) && !(hasColorKeys(a) && hasColorKeys(b));

const pairsOf = <T>(list: readonly T[]): [T, T][] =>
  list.flatMap((one, at) => list.slice(at + 1).map((other): [T, T] => [one, other]));

function checkOverlap(sheet: Sheet): Finding[] {
  const isOver = ([a, b]: [TextLayer, TextLayer]) => {
    const [one, other] = [inSight(a), inSight(b)];
    return (
      meet(a, b) &&
      Math.min(one.x + one.w, other.x + other.w) - Math.max(one.x, other.x) > 4 &&
      Math.min(one.y + one.h, other.y + other.h) - Math.max(one.y, other.y) >
        Math.max(4, TIGHT * Math.min(a.size, b.size))
    );
  };
  return pairsOf(sheet.texts)
    .filter(isOver)
    .map(([a, b]) => ({
      key: `overlap ${a.eid} ${b.eid}`,
      issue: `${quote(a, 20)} and ${quote(b, 20)} overlap`,
      layer_id: b.eid,
      mends: [moveApart(a, b, sheet), ...makeRoom(b, sheet), ...makeRoom(a, sheet)],
      advice: "let them show at different times",
    }));
}

/** Left edges that were meant to be one. */
function checkLeftEdges({ layers, texts }: Sheet, frame: number): EdgeFinding[] {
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
  return [...akin, ...beside].flatMap(([a, b]) => {
    // Letters of two sizes begin at other places than their boxes: either may stand on one line.
    const [letters, boxes] = [a.x - b.x, a.left - b.left].map((gap) => Math.round(Math.abs(gap)));
    const off = Math.min(letters!, boxes!);
    const isSmall = [a, b].some(({ node }) => node.text && node.text.size <= 32);
    const tolerance = isSmall && !b.node.text ? 24 : 12;
    if (off < 2 || off > tolerance || !meet(a, b) || a.isMoving || b.isMoving) return [];
    const apart = 2 * tolerance * Math.sign(a.left - b.left || 1);
    const finding: Finding = {
      key: `left ${a.eid} ${b.eid}`,
      issue: `"${a.name}" and "${b.name}" almost line up on the left (${off} px off)`,
      layer_id: b.eid,
      mends: [
        ...(b.node.text ? [move(b, a.left - b.left, 0)] : []),
        move(a, b.left - a.left, 0),
        ...(b.node.text ? [move(b, a.x - b.x, 0)] : []),
        move(a, b.x - a.x, 0),
        move(a, apart, 0),
        move(a, -apart, 0),
      ],
      advice: "move it clearly apart",
    };
    const line = { isUpright: true, at: b.x, from: b.y, to: b.y + b.h };
    return [{ finding, ...(!b.node.text && { edge: { layer: b, line } }) }];
  });
}

/** One text that is off is so beside many others: the first pair is told. */
function theFirst(findings: readonly Finding[]): Finding[] {
  const [first] = findings;
  if (!first) return [];
  const mends = findings.slice(0, 3).flatMap((one) => one.mends);
  return [{ ...first, key: "left", count: findings.length, mends }];
}

function checkAlignment(sheet: Sheet): Finding[] {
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
  const [leftmost] = others.toSorted((a, b) => a.x - b.x);
  return [
    {
      key: `centre ${lead.eid}`,
      count: others.length,
      issue: `${quote(lead, 20)} is centred but ${named} ${others.length > 1 ? "are" : "is"} not — mixed alignment reads as floating`,
      layer_id: others[0]!.eid,
      mends: [
        others.flatMap((text) => move(text, width / 2 - text.x - text.w / 2, 0)),
        others.flatMap((text) => move(text, lead.left - text.left, 0)),
        move(lead, leftmost!.left - lead.left, 0),
      ],
      advice: "move everything to one left margin",
    },
  ];
}

const familyOf = ({ node }: FlatLayer): string => node.text!.font.replace(/ \d+$/, "");

/** They go with every palette. */
const NEUTRAL = ["#ffffff", "#000000"];

function checkBrand({ eid, layers, texts, ground }: Sheet, brand: BrandSummary | null): Finding[] {
  const findings: Finding[] = [];
  const families = [...new Set(texts.map(familyOf))];
  const own = brand?.fonts.slice(0, 2).map(({ family }) => family) ?? [];
  const restyle = (isWrong: (text: TextLayer) => boolean, font_family: string): Step[] => [
    ["style_text", { layer_ids: texts.filter(isWrong).map((text) => text.eid), font_family }],
  ];
  if (families.length > 2) {
    const uses = (family: string) => texts.filter((text) => familyOf(text) === family).length;
    const kept = families.toSorted((a, b) => uses(b) - uses(a)).slice(0, 2);
    findings.push({
      key: "typefaces",
      count: families.length,
      issue: `${families.length} typefaces (${families.join(", ")})`,
      mends: kept.map((family) => restyle((text) => !kept.includes(familyOf(text)), family)),
      advice: "one typeface is enough and two are the most",
    });
  }
  if (own.length && families.length && !families.some((family) => own.includes(family)))
    findings.push({
      key: "foreign type",
      issue: `type is ${families.join(", ")} — the project uses ${own.join(", ")}`,
      mends: own.map((family) => restyle(() => true, family)),
      advice: "keep it if another typeface was asked for",
    });
  const palette = brand && brand.colors.length >= 3 ? brand.colors.slice(0, 8).map(({ hex }) => hex) : [];
  const used = [ground, ...layers.map(({ node }) => node.fill), ...texts.map(({ node }) => node.text!.color)];
  const foreign = [...new Set(used)].filter(
    (color): color is string =>
      !!color && ![...palette, ...NEUTRAL].some((hex) => colorDifference(hex, color) <= SAME_COLOR),
  );
  if (palette.length && foreign.length) {
    const near = (color: string) =>
      palette.toSorted((a, b) => colorDifference(a, color) - colorDifference(b, color));
    const recolor = (nth: number): Step[] => [
      [
        "recolor",
        { frame_id: eid, map: Object.fromEntries(foreign.map((color) => [color, near(color)[nth]])) },
      ],
    ];
    findings.push({
      key: "palette",
      count: foreign.length,
      issue: `colours outside the project's palette: ${foreign.join(", ")}`,
      mends: [recolor(0), recolor(1), recolor(2)],
      advice: `the palette: ${palette.join(", ")}`,
    });
  }
  return findings;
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

/** The rules that go by the layers of a frame. */
export async function checkFrameDesign(
  world: EditorWorld,
  frame: TreeOutlineNode,
  sheet: Sheet,
  brand: BrandSummary | null,
  isSeen: EdgeCheck,
): Promise<Finding[]> {
  const { name, eid } = frame;
  const named: Finding[] = DEFAULT_NAME.test(name ?? "")
    ? [
        {
          key: "name",
          issue: `frame has a default name "${name}"`,
          layer_id: eid,
          mends: [[updateCall(eid, { name: nameFor(sheet) })]],
        },
      ]
    : [];
  return [
    ...named,
    ...sheet.texts.flatMap((text) => checkText(world, text, sheet)),
    ...checkOverlap(sheet),
    ...theFirst(await keepSeen(checkLeftEdges(sheet, eid), isSeen)),
    ...checkAlignment(sheet),
    ...checkBrand(sheet, brand),
  ];
}
