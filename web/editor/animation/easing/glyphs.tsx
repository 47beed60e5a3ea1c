/*
 * Draws curves and springs as small line icons in a box of 24 by 16, taking the colour of the text
 * around them.
 */
import type { SpringShape } from "@document/keyframes";
import { createSpringEasing } from "@document/world/animation";
import type { CurveHandles } from "./easing-text";

/** Small drawings of easings, for lists. */
const Glyph = (props: { path: string }) => (
  <svg
    viewBox="0 0 24 16"
    aria-hidden="true"
    fill="none"
    stroke="currentColor"
    stroke-linecap="round"
    stroke-linejoin="round"
    class="h-4 w-6 shrink-0"
  >
    <path d={props.path} />
  </svg>
);

export function BezierGlyph(props: { handles: CurveHandles }) {
  // Maps 0..1 to 2..22 across and to 13.5..2.5 upwards, so (0.5, 1) lands at 12 and 2.5.
  const handle = (x: number, y: number) => `${2 + 20 * x} ${13.5 - 11 * y}`;
  const path = () => {
    const { h1x, h1y, h2x, h2y } = props.handles;
    return `M2 13.5C${handle(h1x, h1y)} ${handle(h2x, h2y)} 22 2.5`;
  };
  return <Glyph path={path()} />;
}

export function SpringGlyph(props: { spring: SpringShape }) {
  const path = () => {
    const { ease } = createSpringEasing(props.spring);
    // Takes 21 samples one unit apart, from x = 2 to x = 22. The scale of 10 leaves headroom for
    // overshoot: a value of 1 lies at 3.5, and 1.2 at 1.5, still inside the box.
    const points = Array.from(
      { length: 21 },
      (_, at) => `${2 + at} ${(13.5 - 10 * ease(at / 20)).toFixed(2)}`,
    );
    return `M${points.join("L")}`;
  };
  return <Glyph path={path()} />;
}
