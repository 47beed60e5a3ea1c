import { isFiniteNumber } from "@contracts/values";
import type { TemplateParams } from "@document/world/templates";
import { clampRound } from "@ground/basics";
import type { BezierEasing } from "./easing";

/** How often a motion repeats within one loop of its template. */
export const cyclesOf = ({ cycles }: { cycles: number }): number => (cycles > 0 ? cycles : 1);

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
