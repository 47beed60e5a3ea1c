import type { RecordingEdit } from "@templates/families/recording/edit";

export type RenderCode = "failed" | "unsupported" | "audio" | "cancelled" | "storage";

/** Why a take can't be rendered, in a sentence for the person. */
export class RenderError extends Error {
  override name = "RenderError";
  constructor(
    readonly code: RenderCode,
    message: string,
  ) {
    super(message);
  }
}

export interface TakeCodec {
  container: "mp4" | "webm";
  video: "avc" | "vp9";
  audio: "aac" | "opus" | null;
}

export interface RenderedTake {
  name: string;
  size: number;
  extension: "mp4" | "webm";
  mimeType: "video/mp4" | "video/webm";
  codec: TakeCodec;
  width: number;
  height: number;
  durationMs: number;
}

export interface RenderJob {
  document: RecordingEdit;
  file: Blob;
  background: Blob | null;
  /** Where the film goes takes no larger ones: a long film gets fewer bits a second. */
  mostBytes?: number | undefined;
}

/** What the page tells the worker that renders. */
export type RenderRequest = { type: "cancel"; id: string } | ({ type: "render"; id: string } & RenderJob);

export type RenderAnswer =
  | { type: "progress"; id: string; fraction: number }
  | ({ type: "done"; id: string } & RenderedTake)
  | { type: "error"; id: string; code: RenderCode; message: string };
