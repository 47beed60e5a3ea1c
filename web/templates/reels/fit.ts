import { clamp } from "@engine/basics";
import { onTextEdited } from "@engine/canvas/tools/text";
import { layoutText, textLinesOf } from "@engine/text";
import {
  ConstraintMode,
  type EditorWorld,
  hasComponent,
  parentOf,
  setComponent,
  TextAlign,
} from "@engine/world/core";
import { movesAlong, type Span, seenBox } from "./pin";
import { isTypeReel } from "./resize";

/** What is left free at the sides of a frame, at least and at most, as shares of it. */
const [LEAST_MARGIN, MARGIN] = [0.03, 0.05];

/** How wide a text may get that keeps its left side, its middle or its right side. */
function roomFor({ from, to }: Span, hold: number, width: number): number {
  if (hold === 0.5) return Math.min(from + to, 2 * width - from - to) - 2 * LEAST_MARGIN * width;
  const beside = hold === 0 ? from : width - to;
  return width - beside - clamp(beside, LEAST_MARGIN * width, MARGIN * width);
}

const lengthOf = ({ from, to }: Span) => to - from;

/** Of the type's size, as most capitals have it. */
const CAPITALS = 0.7;

/** Where a text is held from the top of its first capitals, at 0, to the line that its last words stand on, at 1. */
function heldAt(world: EditorWorld, text: number, hold: number): number {
  const { Position, TextStyle } = world.components;
  layoutText(world, text);
  const lines = (textLinesOf(world, text) ?? []).filter(({ length }) => length > 0);
  const standing = lines.map((words) =>
    Math.max(...words.map(({ y, metrics }) => y - metrics.alphabeticBaseline)),
  );
  const top = (standing[0] ?? 0) - CAPITALS * TextStyle.fontSize[text];
  return Position.y[text] + top + hold * ((standing.at(-1) ?? 0) - top);
}

/**
 * Type reels are set for a few short words. Longer ones take smaller type instead of running out of the frame, and
 * shorter ones get their size back.
 */
export function fitReelText(world: EditorWorld, text: number): void {
  const { Computed, Constraint, Position, TextStyle, TypeReel } = world.components;
  const frame = parentOf(world, text);
  const box = frame !== null && isTypeReel(world, frame) ? seenBox(world, text) : null;
  if (frame === null || !box) return;
  const [width, height] = [Computed.width[frame], Computed.height[frame]];
  const { CENTER, RIGHT } = TextAlign;
  const { MIN, MAX } = ConstraintMode;
  const [align, pin] = [TextStyle.textAlign[text], Constraint.vertical[text]];
  const across = align === CENTER ? 0.5 : align === RIGHT ? 1 : 0;
  const isAtRest = (axis: "x" | "y") => !movesAlong(world, text, axis);

  const scaleBefore = hasComponent(world, text, TypeReel) ? TypeReel.scale[text] : 1;
  const fits = [
    isAtRest("x") ? roomFor(box.x, across, width) / lengthOf(box.x) : 1,
    isAtRest("y") ? ((1 - 2 * LEAST_MARGIN) * height) / lengthOf(box.y) : 1,
  ];
  const scale = Math.min(1, scaleBefore * Math.min(...fits));
  const down = pin === MIN ? 0 : pin === MAX ? 1 : 0.5;
  const before = heldAt(world, text, down);
  if (scale > 0 && Math.abs(scale - scaleBefore) > 0.01) {
    setComponent(world, text, TextStyle, { fontSize: (TextStyle.fontSize[text] * scale) / scaleBefore });
    setComponent(world, text, TypeReel, { scale });
  }
  const bottom = seenBox(world, text)?.y.to ?? 0;
  // Across it keeps its place by itself.
  const shift = before - heldAt(world, text, down);
  // More lines than before reach over the lower edge.
  const over = bottom + shift > height ? bottom + shift - (1 - LEAST_MARGIN) * height : 0;
  if (isAtRest("y") && shift !== over)
    setComponent(world, text, Position, { y: Position.y[text] + shift - over });
}

onTextEdited(fitReelText);
