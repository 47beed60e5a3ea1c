/*
 * Turns each thing a person does to an open take into a new edit, which `change` of the edit
 * history receives under a label. The functions given to `change` build on the edit they are
 * handed, leave it untouched, and answer null where nothing can be done. New cuts, speeds and
 * zooms are placed inside the trim, but lists of cuts and speeds are normalised over the whole
 * source. Where something is awaited, it comes before `change`, so the edit itself is made in one
 * go.
 */
import { clamp, clampRound } from "@ground/basics";
import {
  clampRecordingTrim,
  type FrameBackground,
  type RecordingEdit,
} from "@templates/families/recording/edit";
import { hasCursorTrack } from "@templates/families/recording/pointer-track";
import {
  buildTakeTimeMap,
  normalizeCutRanges,
  normalizeSpeedRanges,
  SHORTEST_CUT_MS,
  SHORTEST_SPEED_MS,
  snapToKeptSourceMs,
  sortTimeRanges,
  type TimeRange,
} from "@templates/families/recording/time-map";
import { DEFAULT_DEPTH, type Focus, type Part, type ZoomRegion } from "@templates/families/recording/zoom";
import { nanoid } from "nanoid";
import { backgroundKey, storeTakeBackground } from "../takes";
import { findIdleSpans, splitMomentIn, suggestAutoZooms, zoomRegionsOf } from "./analysis";
import { createEditHistory, type EditedTake } from "./edit-history";
import { findHeard } from "./heard";

/**
 * How long a cut, a speed and a zoom become, in milliseconds, when only one moment is given.
 */
const [CUT_MS, SPEED_MS, ZOOM_MS] = [1000, 3000, 2000];
const SHORTEST_ZOOM_MS = 400;
const SHORTEST_REDACTION_MS = 200;
const SPEED_RATE = 1.5;
const newId = () => nanoid(10);

type Cut = RecordingEdit["cuts"][number];
type Speed = RecordingEdit["speeds"][number];
type Redaction = RecordingEdit["redactions"][number];
type Times = Partial<TimeRange>;

/**
 * If `change` answers null the entry is dropped, because `flatMap` adds nothing for an empty list.
 * An unknown id leaves all entries as they are.
 */
const patched = <T extends { id: string }>(list: readonly T[], id: string, change: (entry: T) => T | null) =>
  list.flatMap((entry) => (entry.id === id ? (change(entry) ?? []) : entry));
const without = <T extends { id: string }>(list: readonly T[], id: string) =>
  list.filter((entry) => entry.id !== id);

/** A stretch around one moment, or between two. */
function stretch(edit: RecordingEdit, from: number, to: number | undefined, aroundMs: number): TimeRange {
  // With a trim of 0 to 12000 and 1000 around, the moment 5000 gives 4500 to 5500, but 200 gives
  // only 0 to 700. The result can thus be shorter than asked, even empty, so callers check its
  // length.
  const trim = clampRecordingTrim(edit);
  // Two moments may come in either order, as when somebody drags backwards.
  const [start, end] =
    to === undefined ? [from - aroundMs / 2, from + aroundMs / 2] : [Math.min(from, to), Math.max(from, to)];
  return {
    startMs: clampRound(start, trim.startMs, trim.endMs),
    endMs: clampRound(end, trim.startMs, trim.endMs),
  };
}
const lengthOf = ({ startMs, endMs }: TimeRange) => endMs - startMs;
/** What lies outside the trim stays as it is: somebody may pull the end out again, over a password that was cut out. */
const whole = ({ source }: RecordingEdit): TimeRange => ({ startMs: 0, endMs: source.durationMs });
const withCuts = (edit: RecordingEdit, cuts: readonly Cut[]) => ({
  ...edit,
  cuts: normalizeCutRanges(cuts, whole(edit)),
});
const withSpeeds = (edit: RecordingEdit, speeds: readonly Speed[]) => ({
  ...edit,
  speeds: normalizeSpeedRanges(speeds, whole(edit)),
});

