/*
 * Splits an edited take into what is fixed and what a project may still change. Cuts, speeds, crop
 * and covered areas are rendered into a plain film; zooms, frame and pointer are handed over as
 * settings, moved into that film's time and area. The camera gets a film of its own from the same
 * edit, shifted onto its clock. The screen's film comes first and is required, whereas a camera
 * that fails is left out and reported.
 */
import { type CameraCorner, type HandedOffLook, RECORDING_HANDOFF_MAX_BYTES } from "@ground/page";
import { clampRecordingTrim, type RecordingEdit } from "@templates/families/recording/edit";
import { encodeCursorTrack, hasCursorTrack } from "@templates/families/recording/pointer-track";
import {
  buildTakeTimeMap,
  type ShownStretch,
  snapToKeptSourceMs,
  sourceToOutputMs,
} from "@templates/families/recording/time-map";
import { withZooms } from "@templates/families/recording/zooms";
import { type RenderedFile, renderTake } from "../render";
import { takeOutputSize } from "../render/timeline";
import type { CameraMeta } from "../takes";

const LARGEST = { width: 3840, height: 2160 };
const SHORTEST_ZOOM_MS = 200;
const SHORTEST_SOUND_S = 0.1;

/** A film of what was recorded, without anything that the project can still change. */
function plain(edit: RecordingEdit, width: number, height: number): RecordingEdit {
  // The size is only ever reduced, and the height is rounded to an even number: 5120 × 2880 has a
  // scale of 0.75 and gets 2160.
  const scale = Math.min(1, LARGEST.width / width, LARGEST.height / height);
  return {
    ...edit,
    zooms: [],
    frame: {
      aspect: "source",
      padding: 0,
      roundness: 0,
      shadow: 0,
      motionBlur: 0,
      background: { kind: "color", color: "#000000" },
    },
    cursor: { ...edit.cursor, show: false },
    // Not one of the sizes that people choose from: every recorded pixel counts.
    output: {
      ...edit.output,
      format: "mp4",
      resolution: Math.max(2, 2 * Math.round((height * scale) / 2)) as RecordingEdit["output"]["resolution"],
    },
  };
}

interface FilmOptions {
  signal: AbortSignal;
  onProgress(fraction: number): void;
  mostBytes?: number;
  /** Draws the pointer into the film; a project draws it by itself. */
  cursor?: RecordingEdit["cursor"];
}

/** The take as it was cut and covered, and nothing around it. */
export function renderScreen(
  edit: RecordingEdit,
  raw: File,
  { cursor, ...options }: FilmOptions,
): Promise<RenderedFile> {
  const { crop, source } = edit;
  // The crop is in shares of the source, so this is the size in pixels of what remains.
  const document = plain(edit, source.width * crop.width, source.height * crop.height);
  return renderTake({ ...document, cursor: cursor ?? document.cursor }, raw, options);
}

const stretchesOf = (edit: RecordingEdit): ShownStretch[] =>
  buildTakeTimeMap(clampRecordingTrim(edit), edit.cuts, edit.speeds);

/** How the project shows the film: all that was left out of it, in its time. */
export function studioLook(edit: RecordingEdit, film: Pick<RenderedFile, "width" | "height" | "durationMs">) {
  const { frame, cursor, source } = edit;
  const stretches = stretchesOf(edit);
  // An edge that lies in a cut is first moved to a moment that was kept. With the trim starting at
  // 0 and a cut from 2000 to 3000 ms, a zoom from 1500 to 3500 becomes 1500 to 2500.
  const shownAt = (ms: number) => sourceToOutputMs(stretches, snapToKeptSourceMs(stretches, ms));
  const zooms = edit.zooms.flatMap((zoom) => {
    const [startMs, endMs] = [shownAt(zoom.startMs), shownAt(zoom.endMs)];
    // A cut can leave nearly nothing of a zoom; such a rest is dropped.
    return startMs !== null && endMs !== null && endMs - startMs >= SHORTEST_ZOOM_MS
      ? { ...zoom, startMs, endMs }
      : [];
  });
  const { crop } = edit;
  const samples = (source.cursor?.samples ?? []).flatMap((sample) => {
    // Unlike the zooms, samples aren't moved to a kept moment: one that falls into a cut simply
    // goes.
    const timeMs = sourceToOutputMs(stretches, sample.timeMs);
    if (timeMs === null) return [];
    // From shares of the whole screen to shares of the crop: with x 0.5 and width 0.5, 0.75
    // becomes 0.5.
    const [cx, cy] = [(sample.cx - crop.x) / crop.width, (sample.cy - crop.y) / crop.height];
    const isInside = [cx, cy].every((share) => share >= -0.02 && share <= 1.02);
    // A pointer beyond the crop by more than 2 % is kept as hidden rather than dropped, so the
    // track still says that it was away.
    const place = isInside ? { cx, cy } : { cx: 0, cy: 0, visible: false };
    return { ...sample, ...place, timeMs };
  });
  const params = withZooms(
    {
      durationSec: Math.max(SHORTEST_SOUND_S, film.durationMs / 1000),
      sourceWidth: film.width,
      sourceHeight: film.height,
      padding: frame.padding,
      roundness: frame.roundness,
      shadow: frame.shadow,
      cursorShow: cursor.show,
      cursorSize: cursor.size,
      cursorSmoothing: cursor.smoothing,
      cursorTheme: cursor.theme,
      clickEffect: cursor.clickEffect,
      clickBounce: cursor.clickBounce,
      cursorTrail: cursor.trail,
      hideWhenIdle: cursor.hideWhenIdle,
      zoomsOn: true,
      ...(hasCursorTrack(source.cursor) && { cursorData: encodeCursorTrack(samples) }),
    },
    zooms,
  );
  // The size comes from the edit as the person made it, not from the plain film.
  return { params, frame: takeOutputSize(edit) } satisfies HandedOffLook;
}

