/*
 * Brings stored entity rows to the present form during an IndexedDB version change. Each row runs
 * through the steps newer than the old version, in the order of `STEPS`, because later steps read
 * field names that earlier ones wrote. From version 5, for example, only steps 6 and 7 run. Steps
 * edit the row in place, and only a changed row is written back.
 */
import type { EntityRow } from "@document/world/rows";
import type { IDBPObjectStore, StoreNames } from "idb";
import type { ProjectSchema } from "./project-database";

// biome-ignore lint/suspicious/noExplicitAny: rows of older forms have no type any more.
type Row = Record<string, any>;
/**
 * The answer decides whether the row is saved, so a step that changes something must return true.
 */
type Step = (row: Row) => boolean;

const FRAMES_PER_SECOND = 30;
const DEFAULT_CLIP_HEIGHT = 40;
/** The node kinds of the first document form. */
const LegacyNode = { SHAPE: 0, TEXT: 1, SCENE: 2, GROUP: 3, AUDIO: 4, CAPTION: 5 } as const;

/** Moves a field within a record, through `convert`; false when there is nothing to move. */
function move(
  record: Row | undefined,
  from: string,
  to: string,
  convert = (value: Row[string]) => value,
): boolean {
  if (!record || !(from in record)) return false;
  const value = record[from];
  delete record[from];
  record[to] = convert(value);
  return true;
}

/**
 * Rounds to the nearest frame: 1.25 seconds is 37.5 frames and becomes 38.
 */
const toFrames = (seconds: number) => Math.round(seconds * FRAMES_PER_SECOND);

/** Runs all moves and tells whether any changed the row. */
const anyOf = (...changes: boolean[]) => changes.includes(true);

const migrateSecondsToFrames: Step = (row) =>
  anyOf(
    move(row.Workarea, "start", "startFrame", toFrames),
    move(row.Workarea, "end", "stopFrame", toFrames),
    move(row.Time, "delay", "delayInFrames", toFrames),
    move(row.Time, "trimStart", "trimStartFrame", toFrames),
    move(row.Time, "trimEnd", "trimEndFrame", toFrames),
    move(row.Timeline, "currentTime", "currentTimeInSeconds"),
    move(row.Transition, "duration", "durationInFrames", toFrames),
    move(row.Animation, "duration", "durationInFrames", toFrames),
    move(row.Keyframe, "time", "frame", toFrames),
  );

const migrateTimeToPlayback: Step = (row) => {
  // Many edits below bypass `move`, so the change is found by comparing the row's text before and
  // after.
  const before = JSON.stringify(row);
  move(row, "TrackIndex", "ItemIndex");
  delete row.Tracks;
  if ("Node" in row && !("ClipHeight" in row)) row.ClipHeight = DEFAULT_CLIP_HEIGHT;
  // Only `loop` survives, 1 if it was missing; the stored current time is dropped.
  move(row, "Timeline", "Playback", (timeline) => ({ loop: timeline?.loop ?? 1 }));
  const { Time: time, Workarea: workarea } = row;
  if (time) {
    row.DelayInFrames = time.delayInFrames ?? 0;
    row.PlaybackRate = time.playbackRate ?? 1;
    // A scene without a work area and with a nonzero mode gets no `Trim`.
    const keepsOwnTiming = row.Node?.type === LegacyNode.SCENE && !workarea && (time.mode ?? 0) !== 0;
    if (!keepsOwnTiming) {
      // The work area takes precedence over the trim: 30 to 90 beside a trim of 0 to 300 gives 30
      // to 90.
      row.Trim = {
        startFrame: workarea?.startFrame ?? time.trimStartFrame ?? 0,
        endFrame: workarea?.stopFrame ?? time.trimEndFrame ?? 0,
      };
    }
  }
  delete row.Time;
  delete row.Workarea;
  return JSON.stringify(row) !== before;
};

const migrateNodeToGeometry: Step = (row) => {
  const before = JSON.stringify(row);
  if ("Node" in row) {
    // A node without a type counts as a shape and gets geometry 0.
    const type = row.Node?.type ?? LegacyNode.SHAPE;
    row.Geometry = type === LegacyNode.TEXT || type === LegacyNode.CAPTION ? 1 : 0;
    if (type === LegacyNode.SCENE) Object.assign(row, { Scene: {}, ClipsContent: true });
    if (type === LegacyNode.GROUP) row.Group = {};
    if (type === LegacyNode.AUDIO) row.Audio = {};
    // Keeps caption data that the row already has.
    if (type === LegacyNode.CAPTION) row.Caption ??= {};
    delete row.Node;
  }
  delete row.Keyframe;
  move(row, "Fill", "Paint", (fill) => fill?.type ?? 0);
  return JSON.stringify(row) !== before;
};

const migrateFrameFieldNames: Step = (row) =>
  anyOf(
    move(row, "DelayInFrames", "Delay"),
    move(row.Trim, "startFrame", "start"),
    move(row.Trim, "endFrame", "end"),
    move(row.Transition, "durationInFrames", "duration"),
    move(row.Animation, "durationInFrames", "duration"),
    move(row.Animation, "delayInFrames", "delay"),
    move(row.Keyframe, "frame", "time"),
  );

/** The steps in order, each for databases older than its version. */
const STEPS: readonly [version: number, step: Step][] = [
  [2, migrateSecondsToFrames],
  [5, migrateTimeToPlayback],
  [6, migrateNodeToGeometry],
  [7, migrateFrameFieldNames],
];

/** Brings a row of an older database version to the present form; false when it already had it. */
function upgradeEntityRow(row: EntityRow, oldVersion: number): boolean {
  let changed = false;
  for (const [version, step] of STEPS) {
    // The step stands in the condition, not behind a test of `changed`, so it also runs after an
    // earlier step has changed the row.
    if (oldVersion < version && step(row)) changed = true;
  }
  return changed;
}

export async function upgradeEntityRows(
  store: IDBPObjectStore<ProjectSchema, ArrayLike<StoreNames<ProjectSchema>>, "entities", "versionchange">,
  oldVersion: number,
): Promise<void> {
  // Spares the walk through all rows when the database is already at the last step's version.
  if (STEPS.every(([version]) => oldVersion >= version)) return;
  // Awaits only requests to this store: an IndexedDB transaction ends by itself once none are
  // pending, and other waiting here could end it midway.
  for (let cursor = await store.openCursor(); cursor; cursor = await cursor.continue()) {
    const row = cursor.value;
    if (upgradeEntityRow(row, oldVersion)) await cursor.update(row);
  }
}
