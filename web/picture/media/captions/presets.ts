import { type CaptionLimit, splitWordsInHalf } from "@document/clips";
import type { TranscriptWord } from "@document/sources";
import { BlendMode, CaptionType, FontStyle, TextAlign, TextBaseline, TextCase } from "@document/world/core";
import { joinWords } from "@ground/basics";
import type { CaptionBox } from "./box";

/** What a caption shows at a moment, and the part of it that stands out. */
export interface CaptionMoment {
  text: string;
  accent?: { start: number; end: number };
}

/** How a caption is set and comes in. One more is one more entry of `CAPTION_PRESETS`. */
export interface CaptionPreset {
  type: CaptionType;
  label: string;
  /** The colours that a person may choose, each with what it is until then. */
  colors: readonly { label: string; color: number }[];
  /** How much is shown at a time. */
  limit: CaptionLimit;
  box: CaptionBox;
  text: {
    fontFamily: string;
    fontWeight: string;
    fontSize: number;
    leading: number;
    fontStyle?: FontStyle;
    textAlign?: TextAlign;
    textBaseline?: TextBaseline;
    textCase?: TextCase;
  };
  blendMode?: BlendMode;
  shadow?: { blur: number; offset: { x: number; y: number } };
  /** How the accent differs from the rest; its colours are those above, one after the other. */
  accent?: { fontWeight?: string; scale?: number };
  show(words: readonly TranscriptWord[], seconds: number): CaptionMoment;
}

const showAll = (words: readonly TranscriptWord[]): CaptionMoment => ({ text: joinWords(words) });

const showSpoken = (words: readonly TranscriptWord[], seconds: number): CaptionMoment => ({
  text: joinWords(words.filter(({ start }) => start <= seconds)),
});

const accentWord = (words: readonly TranscriptWord[], seconds: number): CaptionMoment => {
  const at = words.findIndex(({ start, end }) => start <= seconds && seconds <= end);
  const text = joinWords(words);
  if (at < 0 || words.length < 2) return { text };
  return {
    text,
    accent: { start: joinWords(words.slice(0, at)).length, end: joinWords(words.slice(0, at + 1)).length },
  };
};

/** Two lines, of which the spoken one stands out. */
const accentLine = (words: readonly TranscriptWord[], seconds: number): CaptionMoment => {
  const [first, second] = splitWordsInHalf(words);
  const above = joinWords(first);
  if (!second.length) return { text: above, accent: { start: 0, end: above.length } };
  const text = `${above}\n${joinWords(second)}`;
  const isBelow = seconds >= second[0].start;
  return {
    text,
    accent: isBelow ? { start: above.length + 1, end: text.length } : { start: 0, end: above.length },
  };
};

const MIDDLE = { width: 1000, height: 160, align: TextBaseline.MIDDLE };

/** In the order in which lists show them. */
export const CAPTION_PRESETS: readonly CaptionPreset[] = [
  {
    type: CaptionType.CLASSIC,
    label: "Classic",
    colors: [],
    limit: { duration: 0.2 },
    box: MIDDLE,
    text: {
      fontFamily: "Urbanist",
      fontWeight: "600",
      fontSize: 62,
      leading: 1,
      textCase: TextCase.LOWER,
    },
    shadow: { blur: 33, offset: { x: 0, y: 5 } },
    show: showAll,
  },
  {
    type: CaptionType.CASCADE,
    label: "Cascade",
    colors: [],
    limit: { length: 50 },
    box: { width: 880, height: 180, align: TextBaseline.BOTTOM, x: 100 },
    text: {
      fontFamily: "Inter",
      fontWeight: "300",
      fontSize: 50,
      leading: 1.2,
      textAlign: TextAlign.LEFT,
      textBaseline: TextBaseline.TOP,
    },
    show: showSpoken,
  },
  {
    type: CaptionType.SPOTLIGHT,
    label: "Spotlight",
    colors: [{ label: "Highlight", color: 0x24d5ff }],
    limit: { length: 10 },
    box: MIDDLE,
    text: {
      fontFamily: "The Bold Font",
      fontWeight: "500",
      fontSize: 70,
      leading: 1,
      fontStyle: FontStyle.ITALIC,
    },
    accent: {},
    show: accentWord,
  },
  {
    type: CaptionType.WHISPER,
    label: "Whisper",
    colors: [],
    limit: { duration: 2 },
    box: { width: 900, height: 160, align: TextBaseline.BOTTOM },
    text: { fontFamily: "Montserrat", fontWeight: "400", fontSize: 40, leading: 1.4 },
    show: showAll,
  },
  {
    type: CaptionType.PAPER,
    label: "Paper",
    colors: [],
    limit: { length: 18 },
    box: MIDDLE,
    text: { fontFamily: "Montserrat", fontWeight: "300", fontSize: 50, leading: 0.9 },
    accent: { fontWeight: "500" },
    show: accentLine,
  },
  {
    type: CaptionType.GUINEA,
    label: "Guinea",
    colors: [
      { label: "Color 1", color: 0xf55353 },
      { label: "Color 2", color: 0xfeb139 },
      { label: "Color 3", color: 0xf6f54d },
    ],
    limit: { length: 18 },
    box: MIDDLE,
    text: {
      fontFamily: "The Bold Font",
      fontWeight: "500",
      fontSize: 62,
      leading: 1,
      textCase: TextCase.UPPER,
    },
    accent: { scale: 1.1 },
    show: accentLine,
  },
  {
    type: CaptionType.STARK,
    label: "Stark",
    colors: [],
    limit: { duration: 0.2 },
    box: MIDDLE,
    text: {
      fontFamily: "Figtree",
      fontWeight: "800",
      fontSize: 70,
      leading: 1,
      textCase: TextCase.UPPER,
    },
    blendMode: BlendMode.DIFFERENCE,
    show: showAll,
  },
];

export const captionPresetOf = (type: CaptionType | undefined): CaptionPreset =>
  CAPTION_PRESETS.find((preset) => preset.type === type) ?? CAPTION_PRESETS[0];

/** The colour of a slot: the chosen one, else that of the preset. */
export const captionColor = (
  preset: CaptionPreset,
  chosen: readonly (number | null | undefined)[] | undefined,
  slot: number,
): number => chosen?.[slot] ?? preset.colors[slot].color;

/** The colour of what stands out; each accent in turn has the next one, wherever playing began. */
export function accentColor(
  preset: CaptionPreset,
  chosen: readonly (number | null | undefined)[] | undefined,
  group: number,
  accent: { start: number },
): number | undefined {
  const turn = 2 * group + (accent.start > 0 ? 1 : 0);
  return preset.colors.length ? captionColor(preset, chosen, turn % preset.colors.length) : undefined;
}