/** All that can be done to a recording before it leaves the recorder. Each change is a step to undo. */
export function createTakeEdits(take: EditedTake) {
  const { document } = take;
  // `change` and `beforeGesture` are taken out here so that callers get the rest of the history,
  // but not these two.
  const { change, beforeGesture, ...history } = createEditHistory(take);

  // Lays a patch over one section of the edit, one level deep: a nested object in the patch
  // replaces the former one whole.
  const merge =
    <K extends "frame" | "cursor" | "audio" | "output">(key: K, label: string) =>
    (patch: Partial<RecordingEdit[K]>) =>
      change(label, (edit) => ({ ...edit, [key]: { ...edit[key], ...patch } }));

  return {
    ...history,
    setTrim: (start: number, end: number) =>
      change("Trim", (edit) => {
        const { durationMs } = edit.source;
        // The start leaves room for the shortest stretch, and the end is then measured from the
        // start as clamped. An end before the start thus lands just after it. `Math.max` covers a
        // source shorter than that stretch. Cuts and speeds aren't touched.
        const startMs = clampRound(start, 0, Math.max(0, durationMs - SHORTEST_CUT_MS));
        return { ...edit, trim: { startMs, endMs: clampRound(end, startMs + SHORTEST_CUT_MS, durationMs) } };
      }),
    setCrop: (crop: Part) => change("Crop", (edit) => ({ ...edit, crop })),
    clearCrop: () => change("Crop", (edit) => ({ ...edit, crop: { x: 0, y: 0, width: 1, height: 1 } })),
    splitAt: (ms: number) =>
      change("Split", (edit) => {
        const at = splitMomentIn(edit, ms);
        // Compares as numbers, since a plain `sort` goes by text and would put 10000 before 9000.
        return at === null ? null : { ...edit, splits: [...edit.splits, at].sort((a, b) => a - b) };
      }),
    addCut: (a: number, b?: number) =>
      change("Cut", (edit) => {
        const cut = stretch(edit, a, b, CUT_MS);
        // Two moments outside the trim end up on its edge: with a trim up to 8000, a cut from
        // 10000 to 11000 becomes 8000 to 8000 and is refused.
        if (lengthOf(cut) < SHORTEST_CUT_MS) return null;
        return withCuts(edit, [...edit.cuts, { id: newId(), ...cut, source: "manual" }]);
      }),
    // The patch is laid over the cuts from before the gesture, not over the last step of the drag.
    // It therefore has to hold the new times themselves; an end it leaves out goes back to where
    // it was before the drag.
    updateCut: (id: string, patch: Times) =>
      change("Move cut", (edit) =>
        withCuts(
          edit,
          // A cut that a drag goes over and leaves again stays what it was.
          patched((beforeGesture() ?? edit).cuts, id, (cut) => ({ ...cut, ...patch })),
        ),
      ),
    removeCut: (id: string) => change("Restore", (edit) => ({ ...edit, cuts: without(edit.cuts, id) })),
    clearCuts: () => change("Restore all", (edit) => ({ ...edit, cuts: [] })),
    /** Cuts out where nothing happens; answers how many stretches that were. */
    async removeIdle(): Promise<number> {
      const source = document()?.source;
      if (!source || !hasCursorTrack(source.cursor)) return 0;
      const heard = source.hasAudio ? await findHeard(source.id) : [];
      // Listening for sound takes a while, and another take may have been opened meanwhile.
      if (document()?.source.id !== source.id) return 0;
      let count = 0;
      const isDone = change("Remove idle time", (edit) => {
        const { cursor } = edit.source;
        if (!hasCursorTrack(cursor)) return null;
        // A quiet span that overlaps a cut is left out whole, not shortened. Touching is no
        // overlap: a cut that ends at 3000 leaves a span from 3000 in.
        const idle = findIdleSpans(cursor, { ...clampRecordingTrim(edit), heard }).filter(
          (span) => !edit.cuts.some((cut) => cut.startMs < span.endMs && cut.endMs > span.startMs),
        );
        count = idle.length;
        const cuts = idle.map((span): Cut => ({ id: newId(), ...span, source: "idle" }));
        return withCuts(edit, [...edit.cuts, ...cuts]);
      });
      return isDone ? count : 0;
    },
    // With one moment, `addSpeed(6000)` covers 4500 to 7500 at a rate of 1.5, if the trim reaches
    // that far.
    addSpeed: (a: number, b?: number, rate = SPEED_RATE) =>
      change("Speed", (edit) => {
        const range = stretch(edit, a, b, SPEED_MS);
        if (lengthOf(range) < SHORTEST_SPEED_MS) return null;
        return withSpeeds(edit, [...edit.speeds, { id: newId(), ...range, rate }]);
      }),
    updateSpeed: (id: string, patch: Times & { rate?: number }) =>
      change("Speed", (edit) =>
        withSpeeds(
          edit,
          patched(edit.speeds, id, (speed) => ({ ...speed, ...patch })),
        ),
      ),
    removeSpeed: (id: string) =>
      change("Remove speed", (edit) => ({ ...edit, speeds: without(edit.speeds, id) })),
    addZoomAt: (ms: number, focus?: Focus) =>
      change("Add zoom", (edit) => {
        const trim = clampRecordingTrim(edit);
        const lengthMs = Math.min(ZOOM_MS, lengthOf(trim));
        if (lengthMs < SHORTEST_ZOOM_MS) return null;
        // Near an edge the zoom is shifted, not shortened as a cut would be: in a trim from 0 to
        // 12000, the moment 500 would begin at -500 and so gets 0 to 2000. Only a trim shorter
        // than the zoom makes it shorter.
        const startMs = clampRound(ms - lengthMs / 2, trim.startMs, trim.endMs - lengthMs);
        // Without a cursor track, or with a focus given, the mode is "manual"; without a focus it
        // looks at the middle.
        const zoom: ZoomRegion = {
          id: newId(),
          startMs,
          endMs: startMs + lengthMs,
          depth: DEFAULT_DEPTH,
          focus: focus ?? { cx: 0.5, cy: 0.5 },
          focusMode: hasCursorTrack(edit.source.cursor) && !focus ? "auto" : "manual",
          source: "manual",
          tilt: "none",
        };
        return { ...edit, zooms: sortTimeRanges([...edit.zooms, zoom]) };
      }),
    updateZoom: (id: string, patch: Partial<ZoomRegion>) =>
      change("Zoom", (edit) => {
        const trim = clampRecordingTrim(edit);
        const moved = patched(edit.zooms, id, (zoom) => {
          const next = { ...zoom, ...patch };
          // The start is settled first and the end measured from it, which keeps the shortest
          // length. With a trim up to 12000, a start of 11900 becomes 11600 and the end 12000. A
          // move may also change the order, so the list is sorted again.
          const startMs = clamp(next.startMs, trim.startMs, trim.endMs - SHORTEST_ZOOM_MS);
          return { ...next, startMs, endMs: clamp(next.endMs, startMs + SHORTEST_ZOOM_MS, trim.endMs) };
        });
        return { ...edit, zooms: sortTimeRanges(moved) };
      }),
    removeZoom: (id: string) =>
      change("Remove zoom", (edit) => ({ ...edit, zooms: without(edit.zooms, id) })),
    clearZooms: () => change("Clear zooms", (edit) => ({ ...edit, zooms: [] })),
    /** Zooms to where the pointer rested or clicked; answers how many zooms came. */
    autoZoom(): number {
      let count = 0;
      change("Auto zoom", (edit) => {
        const { cursor } = edit.source;
        if (!hasCursorTrack(cursor)) return null;
        const trim = clampRecordingTrim(edit);
        // The zooms already there are passed along with the trim, so that the suggestions can take
        // them into account.
        const added = zoomRegionsOf(
          suggestAutoZooms({ telemetry: cursor, ...trim, existingRegions: edit.zooms }),
        );
        count = added.length;
        return { ...edit, zooms: sortTimeRanges([...edit.zooms, ...added]) };
      });
      return count;
    },
    addRedaction: (ms: number, rect: Part = { x: 0.3, y: 0.4, width: 0.4, height: 0.2 }) =>
      change("Add redaction", (edit) => {
        const { startMs, endMs } = clampRecordingTrim(edit);
        // Runs from the moment to the end of the trim, so what it covers stays covered until
        // somebody shortens it. With a trim up to 8000, the moment 7950 is moved back to 7800.
        const from = clampRound(ms, startMs, endMs - SHORTEST_REDACTION_MS);
        const added: Redaction = { id: newId(), startMs: from, endMs, rect, mode: "blur", strength: 0.5 };
        return { ...edit, redactions: sortTimeRanges([...edit.redactions, added]) };
      }),
    updateRedaction: (id: string, patch: Partial<Redaction>) =>
      change("Adjust redaction", (edit) => {
        // The limit is the whole source and not the trim, so a redaction can reach over parts that
        // are trimmed away at present.
        const { durationMs } = edit.source;
        const moved = patched(edit.redactions, id, (redaction) => {
          const next = { ...redaction, ...patch };
          const startMs = clamp(next.startMs, 0, durationMs - SHORTEST_REDACTION_MS);
          const endMs = clamp(next.endMs, startMs + SHORTEST_REDACTION_MS, durationMs);
          return { ...next, startMs, endMs, strength: clamp(next.strength, 0, 1) };
        });
        return { ...edit, redactions: sortTimeRanges(moved) };
      }),
    removeRedaction: (id: string) =>
      change("Remove redaction", (edit) => ({ ...edit, redactions: without(edit.redactions, id) })),
    setFrame: merge("frame", "Frame"),
    setCursor: merge("cursor", "Cursor"),
    setAudio: merge("audio", "Audio"),
    setOutput: merge("output", "Output"),
    async setBackgroundImage(file: File): Promise<boolean> {
      const take = document();
      if (!take || !file.type.startsWith("image/")) return false;
      const key = await backgroundKey(file);
      // The picture is stored before the edit names its key. If storing fails, the error goes to
      // the caller and the edit keeps its former background.
      await storeTakeBackground(take.source.id, key, file);
      const background: FrameBackground = { kind: "image", name: file.name, mimeType: file.type, key };
      return change("Background", (edit) => ({ ...edit, frame: { ...edit.frame, background } }));
    },
    /** The nearest moment that is still shown. */
    keptTime(ms: number): number {
      const edit = document();
      if (!edit) return ms;
      return snapToKeptSourceMs(buildTakeTimeMap(clampRecordingTrim(edit), edit.cuts, edit.speeds), ms);
    },
  };
}

export type TakeEdits = ReturnType<typeof createTakeEdits>;
