import type { HandedOffRecording } from "@ground/page";
import type { RecordingEdit } from "@templates/families/recording/edit";
import type { ProjectChoice, RecorderState } from "./state";

/** A project that waits for a recording. */
export interface Destination {
  projectId: string;
  progress(fraction: number): void;
  /** Answers whether the camera's film is missing there. */
  deliver(recording: HandedOffRecording): Promise<{ cameraLeftOut: boolean }>;
  withdraw(): void;
}

export interface SessionHost {
  /** The person's projects, the last used first. */
  projects(signal: AbortSignal): Promise<ProjectChoice[]>;
  openDestination(takeId: string, project: ProjectChoice | null): Promise<Destination>;
  trackRecorderEvent(event: string, properties: Record<string, unknown>): void;
}

/** What the parts of a session share. */
export interface SessionCore {
  readonly ownerId: string;
  readonly host: SessionHost;
  readonly state: RecorderState;
  /** Shows a change, over the screen too. Nothing happens once the session is over. */
  set(patch: Partial<RecorderState>): void;
  /** Resolves once the windows over the screen show the state. */
  pushOverlay(): Promise<unknown>;
  setDocument(document: RecordingEdit | null): void;
  /** Tells the person what went wrong. */
  fail(error: string, more?: Partial<RecorderState>): void;
  isOver(): boolean;
}
