import { entityScreenTransform, makePoseChainMapper } from "@engine/canvas/camera";
import {
  type CaretLine,
  caretLineAt,
  charIndexAtX,
  getTextPathMapper,
  layoutText,
  listTextLines,
  xOfCharIndex,
} from "@engine/text";
import { readMatrix, shiftPosition, updateLocalTransform } from "@engine/transforms";
import { type EditorWorld, TextAlign } from "@engine/world/core";
import { applyAffine, invertAffine, isTranslation, type Point, twoDecimals } from "@engine/world/geometry";

/** Takes points of a text's straight lines to device pixels: along its path, and turned in space with it. */
export function textToScreen(world: EditorWorld, text: number): (x: number, y: number) => Point {
  const matrix = entityScreenTransform(world, text);
  const path = getTextPathMapper(world, text);
  const toSeen = makePoseChainMapper(world, text);
  return (x, y) => {
    const local = path ? path.toPath(x, y) : { x, y };
    const point = applyAffine(matrix, local.x, local.y);
    return toSeen?.(point) ?? point;
  };
}

/** Device pixels for one unit of the text. */
export function textScale(world: EditorWorld, text: number): number {
  const { a, b } = entityScreenTransform(world, text);
  return Math.hypot(a, b) || 1;
}

/** The point of a tilted text's flat plane that is seen at a device-pixel point, found by following the tilt back. */
function flatPoint(world: EditorWorld, text: number, seen: Point): Point {
  const toSeen = makePoseChainMapper(world, text);
  if (!toSeen) return seen;
  let flat = seen;
  for (let round = 0; round < 12; round++) {
    const at = toSeen(flat);
    const right = toSeen({ x: flat.x + 1, y: flat.y });
    const below = toSeen({ x: flat.x, y: flat.y + 1 });
    if (!at || !right || !below) return seen;
    const [ax, ay, bx, by] = [right.x - at.x, right.y - at.y, below.x - at.x, below.y - at.y];
    const determinant = ax * by - ay * bx;
    if (Math.abs(determinant) < 1e-9) return seen;
    const [dx, dy] = [seen.x - at.x, seen.y - at.y];
    if (Math.hypot(dx, dy) < 0.05) break;
    flat = {
      x: flat.x + (dx * by - dy * bx) / determinant,
      y: flat.y + (dy * ax - dx * ay) / determinant,
    };
  }
  return flat;
}

/** The position in the text that a device-pixel point is nearest to. */
export function charIndexAtPoint(world: EditorWorld, text: number, x: number, y: number): number {
  const flat = flatPoint(world, text, { x, y });
  const local = applyAffine(invertAffine(entityScreenTransform(world, text)), flat.x, flat.y);
  const path = getTextPathMapper(world, text);
  const point = path ? path.toFlat(local.x, local.y) : local;
  const lines = listTextLines(world, text);
  const line = path ? 0 : lines.findIndex(({ bottom }) => point.y < bottom);
  return charIndexAtX(world, text, lines, line < 0 ? lines.length - 1 : line, point.x);
}

export interface CaretPlace {
  line: CaretLine;
  x: number;
}

export function caretPlace(world: EditorWorld, text: number, position: number): CaretPlace {
  const line = caretLineAt(listTextLines(world, text), position);
  return { line, x: xOfCharIndex(world, text, line, position) };
}

/** Where the first line of a text begins, by its alignment, in the space that the text lies in. */
function startPoint(world: EditorWorld, text: number): Point {
  // Its size may still be that of the words before an undo.
  layoutText(world, text);
  updateLocalTransform(world, text);
  const { Computed, LocalTransform, TextStyle } = world.components;
  const align = TextStyle.textAlign[text];
  const share = align === TextAlign.CENTER ? 0.5 : align === TextAlign.RIGHT ? 1 : 0;
  return applyAffine(readMatrix(LocalTransform, text), share * (Computed.width[text] ?? 0), 0);
}

/** A turned or scaled text does so about its middle, and would wander off while more words move that middle. */
export function keepStartInPlace(world: EditorWorld, text: number, write: () => void): void {
  if (isTranslation(readMatrix(world.components.LocalTransform, text))) {
    write();
    return;
  }
  const before = startPoint(world, text);
  write();
  const after = startPoint(world, text);
  shiftPosition(world, text, {
    x: twoDecimals(before.x - after.x),
    y: twoDecimals(before.y - after.y),
  });
}
