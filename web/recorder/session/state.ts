import type { RecorderArea, RecorderAvailability, RecorderSource } from "@contracts/recorder";
import type { RecorderPhase } from "@contracts/recorder-overlay";
import type { RecordingEdit } from "@templates/families/recording/edit";
import type { CaptureAudio, InputDevice } from "../capture";
import type { TakeRecord } from "../takes";

export interface ProjectChoice {
  id: string;
  name: string;
}

/** Where a take or a screenshot goes: "new", "ask", or a project. */
export interface StudioTarget {
  target: string;
  project: ProjectChoice | null;
}

/** All that the recorder's page and bars show of a person's recording. */
export interface RecorderState {
  /** "editing" while a finished take is open. */
  phase: RecorderPhase | "editing";
  desktop: RecorderAvailability | null;
  /** The desktop process has answered, or is no longer waited for. */
  ready: boolean;
  sources: RecorderSource[];
  sourceId: string | null;
  area: RecorderArea | null;
  systemAudio: boolean;
  /** "off", "on" for the default one, or a device. */
  microphone: string;
  camera: string;
  /** Whether the person tries the microphone out, and why they can't. */
  microphoneTest:
    | { status: "idle" }
    | { status: "listening"; label: string }
    | { status: "error"; message: string };
  microphones: InputDevice[];
  cameras: InputDevice[];
  mode: "video" | "image";
  studioTarget: string;
  projects: ProjectChoice[];
  barOpen: boolean;
  picking: boolean;
  capturingImage: boolean;
  countdown: number;
  elapsedMs: number;
  paused: boolean;
  shortcut: string | null;
  audio: CaptureAudio | null;
  /** The camera that records; it may have been unplugged since. */
  cameraInUse: InputDevice | null;
  takes: TakeRecord[];
  document: RecordingEdit | null;
  /** A take that was begun from the bar and has to reach a project. */
  barTake: ({ id: string } & StudioTarget) | null;
  barShot: ({ file: File; title: string } & StudioTarget) | null;
  /** A deletion or the way to a project is under way. */
  busy: boolean;
  /** Of the film that is being prepared; null without one. */
  renderFraction: number | null;
  /** The open take's film is ready, and only has to reach a project. */
  isRendered: boolean;
  error: string | null;
  /** Why a recording has ended by itself, until the person has read it. */
  endedBecause: string | null;
}

export const FIRST_STATE: RecorderState = {
  phase: "idle",
  desktop: null,
  ready: false,
  sources: [],
  sourceId: null,
  area: null,
  systemAudio: false,
  microphone: "off",
  camera: "off",
  microphoneTest: { status: "idle" },
  microphones: [],
  cameras: [],
  mode: "video",
  studioTarget: "new",
  projects: [],
  barOpen: false,
  picking: false,
  capturingImage: false,
  countdown: 0,
  elapsedMs: 0,
  paused: false,
  shortcut: null,
  audio: null,
  cameraInUse: null,
  takes: [],
  document: null,
  barTake: null,
  barShot: null,
  busy: false,
  renderFraction: null,
  isRendered: false,
  error: null,
  endedBecause: null,
};
