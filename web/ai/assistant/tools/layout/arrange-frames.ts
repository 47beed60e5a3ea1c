/*
 * Lays frames out in rows on the canvas and reports what else lies where they landed. The number
 * arguments are read first; the ids are resolved and the new positions written inside one edit.
 * The start falls back to where the first frame stands, so that is read before anything moves.
 * Once the edit is done, the boxes of the placed frames are compared with the other top-level
 * boxes, and overlaps come back as a hint.
 */
import { topLevelBounds } from "@canvas/tools";
import { getEntityPixelSize } from "@document/commands";
import { type EditorWorld, parentOf, setComponent } from "@document/world/core";
import { parseLayerIds } from "../methods/entities";
import { type Limits, optionalNumberArg, PLACE } from "../protocol/arguments";
import { number, objectSchema, type Tool, toolTextResult } from "../protocol/tool";

const USUAL_GAP = 200;
const GAP: Limits = [-10_000, 10_000];

interface Layout {
  x: number;
  y: number;
  gap: number;
  columns: number;
  under: readonly unknown[];
}

function arrange(world: EditorWorld, frames: readonly number[], { x, y, gap, columns, under }: Layout) {
  const { Position } = world.components;
  const inRow = new Set<number>();
  // The right edge starts one gap before x so that the first frame lands on x itself: with x 0 and
  // gap 200 it starts at -200, a frame 1080 wide goes to 0 and its neighbour to 1280.
  let [top, tallest, right] = [y, 0, x - gap];
  // The height of the finished row has to be added before it is reset: a row at 0 whose tallest
  // frame is 1920 puts the next one at 2120 with gap 200.
  const beginRow = () => {
    top += tallest + gap;
    [tallest, right] = [0, x - gap];
    inRow.clear();
  };
  return frames.map((eid, at) => {
    const { width, height } = getEntityPixelSize(world, eid);
    // Take A and B in a row, then C under A and D under B: C opens a new row, which empties the
    // set, so D finds B gone from it and stays beside C. The column count is checked just for
    // frames with none above them.
    const above = optionalNumberArg(under[at]);
    // Beneath one that was placed in this row there is room in the next.
    if (above === undefined ? inRow.size >= columns : inRow.has(above)) beginRow();
    // Wider ones beneath each other take more room than those above them.
    const left = above === undefined ? right + gap : Math.max(right + gap, Position.x[above] ?? 0);
    // The stored place is rounded but the running edges keep their fractions, so rounding does not
    // add up along a row.
    const place = { x: Math.round(left), y: Math.round(top) };
    setComponent(world, eid, Position, place);
    right = left + width;
    tallest = Math.max(tallest, height);
    inRow.add(eid);
    return { eid, ...place };
  });
}

/** What else is seen on the canvas where these are. */
function listCovered(world: EditorWorld, frames: readonly number[]) {
  const { Name } = world.components;
  const boxes = topLevelBounds(world);
  const taken = frames.flatMap((eid) => boxes.get(eid) ?? []);
  return [...boxes].flatMap(([eid, own]) => {
    // The comparisons are strict, so boxes that merely share an edge do not count as covered.
    const isCovered = taken.some(
      ({ minX, minY, maxX, maxY }) =>
        minX < own.maxX && own.minX < maxX && minY < own.maxY && own.minY < maxY,
    );
    return isCovered && !frames.includes(eid) ? { eid, name: Name[eid] || undefined } : [];
  });
}

export const arrangeFramesTool: Tool = {
  name: "arrange_frames",
  kind: "edits",
  description:
    "Tidy up frames, and what lies loose beside them, on the canvas: in the given order, in rows of `columns` (default all in one row) with an even gap (default 200), tops aligned, from x/y on (default where the first one is). `under` puts frames beneath others: under[i] is the frame that frame_ids[i] goes beneath, null continues the row, for example each Story under the screen it shows.",
  inputSchema: objectSchema(
    {
      frame_ids: { type: "array", items: number() },
      columns: number(),
      gap: number("default 200"),
      x: number(),
      y: number(),
      under: { type: "array", items: { type: ["number", "null"] } },
    },
    ["frame_ids"],
  ),
  async run(world, args, call) {
    const gap = optionalNumberArg(args.gap, "gap", GAP) ?? USUAL_GAP;
    // Missing, zero, negative and fractions below 1 all end at 0 or less, which puts every frame
    // in one row further down; 2.7 becomes 2.
    const columns = Math.floor(optionalNumberArg(args.columns) ?? 0);
    const [x, y] = [optionalNumberArg(args.x, "x", PLACE), optionalNumberArg(args.y, "y", PLACE)];
    const placed = await call.edit("tidy up", () => {
      const frames = parseLayerIds(world, args.frame_ids);
      const inside = frames.find((eid) => parentOf(world, eid) !== null);
      if (inside !== undefined)
        throw new Error(`${inside} is not a frame on the canvas (it is inside another frame)`);
      const { Position } = world.components;
      const [first] = frames as [number];
      return arrange(world, frames, {
        x: x ?? Position.x[first] ?? 0,
        y: y ?? Position.y[first] ?? 0,
        gap,
        columns: columns > 0 ? columns : frames.length,
        under: Array.isArray(args.under) ? args.under : [],
      });
    });
    const covered = listCovered(
      world,
      placed.map(({ eid }) => eid),
    );
    const note = "These lie in the same place: arrange them, too, or give a free x and y";
    return toolTextResult({ ok: true, placed, ...(covered.length && { covered, note }) });
  },
};
