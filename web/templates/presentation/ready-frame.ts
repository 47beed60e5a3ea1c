import { findFreePlacement } from "@canvas/tools";
import { zoomToFitFrame } from "@document/camera";
import { selectInStep } from "@document/clips";
import { activateScene, type EditorWorld, hasComponent, setComponent } from "@document/world/core";
import type { Point } from "@document/world/geometry";
import { type EntityRow, instantiateEntityRows } from "@document/world/rows";
import { loadFontWithTimeout } from "@picture/text";
import type { Context2D } from "../draw/shadow";

/** A frame with all its layers, as they are stored. It is shared by all that are made from it: never change it. */
export interface FrameDocument {
  /** The row of the frame itself. */
  root: number;
  width: number;
  height: number;
  /** Parents first. */
  records: readonly EntityRow[];
}

/** A frame that is placed with its layers, which people then change like any others. */
export type ReadyFrame = StoredFrame | DrawnFrame;

interface Placeable {
  slug: string;
  name: string;
  width: number;
  height: number;
  /** Places it around a point, or in a free place that the view then goes to. Answers null when there is none. */
  place(world: EditorWorld, point?: Point): Promise<number | null>;
}

/** Draws what a frame will look like, in the frame's own pixels. */
export interface FramePreview {
  loopSec: number;
  prepare(seconds: number): Promise<unknown> | null;
  draw(context: Context2D, seconds: number): void;
  release(): void;
}

/** Several templates in one frame. `photos` stand in for the pictures of whoever places it. */
export interface DrawnFrame extends Placeable {
  preview(photos: readonly ImageBitmap[]): Promise<FramePreview>;
}

export interface StoredFrame extends Placeable {
  /** How long it plays; 0 where nothing moves. */
  seconds: number;
  /** The second that shows best what it is like. */
  still: number;
  load(): Promise<FrameDocument>;
  /** Where the pictures lie that come with the application, by the ids under which its layers show them. */
  files?: Readonly<Record<string, string>>;
}

/** Writes the rows of a document one after the other; `add` answers the id by which others name their parent. */
export function createRecords() {
  const records: EntityRow[] = [];
  const add = (parent: number | null, fields: Record<string, unknown>): number => {
    const eid = records.length + 1;
    records.push({ id: String(eid), eid, ...(parent !== null && { ChildOf: parent }), ...fields });
    return eid;
  };
  return { records, add };
}

const FRAME_GAP = 200;

/** Has the fonts of all texts at hand, so that the first picture is set in them. */
export async function loadRecordFonts(world: EditorWorld, records: readonly EntityRow[]): Promise<void> {
  const fonts = new Map<string, [family: string, weight: string]>();
  for (const { TextStyle } of records) {
    const { fontFamily, fontWeight = "400" } = (TextStyle ?? {}) as Record<string, string | undefined>;
    if (fontFamily) fonts.set(`${fontFamily}|${fontWeight}`, [fontFamily, fontWeight]);
  }
  await Promise.all([...fonts.values()].map((font) => loadFontWithTimeout(world, ...font, false)));
}

/**
 * Places a frame with all its layers, as one step and as the only thing selected. `finish` is the rest of that step,
 * once the layers are there.
 */
export async function insertSceneRecords(
  world: EditorWorld,
  { root, width, height, records }: FrameDocument,
  name: string,
  point?: Point,
  finish?: (frame: number) => void,
): Promise<number | null> {
  await loadRecordFonts(world, records);
  await world.history.whenFree();
  const { Name, Position, Scene } = world.components;
  const corner = point
    ? { x: point.x - width / 2, y: point.y - height / 2 }
    : findFreePlacement(world, width, height, FRAME_GAP);
  const frame = world.history.transaction(`Add ${name}`, () => {
    const created = instantiateEntityRows(world, records).get(root);
    if (created === undefined || !hasComponent(world, created, Scene)) return null;
    setComponent(world, created, Position, { x: Math.round(corner.x), y: Math.round(corner.y) });
    setComponent(world, created, Name, name);
    finish?.(created);
    selectInStep(world, [created]);
    return created;
  });
  if (frame === null) return null;
  activateScene(world, frame);
  if (!point) zoomToFitFrame(world, frame);
  return frame;
}
