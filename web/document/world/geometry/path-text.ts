/*
 * Reads SVG path text command by command and reports it to a sink as absolute moves, lines, curves
 * and closings. Relative values, mirrored control points, repeated commands and arcs are resolved
 * on the way, using the current point, the subpath's start and the last control point. A command
 * is reported only once all its values are read, so after a fault the sink holds the commands
 * before it.
 */
import { arcToCubicSegments } from "./arc";

/** How many values each command letter of SVG path data takes. */
export const PATH_COMMAND_PARAMETERS: Record<string, number> = {
  m: 2,
  l: 2,
  h: 1,
  v: 1,
  c: 6,
  s: 4,
  q: 4,
  t: 2,
  a: 7,
  z: 0,
};

/** What a walk through path data reports, in absolute coordinates and without shorthands. */
export interface PathSink {
  move(x: number, y: number): void;
  line(x: number, y: number): void;
  quadratic(x1: number, y1: number, x: number, y: number): void;
  cubic(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void;
  close(): void;
}

/**
 * Sticky patterns match only at lastIndex, which take sets to the reading position; without the
 * flag they would skip ahead over faulty text.
 */
const SEPARATORS = /[\s,]*/y;
/**
 * A sign or a second point begins a new number, so "10-5" reads as 10 and -5, and ".5.5" as two
 * halves.
 */
const NUMBER = /[+-]?(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?/y;
/**
 * Takes a single digit, because arc flags may stand without separators: "01" is two flags, not the
 * number 1.
 */
const FLAG = /[01]/y;

/** Walks SVG path data up to its end or its first fault, which is returned as a sentence. */
export function readPathText(text: string, sink: PathSink): string | null {
  let index = 0;
  const take = (pattern: RegExp): string | null => {
    pattern.lastIndex = index;
    const found = pattern.exec(text)?.[0] ?? null;
    if (found) index += found.length;
    return found;
  };

  let x = 0;
  let y = 0;
  let startX = 0;
  let startY = 0;
  let controlX = 0;
  let controlY = 0;
  let open = false;
  let previous = "";
  let command = "";

  for (;;) {
    take(SEPARATORS);
    if (index >= text.length) return null;
    const character = text[index];
    if (Object.hasOwn(PATH_COMMAND_PARAMETERS, character.toLowerCase())) {
      command = character;
      // Without a new letter the last command is repeated with further values. After a closing
      // this is a fault, since z takes none and would repeat without moving on.
      index++;
    } else if (!command || command === "z" || command === "Z") {
      return `Expected a command at ${index}, found "${character}"`;
    }

    const kind = command.toLowerCase();
    const count = PATH_COMMAND_PARAMETERS[kind];
    const values: number[] = [];
    while (values.length < count) {
      take(SEPARATORS);
      const value = take(kind === "a" && (values.length === 3 || values.length === 4) ? FLAG : NUMBER);
      if (value === null) return `Expected ${count} parameters for "${command}" at ${index}`;
      values.push(Number(value));
    }
    // A lower-case letter means relative values. They alternate between x and y, except that v has
    // a lone y, and an arc's radii, angle and flags must not be moved.
    if (command === kind) {
      if (kind === "v") values[0] += y;
      else if (kind === "a") {
        values[5] += x;
        values[6] += y;
      } else for (let i = 0; i < count; i++) values[i] += i % 2 ? y : x;
    }

    if (kind === "z") {
      if (open) sink.close();
      open = false;
      x = startX;
      y = startY;
    } else {
      // Drawing after a closing, or before a first move, begins a subpath at the current point,
      // which after z is the start of the closed one.
      if (kind !== "m" && !open) {
        sink.move(x, y);
        open = true;
      }
      const endX = kind === "v" ? x : values[kind === "h" ? 0 : count - 2];
      const endY = kind === "h" ? y : values[count - 1];
      switch (kind) {
        case "m":
          sink.move(endX, endY);
          open = true;
          startX = endX;
          startY = endY;
          // Further pairs after a move are lines, relative or absolute like the move itself.
          command = command === "m" ? "l" : "L";
          break;
        case "l":
        case "h":
        case "v":
          sink.line(endX, endY);
          break;
        case "c":
          sink.cubic(values[0], values[1], values[2], values[3], endX, endY);
          controlX = values[2];
          controlY = values[3];
          break;
        case "s": {
          // Cubics and quadratics share the stored control point, so the previous command decides
          // whether it may be mirrored. Otherwise the current point takes its place.
          const reflects = previous === "c" || previous === "s";
          const firstX = reflects ? 2 * x - controlX : x;
          const firstY = reflects ? 2 * y - controlY : y;
          sink.cubic(firstX, firstY, values[0], values[1], endX, endY);
          controlX = values[0];
          controlY = values[1];
          break;
        }
        case "q":
          controlX = values[0];
          controlY = values[1];
          sink.quadratic(controlX, controlY, endX, endY);
          break;
        case "t": {
          const reflects = previous === "q" || previous === "t";
          controlX = reflects ? 2 * x - controlX : x;
          controlY = reflects ? 2 * y - controlY : y;
          sink.quadratic(controlX, controlY, endX, endY);
          break;
        }
        case "a":
          for (const piece of arcToCubicSegments(
            x,
            y,
            values[0],
            values[1],
            values[2],
            values[3] === 1,
            values[4] === 1,
            endX,
            endY,
          )) {
            if (piece.k === "C") sink.cubic(piece.x1, piece.y1, piece.x2, piece.y2, piece.x, piece.y);
            else sink.line(piece.x, piece.y);
          }
          break;
      }
      // Set only now, because mirroring and arcs above still need the old point.
      x = endX;
      y = endY;
    }
    previous = kind;
  }
}
