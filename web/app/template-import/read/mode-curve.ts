import type { BezierEasing } from "@templates/draw/easing";
import { CURVE_POINTS } from "./families/curve";
import type { V1ImportPlan } from "./record";
import { isNumber, isObject } from "./values";

/** Differences that nobody sees. */
const TOLERANCE = 1e-4;

/** The curve of a mode in the table that comes with the rows, by mode key; null where it has none. */
function curveOfMode(curves: unknown, modeKey: string): BezierEasing | null {
  const curve = isObject(curves) && Object.hasOwn(curves, modeKey) ? curves[modeKey] : null;
  if (!isObject(curve) || !CURVE_POINTS.every((point) => isNumber(curve[point]))) return null;
  return Object.fromEntries(CURVE_POINTS.map((point) => [point, curve[point]])) as unknown as BezierEasing;
}

/**
 * Gives a template without a curve of its own that of its mode, by which it moved. It then has one problem less. A curve
 * that was saved with the template stays.
 */
export function applyBezierOverride(
  plan: V1ImportPlan,
  curves: unknown,
): { plan: V1ImportPlan; overridden: boolean } {
  const { modeKey, template } = plan;
  const warnings = plan.warnings.filter(({ warning }) => warning.kind !== "bezier-from-master");
  const curve = modeKey ? curveOfMode(curves, modeKey) : null;
  const isWithout = warnings.length < plan.warnings.length;
  if (!curve || !isWithout || !("params" in template)) return { plan, overridden: false };
  const current = template.params.bezier as BezierEasing;
  const overridden = CURVE_POINTS.some((point) => !(Math.abs(current[point] - curve[point]) <= TOLERANCE));
  const params = overridden ? { ...template.params, bezier: curve } : template.params;
  return { plan: { ...plan, warnings, template: { ...template, params } }, overridden };
}
