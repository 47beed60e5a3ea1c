import {
  EffectType,
  FontStyle,
  GeometryKind,
  PaintKind,
  TextAlign,
  TextAnimatorBasis,
  TextMotion,
} from "@document/world/core";
import { createRecords, type FrameDocument } from "../presentation/ready-frame";
import { TYPE_REEL_CATALOGUE } from "./catalogue";
import places from "./places.json";
import type { Recipe } from "./recipes";

/** Makes the layers of a reel from what its author decides. Colours are numbers, times frames at 30 a second. */

const FRAME_RATE = 30;

export interface Type {
  fontFamily?: string;
  fontWeight?: string;
  fontSize?: number;
  /** Of the font size. */
  leading?: number;
  letterSpacing?: number;
  textAlign?: TextAlign;
  textCase?: number;
  /** 1: the box ends with the ink of the letters. */
  verticalTrim?: number;
}

const PLAIN: Type & Record<string, unknown> = {
  ...{ fontStyle: FontStyle.NORMAL, textAlign: TextAlign.CENTER, textBaseline: 0, textCase: 0 },
  ...{ leading: 0.9, lineHeightUnit: 1, letterSpacing: 0, letterSpacingUnit: 1, verticalTrim: 1 },
  ...{ textDecoration: 0, textPosition: 0, paragraphSpacing: 0, paragraphIndent: 0 },
  ...{ listStyle: 0, listLevel: 1, listSpacing: 0, hangingList: 0 },
};

type Key = readonly [frame: number, value: number, easing?: string];

/** Where the ink of a text begins; in the middle; how far it ends before the far edge; or where its first line stands. */
export type Place = number | "middle" | { end: number } | { baseline: number };
export const MIDDLE = ["middle", "middle"] as const;
export const end = (distance: number) => ({ end: distance });
export const baseline = (y: number) => ({ baseline: y });

export interface TextSketch extends Type {
  chars: string;
  /** `scripts/reel-places.mjs` measures where that puts its corner. Run it when you change a reel. */
  at: readonly [x: Place, y: Place];
  /** The width that it wraps in. Without one its box fits the text. */
  box?: number;
  /** Its colour, where that isn't the card's. */
  ink?: number;
  /** Colours that it changes to from frame to frame. */
  inks?: readonly Key[];
  /** Frames after its card's start, and how long it stays; else as long as its card. */
  from?: number;
  length?: number;
  moves?: readonly Recipe[];
  /** Other words that it shows from a frame on. */
  words?: readonly (readonly [frame: number, chars: string])[];
  /** Where it goes, counted from its place. */
  goes?: { x?: readonly Key[]; y?: readonly Key[] };
  /** Degrees. */
  turn?: number;
  /** Draws it again and again. */
  repeat?: Record<string, number | string>;
}

export interface Card {
  length: number;
  ground: number;
  ink: number;
  texts: readonly TextSketch[];
  /** What its background is called, between its number and "background". */
  title: string;
}

export const card = (length: number, ground: number, ink: number, ...texts: TextSketch[]): Card => ({
  ...{ length, ground, ink, texts },
  title: "card",
});

export interface ReelSketch {
  /** What all of its texts have in common. */
  type: Type;
  /** One after another, each over the whole frame. */
  cards?: readonly Card[];
  /** Texts that stay while the cards change. */
  texts?: readonly TextSketch[];
  /** The colour behind everything; else the first card's. */
  ground?: number;
  /** Colours that it changes to. */
  grounds?: readonly Key[];
  /** More of what the frame itself has. */
  frame?: Record<string, unknown>;
}

/** The lines, words or letters that a recipe moves one after another. */
function countUnits(chars: string, by: TextAnimatorBasis): number {
  if (by === TextAnimatorBasis.LAYER) return 1;
  if (by === TextAnimatorBasis.LINE) return chars.split("\n").length;
  if (by === TextAnimatorBasis.WORD) return chars.split(/\s+/).length;
  return chars.replace(/\s/g, "").length;
}

/** What the editor's own upkeep of delays and keyframes leaves as it is. */
function timingOf({ motion, by = TextAnimatorBasis.LAYER, delay = 0, unit, span }: Recipe, chars: string) {
  const units = countUnits(chars, by);
  if (motion === TextMotion.REVEAL)
    return { span: span!, unit: unit ?? 1, delay: span! / (units * FRAME_RATE) };
  const own = unit ?? span!;
  return { span: span ?? own + Math.round(delay * FRAME_RATE) * (units - 1), unit: own, delay };
}

