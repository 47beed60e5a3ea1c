/*
 * Decodes the shapes that the design tool keeps as bytes into path texts. Nodes name their blobs
 * by index, and a blob that isn't there gives no path. Filled shapes and letters share one reader
 * of drawing commands, which throws on damaged bytes. Networks of points and lines have a layout
 * of their own, and their reader answers with an empty list instead.
 */
import type { DesignPath } from "./nodes";
import { round } from "./numbers";
import type { RawNode } from "./raw";

export type Blobs = readonly Uint8Array[];

/** How many numbers follow each command, and its letter in a path text. */
const COMMANDS = [
  ["Z", 0],
  ["M", 2],
  ["L", 2],
  ["Q", 4],
  ["C", 6],
] as const;

interface Placing {
  x: number;
  y: number;
  scaleX: number;
  scaleY: number;
}
const AS_IS: Placing = { x: 0, y: 0, scaleX: 1, scaleY: 1 };

/** A path in the design tool's bytes as a path text. */
function readPathData(bytes: Uint8Array | undefined, { x, y, scaleX, scaleY }: Placing = AS_IS): string {
  // Each command is one byte, followed by its little-endian 32-bit floats: byte 1 and then 10 and
  // 20 become "M10 20". The view must start at byteOffset, because a blob may be a slice of a
  // larger buffer.
  if (!bytes) return "";
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const parts: string[] = [];
  for (let at = 0; at < bytes.length; ) {
    const [letter, count] = COMMANDS[view.getUint8(at++)] ?? [];
    // Checked before the floats are read, so a cut-off command ends in this error and not in a
    // RangeError of the view.
    if (letter === undefined || at + 4 * count > bytes.length) throw new Error("A path can't be read");
    const numbers: number[] = [];
    for (let i = 0; i < count; i += 2) {
      numbers.push(
        x + scaleX * view.getFloat32(at + 4 * i, true),
        y + scaleY * view.getFloat32(at + 4 * i + 4, true),
      );
    }
    if (!numbers.every(Number.isFinite)) throw new Error("A path can't be read");
    at += 4 * count;
    parts.push(letter + numbers.map((value) => round(value, 3)).join(" "));
  }
  return parts.join("");
}

type Geometry = RawNode["fillGeometry"];
export const readGeometry = (geometry: Geometry, blobs: Blobs): DesignPath[] =>
  (geometry ?? []).flatMap(({ windingRule, commandsBlob }) => {
    const d = readPathData(blobs[commandsBlob]);
    return d ? [{ d, rule: windingRule === "ODD" ? "evenodd" : "nonzero" }] : [];
  });

/** The letters of a text as one path, for when its font is missing here. */
export function readGlyphs({ derivedTextData }: RawNode, blobs: Blobs): DesignPath[] {
  // The negative scale turns letters the right way up: at size 10 and position 100, 50, the point
  // 0.5, 0.7 lands on 105, 43.
  const letters = (derivedTextData?.glyphs ?? []).map(({ commandsBlob, position, fontSize }) =>
    // Letters are drawn upwards from their line, as large as one unit.
    readPathData(blobs[commandsBlob], { ...position, scaleX: fontSize, scaleY: -fontSize }),
  );
  const d = letters.join("");
  return d ? [{ d, rule: "nonzero" }] : [];
}

/** The points and lines of a drawn vector, with what its strokes follow; empty when they can't be read. */
export function readNetwork({ vectorData, size }: RawNode, blobs: Blobs): DesignPath[] {
  const bytes = blobs[vectorData?.vectorNetworkBlob ?? -1];
  if (!bytes || bytes.length < 12) return [];
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const points = view.getUint32(0, true);
  const lines = view.getUint32(4, true);
  // Twelve bytes of header come first, then 12 for each point, with x and y after the first 4,
  // then 28 for each line.
  const linesAt = 12 + 12 * points;
  if (linesAt + 28 * lines > bytes.length) return [];
  const { x: width = 1, y: height = 1 } = vectorData?.normalizedSize ?? {};
  // Points are stored for the normalized size: 100 wide there and 200 on the node doubles each x.
  // A side of 0 keeps scale 1, which avoids dividing by it.
  const scale = [width ? (size?.x ?? width) / width : 1, height ? (size?.y ?? height) / height : 1] as const;
  const pair = (at: number) => [view.getFloat32(at, true), view.getFloat32(at + 4, true)] as const;
  const show = (...parts: (readonly [number, number])[]) => {
    const [x, y] = [0, 1].map(
      (axis) => parts.reduce((sum, part) => sum + part[axis as 0 | 1], 0) * scale[axis as 0 | 1],
    );
    return `${round(x!, 3)} ${round(y!, 3)}`;
  };
  const pointAt = (index: number) => pair(12 + 12 * index + 4);
  let [d, first, last] = ["", -1, -1];
  for (let at = linesAt; at < linesAt + 28 * lines; at += 28) {
    const [start, end] = [view.getUint32(at + 4, true), view.getUint32(at + 16, true)];
    if (start >= points || end >= points) return [];
    const [from, to] = [pointAt(start), pointAt(end)];
    const [out, back] = [pair(at + 8), pair(at + 20)];
    if (start !== last) {
      d += `M${show(from)}`;
      first = start;
    }
    const isStraight = [...out, ...back].every((value) => value === 0);
    // The handles are stored relative to their points, so show adds the two before scaling.
    d += isStraight ? `L${show(to)}` : `C${show(from, out)} ${show(to, back)} ${show(to)}`;
    if (end === first) d += "Z";
    last = end === first ? -1 : end;
  }
  return d && !d.includes("NaN") ? [{ d, rule: "nonzero" }] : [];
}
