import { entityScreenTransform, makePoseChainMapper } from "@document/camera";
import type { EditorWorld } from "@document/world/core";
import { applyAffine, invertAffine, type Point } from "@document/world/geometry";
import {
  type CaretLine,
  caretLineAt,
  charIndexAtX,
  getTextPathMapper,
  listTextLines,
  xOfCharIndex,
} from "@picture/text";
import { type ActiveTextEdit, selectionOf } from "./state";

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

/** Whether a caret that goes to a position of a line has to be kept from the beginning of the next one. */
export const staysOnLine = (lines: readonly CaretLine[], line: number, position: number): boolean =>
  position === lines[line + 1]?.start && !lines[line].hardBreak;

/** Where the caret goes after a press at a device-pixel point. */
export function caretAtPoint(
  world: EditorWorld,
  text: number,
  x: number,
  y: number,
): { position: number; endsLine: boolean } {
  const flat = flatPoint(world, text, { x, y });
  const local = applyAffine(invertAffine(entityScreenTransform(world, text)), flat.x, flat.y);
  const path = getTextPathMapper(world, text);
  const point = path ? path.toFlat(local.x, local.y) : local;
  const lines = listTextLines(world, text);
  const found = path ? 0 : lines.findIndex(({ bottom }) => point.y < bottom);
  const line = found < 0 ? lines.length - 1 : found;
  const position = charIndexAtX(world, text, lines, line, point.x);
  return { position, endsLine: staysOnLine(lines, line, position) };
}

/** The position in the text that a device-pixel point is nearest to. */
export const charIndexAtPoint = (world: EditorWorld, text: number, x: number, y: number): number =>
  caretAtPoint(world, text, x, y).position;

export interface CaretPlace {
  line: CaretLine;
  x: number;
}

/** Where the caret of an edit stands. */
export function caretPlace({ world, eid, ta, endsLineAt }: ActiveTextEdit): CaretPlace {
  const { focus } = selectionOf(ta);
  const lines = listTextLines(world, eid);
  const next = caretLineAt(lines, focus);
  const line = endsLineAt === focus && next.start === focus ? (lines[next.index - 1] ?? next) : next;
  return { line, x: xOfCharIndex(world, eid, line, focus) };
}