export function reel(id: string, sketch: ReelSketch): FrameDocument {
  const { name, width, height, frames } = TYPE_REEL_CATALOGUE.find((entry) => entry.id === id)!;
  const { type, cards = [], texts = [], ground = cards[0]?.ground ?? 0, grounds, frame } = sketch;
  const { records, add } = createRecords();
  const addTrack = (owner: number, property: string, keys: readonly Key[], more?: (at: number) => object) => {
    const track = add(owner, { KeyframeTrack: { property } });
    for (const [at, [time, value, easing = ""]] of keys.entries())
      add(track, { Keyframe: { time, value, easing }, ...more?.(at) });
  };
  const addFill = (owner: number, color: number, colors?: readonly Key[]) => {
    const fill = add(owner, { Paint: PaintKind.SOLID, Color: color });
    if (colors) addTrack(fill, "color", colors);
  };

  const addMove = (layer: number, recipe: Recipe, chars: string, length: number) => {
    const { name: label, isExit, motion, channels, style = 0, easing = "" } = recipe;
    const { by = TextAnimatorBasis.LAYER, order = 0, overlap = 0, origin, from = 0, past = 0 } = recipe;
    const { span, unit, delay } = timingOf(recipe, chars);
    const settings = { motion, basis: by, order, overlap, amount: 0, style, delay, unit, linked: 0 };
    const TextAnimator = {
      ...settings,
      ...(origin !== undefined && { origin }),
      ...(channels && { channels }),
    };
    const animator = add(layer, { Name: label, TextAnimator });
    const start = isExit ? length + past - span : from;
    const times = [start, start + span];
    const keys = times.map((time, at): Key => [time, isExit ? 1 - at : at, at ? "" : easing]);
    addTrack(
      animator,
      "textAnimator.progress",
      keys,
      isExit ? (at) => ({ EndAnchor: length - times[at] }) : undefined,
    );
  };

  const corners = (places as unknown as Record<string, [number, number][]>)[id] ?? [];
  let layers = 0;
  let textCount = 0;
  const addText = (text: TextSketch, start: number, cardLength: number, cardInk: number) => {
    const { from = 0, ...rest } = text;
    const { chars, at, box, ink = cardInk, inks, length = cardLength - from, ...others } = rest;
    const { moves = [], words, goes, turn, repeat, ...style } = others;
    const isOnLine = typeof at[1] === "object" && "baseline" in at[1];
    // Other words stand on the same line: their box doesn't begin with the ink of the letters.
    const TextStyle = { ...PLAIN, ...(isOnLine && { verticalTrim: 0 }), ...type, ...style };
    const lines = chars.split("\n").length;
    const [x, y] = corners[textCount++] ?? [0, 0];
    const layer = add(1, {
      Geometry: GeometryKind.TEXT,
      Name: chars.split("\n")[0],
      ItemIndex: layers++,
      Expanded: {},
      Position: { x, y },
      ...(turn && { Rotation: turn }),
      ...(box && {
        Size: { width: box, height: Math.round(TextStyle.fontSize! * TextStyle.leading! * lines) },
        AutoHeight: true,
      }),
      Delay: start + from,
      Trim: { start: 0, end: length },
      Chars: chars,
      TextStyle,
    });
    addFill(layer, ink, inks);
    if (repeat) {
      add(layer, {
        Effect: { type: EffectType.SHADER, value: 0 },
        Shader: { code: "paper:repeat", uniforms: repeat },
        ItemIndex: 0,
      });
    }
    for (const [axis, origin] of [["x", x] as const, ["y", y] as const]) {
      const keys = goes?.[axis]?.map(([time, by, easing]): Key => [time, origin + by, easing]);
      if (keys) addTrack(layer, `position.${axis}`, keys);
    }
    if (words) {
      const keys = words.map(([time]): Key => [time, 0]);
      addTrack(layer, "chars", keys, (key) => ({ Chars: words[key][1] }));
    }
    for (const move of moves) addMove(layer, move, chars, length);
  };

  add(null, {
    ...{ Geometry: GeometryKind.RECT, Scene: {}, ClipsContent: true, Playback: { loop: 1 } },
    Name: `${name} · ${width > height ? "4:3" : "3:4"}`,
    Position: { x: 0, y: 0 },
    Size: { width, height },
    Trim: { start: 0, end: frames },
    ...frame,
  });
  addFill(1, ground, grounds);
  let start = 0;
  for (const [at, { length, ground: color, ink, texts: own, title }] of cards.entries()) {
    const background = add(1, {
      Geometry: GeometryKind.RECT,
      Name: [at + 1, title, "background"].filter(Boolean).join(" · "),
      ItemIndex: layers++,
      Position: { x: 0, y: 0 },
      Size: { width, height },
      Delay: start,
      Trim: { start: 0, end: length },
    });
    addFill(background, color);
    for (const text of own) addText(text, start, length, ink);
    start += length;
  }
  for (const text of texts) addText(text, 0, frames, cards[0]?.ink ?? 0);
  return { root: 1, width, height, records };
}