/** The camera's own edit, counted from its first picture; null when nothing of it is left. */
function cameraEdit(edit: RecordingEdit, file: File, meta: CameraMeta): RecordingEdit | null {
  const { offsetMs, width, height, durationMs } = meta;
  // The screen's time less `offsetMs` is the camera's time. With an offset of 1500, a trim from
  // 1000 to 5000 becomes −500 to 3500, and is then held to 0 to 3500.
  const moved = <T extends { startMs: number; endMs: number }>(range: T): T => ({
    ...range,
    startMs: range.startMs - offsetMs,
    endMs: range.endMs - offsetMs,
  });
  const { startMs, endMs } = moved(clampRecordingTrim(edit));
  const trim = { startMs: Math.max(0, startMs), endMs: Math.min(durationMs, endMs) };
  if (trim.endMs - trim.startMs < 1) return null;
  const source = { ...edit.source, name: `${edit.source.name} | Camera`, width, height, durationMs };
  return {
    ...plain(edit, width, height),
    source: { ...source, hasAudio: false, mimeType: file.type, cursor: null },
    trim,
    crop: { x: 0, y: 0, width: 1, height: 1 },
    cuts: edit.cuts.map(moved),
    splits: [],
    speeds: edit.speeds.map(moved),
    redactions: [],
    audio: { volume: 0, muted: true },
  };
}

export interface StudioFilm {
  film: RenderedFile;
  look: HandedOffLook;
  camera: { file: File; delayMs: number; corner: CameraCorner } | null;
  /** There is a film of the camera, but it could not be prepared. */
  lacksCamera: boolean;
  dispose(): Promise<void>;
}

const SCREEN_SHARE = 0.75;

/** Prepares a take for a project: the screen's film, how it is shown, and that of the camera. */
export async function renderForStudio(
  edit: RecordingEdit,
  raw: File,
  recorded: { file: File; meta: CameraMeta } | null,
  options: { signal: AbortSignal; corner: CameraCorner; onProgress(fraction: number): void },
): Promise<StudioFilm> {
  const { signal, corner, onProgress } = options;
  // The screen's film fills the first three quarters of the progress and the camera's the rest;
  // without a camera the screen takes it all.
  const share = recorded ? SCREEN_SHARE : 1;
  const mostBytes = RECORDING_HANDOFF_MAX_BYTES;
  const film = await renderScreen(edit, raw, {
    signal,
    mostBytes,
    onProgress: (fraction) => onProgress(share * fraction),
  });
  let camera: StudioFilm["camera"] = null;
  let person: RenderedFile | null = null;
  const own = recorded && cameraEdit(edit, recorded.file, recorded.meta);
  if (own) {
    try {
      person = await renderTake(own, recorded.file, {
        signal,
        mostBytes,
        onProgress: (fraction) => onProgress(share + (1 - share) * fraction),
      });
      // Back to the screen's time, then to the film's. In the example with an offset of 1500 and a
      // trim from 1000, the camera starts at 1500, which is 500 ms into the film.
      const shown = sourceToOutputMs(stretchesOf(edit), own.trim.startMs + recorded.meta.offsetMs);
      camera = { file: person.file, delayMs: Math.max(0, shown ?? 0), corner };
    } catch (error) {
      // Told to stop, nobody receives the finished screen film, so it is disposed of here. Any
      // other failure costs just the camera.
      if (signal.aborted) {
        await film.dispose();
        throw error;
      }
      console.warn(
        "[recorder] The camera could not be rendered; the recording goes to Studio without it.",
        error,
      );
    }
  }
  return {
    film,
    look: studioLook(edit, film),
    camera,
    lacksCamera: own !== null && camera === null,
    async dispose() {
      // Whoever receives the result owns both films and must call this once done with them.
      await Promise.all([film.dispose(), person?.dispose()]);
    },
  };
}
