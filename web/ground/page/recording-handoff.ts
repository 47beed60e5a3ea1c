import { isRecord } from "@contracts/values";
import { clamp } from "@ground/basics";
import {
  DESTINATION_CHANGED,
  type HandoffKey,
  handedOffTitle,
  handOver,
  openHandoffChannel,
} from "./handoff";

export const RECORDING_HANDOFF_MAX_BYTES = 2 * 2 ** 30;
const COMING_ANNOUNCE_INTERVAL_MS = 1000;
const ANNOUNCE_AGAIN_MS = 200;
const COMING_SILENCE_MS = 3500;
const LONGEST_ID = 100;
const KNOWN_RECORDINGS = 256;
const NOT_A_RECORDING = "Studio accepts video recordings up to 2 GB.";

const CORNERS = ["top-left", "top-right", "bottom-left", "bottom-right"] as const;
export type CameraCorner = (typeof CORNERS)[number];

/** How a recording is shown in a frame of its own. */
export interface HandedOffLook {
  params: Record<string, unknown>;
  frame: { width: number; height: number };
}

/** The film of a camera that ran along. */
export interface HandedOffCamera {
  file: File;
  /** How long after the screen it begins. */
  delayMs: number;
  corner: CameraCorner;
}

export interface HandedOffRecording {
  /** The same each time that it is sent. */
  id: string;
  file: File;
  title: string;
  look: HandedOffLook | null;
  camera: HandedOffCamera | null;
}

/** What was done of a hand-off that failed: the same recording sent again goes on from there. */
export interface RecordingProgress {
  placed: boolean;
  cameraLeftOut?: boolean;
}

export const recorderHandoffChannelName = ({ ownerId, tabId }: HandoffKey): string =>
  `velk-recorder-project:${ownerId}:${tabId}`;

const isLength = (value: unknown): value is number =>
  typeof value === "number" && Number.isFinite(value) && value > 0;

const isRecordingFile = (file: unknown): file is File =>
  file instanceof File &&
  file.type.startsWith("video/") &&
  file.size > 0 &&
  file.size <= RECORDING_HANDOFF_MAX_BYTES;

function isLook(value: unknown): value is HandedOffLook | null {
  if (value === null || value === undefined) return true;
  if (!isRecord(value) || !isRecord(value.params) || !isRecord(value.frame)) return false;
  return isLength(value.frame.width) && isLength(value.frame.height);
}

function cameraOf(value: unknown): HandedOffCamera | null {
  if (!isRecord(value) || !isRecordingFile(value.file)) return null;
  const { delayMs } = value;
  const corner = CORNERS.find((known) => known === value.corner);
  if (typeof delayMs !== "number" || !Number.isFinite(delayMs) || delayMs < 0 || !corner) return null;
  return { file: value.file, delayMs, corner };
}

/** Resolves once the recording stands in the project; rejects with a sentence for the person. */
export async function sendRecordingToProjectTab(
  key: HandoffKey,
  { id, file, title, look, camera }: HandedOffRecording,
): Promise<{ cameraLeftOut: boolean }> {
  if (!isRecordingFile(file)) throw new Error(NOT_A_RECORDING);
  const content = { file, title, look, camera };
  try {
    const { cameraLeftOut } = await handOver(recorderHandoffChannelName(key), key, id, content);
    return { cameraLeftOut: cameraLeftOut === true };
  } catch (error) {
    if (!(error instanceof DOMException)) throw error;
    throw new Error("The recording could not be transferred. Please try again.");
  }
}

