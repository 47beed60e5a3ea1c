// What the desktop process does for a recording. Outside the application nothing happens, and nothing fails.
import { MAIN_CHANNELS, type MainAnswer, type MainQuestion, type MainRequest } from "@contracts/channels";
import {
  type CursorSample,
  type NativeCaptureStart,
  RECORDER_BRIDGE_VERSION,
  type RecorderArea,
  type RecorderAvailability,
  type RecorderSource,
} from "@contracts/recorder";
import type { RecorderActionEvent, RecorderOverlay, RecorderOverlayKind } from "@contracts/recorder-overlay";
import { mainBridgeClient } from "@ground/desktop";

/** On a busy machine the desktop process needs seconds for an answer. */
const ANSWER_MS = 20_000;
const C = MAIN_CHANNELS;

async function ask<Channel extends MainRequest, Otherwise>(
  channel: Channel,
  otherwise: Otherwise,
  ...data: MainQuestion<Channel>
): Promise<NonNullable<MainAnswer<Channel>> | Otherwise> {
  try {
    return (await mainBridgeClient.call(channel, ...data)) ?? otherwise;
  } catch {
    return otherwise;
  }
}

/** Null unless this application can record the screen for this page. */
export async function recorderAvailability(): Promise<RecorderAvailability | null> {
  const late = new Promise<null>((done) => setTimeout(done, ANSWER_MS, null));
  const answer = await Promise.race([ask(C.RECORDER_AVAILABLE, null), late]);
  return answer?.available === true && answer.version === RECORDER_BRIDGE_VERSION ? answer : null;
}

/** Throws what went wrong. */
export const listCaptureSources = async (): Promise<RecorderSource[]> =>
  (await mainBridgeClient.call(C.RECORDER_SOURCES)).sources;

/** What the page's next picture of a screen shows. Throws when it can't be had. */
export const selectCaptureSource = async (id: string | null, audio: boolean): Promise<RecorderArea | null> =>
  (await mainBridgeClient.call(C.RECORDER_SELECT, { id, audio })).bounds;

export const startNativeCapture = (token: string, area: RecorderArea | null): Promise<NativeCaptureStart> =>
  ask(C.RECORDER_NATIVE_START, { started: false }, { token, area });

export const stopNativeCapture = (token: string): Promise<unknown> =>
  ask(C.RECORDER_NATIVE_STOP, null, { token });

export const onNativeCaptureEnded = (heard: (ended: { token: string }) => void): (() => void) =>
  mainBridgeClient.handle(C.RECORDER_NATIVE_ENDED, heard);

export const showRecorderOverlay = async (state: RecorderOverlay): Promise<RecorderOverlayKind> =>
  (await ask(C.RECORDER_OVERLAY, { shown: "none" as const }, state)).shown;

/** False once nobody sees it. */
export const showMicrophoneLevel = async (level: number): Promise<boolean> =>
  (await ask(C.RECORDER_MICROPHONE_LEVEL, { shown: false }, { level })).shown;

export const armRecorderShortcut = async (enabled: boolean): Promise<string | null> =>
  (await ask(C.RECORDER_SHORTCUT, { accelerator: null }, { enabled })).accelerator;

export const onRecorderAction = (heard: (event: RecorderActionEvent) => void): (() => void) =>
  mainBridgeClient.handle(C.RECORDER_ACTION, heard);

export const onCursorSamples = (heard: (samples: CursorSample[]) => void): (() => void) =>
  mainBridgeClient.handle(C.RECORDER_CURSOR, ({ samples }) => heard(samples));

export const followCursor = (on: boolean): Promise<unknown> =>
  ask(on ? C.RECORDER_CURSOR_START : C.RECORDER_CURSOR_STOP, null);
