import type { JSX } from "solid-js";
import type { CropLayout } from "./layout";

/** Where a picture's element stands in the view, mirrored and turned. */

export interface TurnedPicture {
  /** The picture's own size, before it is turned. */
  natural: { w: number; h: number };
  /** Quarter turns clockwise, from 0 to 3. */
  turns: number;
  flipH?: boolean;
  flipV?: boolean;
}

/** Puts a box of the picture's own size where the crop has the picture. */
export function placedStyle(
  { picture, scale, iw, ih }: CropLayout,
  { natural: { w, h }, turns, flipH, flipV }: TurnedPicture,
): JSX.CSSProperties {
  const mirror = [
    flipH && `translate(${iw}px, 0) scale(-1, 1)`,
    flipV && `translate(0, ${ih}px) scale(1, -1)`,
  ];
  const turn = [
    "",
    `translate(${h}px, 0) rotate(90deg)`,
    `translate(${w}px, ${h}px) rotate(180deg)`,
    `translate(0, ${w}px) rotate(270deg)`,
  ][turns];
  const steps = [`translate(${picture.x}px, ${picture.y}px) scale(${scale})`, ...mirror, turn];
  return {
    position: "absolute",
    top: 0,
    left: 0,
    width: `${w}px`,
    height: `${h}px`,
    "max-width": "none",
    "transform-origin": "0 0",
    transform: steps.filter(Boolean).join(" "),
    "will-change": "transform",
    "pointer-events": "none",
  };
}

/** Fills a view of some width with the whole picture. */
export function coveringStyle(
  width: number,
  { iw, ih }: CropLayout,
  { turns, flipH, flipV }: TurnedPicture,
): JSX.CSSProperties {
  const sides = [width, (width * ih) / iw];
  const [w, h] = turns % 2 ? sides.toReversed() : sides;
  return {
    position: "absolute",
    left: "50%",
    top: "50%",
    width: `${w}px`,
    height: `${h}px`,
    "max-width": "none",
    "object-fit": "cover",
    transform: `translate(-50%, -50%) scale(${flipH ? -1 : 1}, ${flipV ? -1 : 1}) rotate(${turns * 90}deg)`,
  };
}
