import { isFiniteNumber } from "@contracts/values";
import type { TemplateParams } from "@document/world/templates";
import { clampRound } from "@ground/basics";
import { type BezierEasing, EASE_LINEAR } from "./easing";

/** The settings of one kind among those of a family. */
type Named<Defaults, Kind> = {
  [Name in keyof Defaults & string]: Defaults[Name] extends Kind ? Name : never;
}[keyof Defaults & string];

/** What reads numbers, texts or curves of these names: families have more. */
export interface Numbers<Name extends string> {
  number(key: Name): number;
}
export interface Texts<Name extends string> {
  text(key: Name): string;
}
export interface Easings<Name extends string> {
  easing(key: Name): Readonly<BezierEasing>;
}

/** Reads the settings of a family, each by its name: one that the family doesn't have is an error of the compiler. */
export type ParamReader<Settings> = Numbers<Named<Settings, number>> &
  Texts<Named<Settings, string>> &
  Easings<Named<Settings, Readonly<BezierEasing>>>;

/**
 * Reads stored parameters, which may come from anybody: where one is missing or of another kind, the family's default
 * stands. Most templates lack those in `others`, which tell what counts then.
 */
export function readParams<
  Defaults extends TemplateParams,
  Others extends TemplateParams = Record<never, unknown>,
>(params: TemplateParams, defaults: Defaults, others?: Others): ParamReader<Defaults & Others> {
  const pick = <T>(key: string, is: (value: unknown) => value is T, none: T): T => {
    const value = params[key];
    if (is(value)) return value;
    const standard = defaults[key] ?? others?.[key];
    return is(standard) ? standard : none;
  };
  return {
    number: (key) => pick(key, isFiniteNumber, 0),
    text: (key) => pick(key, (value) => typeof value === "string", ""),
    easing: (key) => pick(key, isBezierEasing, EASE_LINEAR),
  };
}

/** How often a motion repeats within one loop of its template. */
export const cyclesOf = (read: Numbers<"cycles"> | { readonly cycles: number }): number => {
  const cycles = "cycles" in read ? read.cycles : read.number("cycles");
  return cycles > 0 ? cycles : 1;
};

const POINTS = ["sx", "sy", "h1x", "h1y", "h2x", "h2y", "ex", "ey"] as const;

export function isBezierEasing(value: unknown): value is BezierEasing {
  if (typeof value !== "object" || value === null) return false;
  const { spring, ...points } = value as BezierEasing;
  return POINTS.every((point) => isFiniteNumber(points[point])) && (!spring || isFiniteNumber(spring.bounce));
}

export const RATIOS: Readonly<Record<string, number>> = {
  "16:9": 16 / 9,
  "4:3": 4 / 3,
  "1:1": 1,
  "4:5": 4 / 5,
  "3:4": 3 / 4,
  "9:16": 9 / 16,
  "8:5": 8 / 5,
  "3:2": 3 / 2,
};

/** The two sides of a template's own ratio. */
export function customRatioOf({ ratioW, ratioH }: TemplateParams): [width: number, height: number] {
  const side = (value: unknown, fallback: number) =>
    isFiniteNumber(value) ? clampRound(value, 1, 9999) : fallback;
  return [side(ratioW, 4), side(ratioH, 5)];
}

/** Width by height of every card; null where each keeps that of its picture. */
export function getAspectRatioParam(params: TemplateParams): number | null {
  const { ratio } = params;
  if (ratio === "custom") {
    const [width, height] = customRatioOf(params);
    return width / height;
  }
  return typeof ratio === "string" && Object.hasOwn(RATIOS, ratio) ? RATIOS[ratio] : null;
}
