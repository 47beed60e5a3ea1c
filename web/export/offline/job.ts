import type { FilmCopy, SoundBlock } from "@canvas/offline";
import type { EditorWorld } from "@document/world/core";
import type { ExportConfig } from "@export/settings";
import type { FileTarget } from "@export/targets";
import type { ExportFrameRange, SceneGround } from "./range";

export interface ExportProgressSample {
  /** Frames in all, and frames done. */
  total: number;
  progress: number;
  /** The estimated time left; infinite while it can't be told. */
  remaining: { milliseconds: number };
  phase: "encoding" | "finalizing";
  /** Shows the frame being encoded. */
  preview: CanvasImageSource | null;
}

export type ExportResult<Data = unknown> =
  { type: "success"; data: Data } | { type: "error"; error: Error } | { type: "canceled" };

/** One export, set up and ready to run once. */
export interface ExportJob<Data = unknown> {
  render(): Promise<ExportResult<Data>>;
  /** Ends the export before its next frame. */
  cancel(): void;
}

/** Takes the finished frames in place of an encoder and a file. */
export interface FrameSink {
  start(film: {
    width: number;
    height: number;
    frameRate: number;
    totalFrames: number;
    alpha: boolean;
  }): Promise<void> | void;
  add(frame: OffscreenCanvasRenderingContext2D, index: number): Promise<void> | void;
  /** Takes the sound, too; without it the export is silent. */
  addSound?(block: SoundBlock): Promise<void> | void;
  /** What it returns is the data of the export. */
  finish(): Promise<unknown> | unknown;
  cancel(): Promise<void> | void;
}

/** A scene as it was when its export began, with all that its film depends on. */
export interface SceneFilm {
  copy: FilmCopy;
  /** Sides of the scene, in its own units. */
  width: number;
  height: number;
  range: ExportFrameRange;
  ground: SceneGround;
}

export interface SceneExportOptions extends ExportConfig {
  scene: number;
  /** Where the file goes; without it the result holds the file. */
  target?: FileTarget | null;
  onProgress?: (sample: ExportProgressSample) => void;
  /** Ends an export that is still being set up: that then fails. Later `cancel` does. */
  signal?: AbortSignal;
  velkFrameSink?: FrameSink;
  /** Renders this again, whatever has become of the scene meanwhile. */
  film?: SceneFilm;
}

/** Every way of exporting a scene: as a film, as a GIF, by an external encoder. Fails when it can't be set up. */
export type ExportEncoderFactory = (world: EditorWorld, options: SceneExportOptions) => Promise<ExportJob>;

export const asError = (thrown: unknown): Error =>
  thrown instanceof Error ? thrown : new Error("Unknown error");