/** Tells the project's tab that a recording is still being prepared for it, and how far it is. */
export function announceComingRecording(key: HandoffKey, id: string) {
  const channel = openHandoffChannel(recorderHandoffChannelName(key), key, LONGEST_ID, () => {});
  let fraction = 0;
  let postedAt = 0;
  let isClosed = false;
  const post = () => {
    postedAt = Date.now();
    channel.post(id, "coming", { fraction });
  };
  post();
  const timer = setInterval(post, COMING_ANNOUNCE_INTERVAL_MS);
  return {
    progress(next: number) {
      if (isClosed || !Number.isFinite(next)) return;
      fraction = clamp(next, fraction, 1);
      if (Date.now() - postedAt >= ANNOUNCE_AGAIN_MS) post();
    },
    /** `withdrawn` when nothing comes any more. */
    close(withdrawn = false) {
      if (isClosed) return;
      isClosed = true;
      clearInterval(timer);
      if (withdrawn) channel.post(id, "withdrawn");
      channel.close();
    },
  };
}

/**
 * Takes recordings for the project of this tab, one at a time. `place` rejects with the sentence that the sender gets;
 * `coming` hears how far an announced one is, and null when it won't come.
 */
export function receiveHandedOffRecordings(
  key: HandoffKey,
  accepts: () => boolean,
  place: (recording: HandedOffRecording, progress: RecordingProgress) => Promise<void>,
  coming: (fraction: number | null) => void,
): () => void {
  interface Known {
    progress: RecordingProgress;
    complete: boolean;
    pending: Promise<string | null> | null;
  }
  const recordings = new Map<string, Known>();
  let isStopped = false;
  let busy = false;
  let silence: ReturnType<typeof setTimeout> | undefined;
  let isAnnounced = false;
  const lower = (tell: boolean) => {
    clearTimeout(silence);
    if (isAnnounced && tell) coming(null);
    isAnnounced = false;
  };

  async function outcomeOf(known: Known, recording: HandedOffRecording): Promise<string | null> {
    busy = true;
    // The placing takes over what the person sees of it.
    lower(false);
    try {
      if (isStopped || !accepts()) return DESTINATION_CHANGED;
      await place(recording, known.progress);
      known.complete = true;
      return null;
    } catch (error) {
      return (error instanceof Error && error.message) || "Could not add the recording to the project.";
    } finally {
      busy = false;
      known.pending = null;
    }
  }

  const channel = openHandoffChannel(
    recorderHandoffChannelName(key),
    key,
    LONGEST_ID,
    async ({ id, kind, file, title, look, camera, fraction }) => {
      if (isStopped) return;
      if (kind === "withdrawn" && !busy) lower(true);
      // Told before the project is open, so that it never looks as if nothing came.
      if (kind === "coming" && !busy && typeof fraction === "number" && Number.isFinite(fraction)) {
        isAnnounced = true;
        coming(clamp(fraction, 0, 1));
        clearTimeout(silence);
        silence = setTimeout(() => lower(true), COMING_SILENCE_MS);
      }
      if (!accepts()) return;
      if (kind === "offer") channel.post(id, "ready");
      if (kind !== "file") return;
      const refuse = (error: string) => channel.post(id, "done", { error });
      if (!isRecordingFile(file) || typeof title !== "string" || !isLook(look))
        return refuse(NOT_A_RECORDING);
      let known = recordings.get(id);
      if (!known?.complete && !known?.pending) {
        if (busy) return refuse("Another recording is being added. Wait for it to finish, then try again.");
        if (!known && recordings.size >= KNOWN_RECORDINGS) {
          return refuse("Reopen this project before adding more recordings.");
        }
        known ??= { progress: { placed: false }, complete: false, pending: null };
        recordings.set(id, known);
        known.pending = outcomeOf(known, {
          id,
          file,
          title: handedOffTitle(title),
          look: look ?? null,
          camera: cameraOf(camera),
        });
      }
      const error = known.pending ? await known.pending : null;
      if (isStopped) return;
      if (error) refuse(error);
      else channel.post(id, "done", known.progress.cameraLeftOut ? { cameraLeftOut: true } : {});
    },
  );
  return () => {
    isStopped = true;
    lower(true);
    channel.close();
  };
}
