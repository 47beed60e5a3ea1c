/*
 * Completes the easing curve of a row: usable numbers come from the row, the others from the
 * family's standard curve. Warnings tell which handles were defaulted, or that the whole curve
 * was.
 */
import { type BezierEasing, EASE_LINEAR } from "@templates/draw/easing";
import type { ImportWarning } from "../record";
import { asJson, isNumber, isObject } from "../values";

export type CurvePoint = Exclude<keyof BezierEasing, "spring">;
export const CURVE_POINTS = Object.keys(EASE_LINEAR) as CurvePoint[];

export interface CurveRules {
  /** Takes the place of what is missing. */
  standard: Readonly<BezierEasing>;
  /** What people know it by. */
  name: string;
  /** Without a curve of its own a template moved by that of its mode. */
  isInherited: boolean;
}

export function convertFamilyEase(
  bezier: unknown,
  warnings: ImportWarning[],
  { standard, name, isInherited }: CurveRules,
): BezierEasing {
  // A copy, because the loop below writes into it and the standard must stay as it is.
  const curve = { ...standard };
  if (!isObject(bezier)) {
    // Where curves were inherited, even an absent one is worth a warning; elsewhere only a value
    // of the wrong kind is.
    if (isInherited) {
      const found = bezier === undefined ? "absent" : asJson(bezier);
      warnings.push({
        kind: "bezier-from-master",
        detail:
          `the row carries no bezier (${found}); v1 would inherit one from the admin master for this mode ` +
          `key, which the import does not read — using ${name}`,
      });
    } else if (bezier !== undefined) {
      warnings.push({ kind: "bad-value", key: "bezier", detail: `not an object; using ${name}` });
    }
    return curve;
  }
  // Only the handles, whose names begin with h, are reported, together in one warning: {} names
  // h1x, h1y, h2x and h2y. A missing sx, sy, ex or ey takes the standard's value silently.
  const missing: string[] = [];
  for (const point of CURVE_POINTS) {
    const value = bezier[point];
    if (isNumber(value)) curve[point] = value;
    else if (point.startsWith("h")) missing.push(point);
  }
  if (missing.length) {
    const detail = `handle(s) ${missing.join(", ")} missing or not numeric; defaulted`;
    warnings.push({ kind: "bad-value", key: "bezier", detail });
  }
  return curve;
}
