import type { GestureEvent } from "@canvas/input";
import { EditorTool, type EditorWorld } from "@document/world/core";
import type { Affine } from "@document/world/geometry";

/** The way each handle pulls the box: -1 towards its start, 1 towards its end, 0 not at all. */
const DIRECTIONS = {
  tl: { x: -1, y: -1 },
  tr: { x: 1, y: -1 },
  bl: { x: -1, y: 1 },
  br: { x: 1, y: 1 },
  t: { x: 0, y: -1 },
  r: { x: 1, y: 0 },
  b: { x: 0, y: 1 },
  l: { x: -1, y: 0 },
} as const;
export type Handle = keyof typeof DIRECTIONS;
export const handleDirection = (handle: Handle) => DIRECTIONS[handle];

export function handleOf(event: GestureEvent): Handle {
  const { id } = event.target;
  if (typeof id === "string" && Object.hasOwn(DIRECTIONS, id)) return id as Handle;
  throw new Error(`Unknown handle ${id}`);
}

/** Each rotate zone's cursor in an upright box, and the corner at which it lies. */
const ROTATE_ZONES: Readonly<Record<string, { cursor: string; x: number; y: number }>> = {
  rtl: { cursor: "nwse-rotate", x: -1, y: -1 },
  rtr: { cursor: "nesw-rotate", x: 1, y: -1 },
  rbr: { cursor: "senw-rotate", x: 1, y: 1 },
  rbl: { cursor: "swne-rotate", x: -1, y: 1 },
};

const angleOf = (box: Affine) => Math.atan2(box.b, box.a);
const isMirrored = ({ a, b, c, d }: Affine) => a * d - b * c < 0;

function resizeCursor(handle: Handle, mirrored: boolean, scales: boolean): string {
  const { x, y } = DIRECTIONS[handle];
  if (x === 0) return "ns-resize";
  if (y === 0) return "ew-resize";
  // In a mirrored box the diagonals change places on screen.
  const diagonal = x * y > 0 !== mirrored ? "nwse" : "nesw";
  return scales ? `scale-${diagonal}` : `${diagonal}-resize`;
}

export function showResizeCursor(world: EditorWorld, handle: Handle, box: Affine): void {
  const scales = world.selection.tool === EditorTool.SCALE;
  world.cursor.update(resizeCursor(handle, isMirrored(box), scales), angleOf(box));
}

export function showRotateCursor(world: EditorWorld, region: string, { a, b, c, d }: Affine): void {
  const { cursor, x, y } = ROTATE_ZONES[region] ?? ROTATE_ZONES.rtl;
  // By where the corner is seen: a mirrored box has it on another side.
  world.cursor.update(cursor, Math.atan2(b * x + d * y, a * x + c * y) - Math.atan2(y, x));
}
