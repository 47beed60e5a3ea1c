/*
 * Opens the screen, the inputs and the sound mix of a recording, and prepares their encoders
 * before it may begin. The screen comes from the native capture, whose pictures stay out of the
 * page's stream, or from the browser's picker, whose track may then be cropped. Each opened part
 * puts its closer on one list, so a failure, a cancel or an abort before the start closes them
 * together. A microphone or camera that fails doesn't stop the opening but is kept as a status,
 * which the caller has to accept at the start. From then on the recording session holds the
 * release.
 */
import { isDesktopApp } from "@ground/page";
import { prepareCamera } from "./camera-recorder";
import { CaptureError, isRefusal, messageOf, stopTracks } from "./capture-error";
import { type CropShare, cropVideoTrack } from "./crop";
import type { CursorRecorder } from "./cursor-recorder";
import { deviceProblem, openCamera, openMicrophone } from "./devices";
import { mixAudio } from "./mix-audio";
import type { NativeScreenCapture } from "./native-capture";
import { prepareNativeRecorder } from "./native-recorder";
import { nextPicture, prepareRecorder } from "./prepared-recorder";
import { type RecordingSession, screenBitRate, startRecording } from "./recording-session";

export interface CaptureOptions {
  systemAudio: boolean;
  microphone: boolean;
  microphoneDeviceId?: string;
  cameraDeviceId?: string | null;
  /** The part of the picture that is recorded. */
  crop?: CropShare | null;
}

export interface InputStatus {
  /**
   * "missing" was asked for and can't be had, "off" was not asked for; only "missing" holds up the
   * start.
   */
  status: "ready" | "missing" | "off";
  message: string;
}
export interface CaptureAudio {
  system: InputStatus;
  microphone: InputStatus;
  /** Only when a camera was asked for. */
  camera?: InputStatus;
}

export interface OpenedCapture {
  /** What the page itself records. */
  stream: MediaStream;
  /**
   * Width and height are those after the crop.
   */
  width: number;
  height: number;
  frameRate: number;
  hasAudio: boolean;
  audio: CaptureAudio;
  /** Told once of the first source that ends, also when that was before; the reason is for the person. */
  onEnded(listener: (reason: string | null) => void): void;
  cancel(): void;
  begin(
    cursor: CursorRecorder | null,
    options: {
      name?: string;
      ownerId: string;
      allowMissingAudio?: boolean;
      /** Takes away what must not be in the film, which begins then. */
      clear?: () => Promise<unknown>;
    },
  ): Promise<RecordingSession>;
}

/**
 * In order of preference, as the first supported one is taken: without H.264 but with VP9 and
 * Opus, it is the third.
 */
export const SCREEN_CODECS = [
  "video/webm;codecs=h264,opus",
  "video/webm;codecs=h264",
  "video/webm;codecs=vp9,opus",
  "video/webm;codecs=vp9",
  "video/webm;codecs=vp8,opus",
  "video/webm",
];

const REQUEST = {
  video: { frameRate: { ideal: 60 }, width: { max: 3840 }, height: { max: 2160 } },
  selfBrowserSurface: "exclude",
  surfaceSwitching: "exclude",
  monitorTypeSurfaces: "include",
};
const NOT_CAPTURED = "The screen could not be captured.";
const SCREEN_GONE = "The recorded screen disconnected, or the recorded window was closed.";
const USUAL_RATE = 30;

export const isCaptureSupported = (): boolean =>
  typeof MediaRecorder !== "undefined" &&
  !!navigator.mediaDevices?.getDisplayMedia &&
  !!navigator.storage?.getDirectory;

export const supportedCodec = (candidates: readonly string[]): string | undefined =>
  candidates.find((type) => MediaRecorder.isTypeSupported(type));

export async function requestDisplay(request: object, refusal: string): Promise<MediaStream> {
  try {
    return await navigator.mediaDevices.getDisplayMedia(request);
  } catch (error) {
    // A refusal by the person gets the caller's sentence, and other failures the general one, so
    // that the two can be told apart by their code.
    throw isRefusal(error) ? new CaptureError("denied", refusal) : new CaptureError("failed", NOT_CAPTURED);
  }
}

/** The size of the track's next picture, else what the track says of itself. */
async function sizeOf(track: MediaStreamTrack): Promise<{ width: number; height: number }> {
  const { width = 0, height = 0 } = track.getSettings();
  // Both sides stay 0 when neither the picture nor the settings give a size; a crop refuses that
  // later.
  return (await nextPicture(track)) ?? { width, height };
}

/**
 * A device that fails gives a status instead of an error. That holds for an abort too, so the
 * caller has to check the signal afterwards.
 */
async function openInput(
  open: (() => Promise<MediaStream>) | null,
  name: string,
): Promise<{ stream: MediaStream | null; status: InputStatus }> {
  if (!open) return { stream: null, status: { status: "off", message: `${name} is off.` } };
  try {
    const stream = await open();
    const label = stream.getTracks()[0]?.label || name;
    return { stream, status: { status: "ready", message: `${label} is connected.` } };
  } catch (error) {
    return { stream: null, status: { status: "missing", message: deviceProblem(error, name) } };
  }
}

function systemStatus(wanted: boolean, given: boolean): InputStatus {
  if (!wanted) return { status: "off", message: "System audio is off." };
  if (given) return { status: "ready", message: "System audio is connected." };
  return {
    status: "missing",
    message:
      "No system audio was shared. Choose a source that offers audio and enable audio in the sharing picker.",
  };
}

/**
 * Opens everything that a recording is made of. Whatever fails leaves nothing open. The screen comes from `openNative`
 * where that can film it, already cropped.
 */
export async function openScreenCapture(
  options: CaptureOptions,
  signal: AbortSignal,
  openNative: ((signal: AbortSignal) => Promise<NativeScreenCapture | null>) | null = null,
): Promise<OpenedCapture> {
  if (!isCaptureSupported()) {
    throw new CaptureError(
      "unsupported",
      "This browser cannot record the screen. Use Chrome, or Velk for desktop.",
    );
  }
  const codec = supportedCodec(SCREEN_CODECS);
  if (!codec) throw new CaptureError("unsupported", "This browser has no screen recording encoder.");

  // Run from front to back. What reads from a source is put in front with unshift, so the screen's
  // encoder is halted first, then the crop is stopped, and only then the sources.
  const closers: (() => void)[] = [];
  const release = () => {
    // Taking the closers out of the list makes a second release do nothing, for example a cancel
    // after an abort.
    for (const close of closers.splice(0)) close();
  };
  try {
    // Null when no native way was given and also when it can't film; in both cases the picker is
    // shown.
    const native = (await openNative?.(signal)) ?? null;
    if (native) closers.push(native.stop);
    else if (openNative) console.info("[recorder] The engine films the screen, with the pointer.");
    signal.throwIfAborted();
    // The native film brings no tracks into the page, so an empty stream lets the steps below run
    // the same way for both.
    const screen = native
      ? new MediaStream()
      : await requestDisplay(
          {
            ...REQUEST,
            audio: options.systemAudio,
            systemAudio: options.systemAudio ? "include" : "exclude",
          },
          "Screen recording was not allowed.",
        );
    closers.push(() => stopTracks(screen));
    // The picker stays open through an abort. The closer is already on the list here, so the throw
    // stops the screen that was just shared.
    signal.throwIfAborted();
    const [source] = screen.getVideoTracks();
    if (!native && source?.readyState !== "live") throw new CaptureError("failed", NOT_CAPTURED);

    const { microphoneDeviceId, cameraDeviceId } = options;
    const microphone = await openInput(
      options.microphone ? () => openMicrophone(microphoneDeviceId, signal) : null,
      "Microphone",
    );
    closers.push(() => stopTracks(microphone.stream));
    const camera = await openInput(
      cameraDeviceId ? () => openCamera(cameraDeviceId, signal) : null,
      "Camera",
    );
    closers.push(() => stopTracks(camera.stream));
    signal.throwIfAborted();

    const systemTracks = options.systemAudio ? screen.getAudioTracks() : [];
    // Sound that came although it was not wanted is stopped, not just left out of the mix.
    if (!options.systemAudio) for (const track of screen.getAudioTracks()) track.stop();
    const microphoneTracks = microphone.stream?.getAudioTracks() ?? [];
    const mixed = await mixAudio(systemTracks, microphoneTracks, signal);
    closers.push(mixed.close);

    let picture: MediaStreamTrack | undefined = source;
    // Without a source there is a native capture, since the check after the picker has thrown
    // otherwise.
    let size = source ? await sizeOf(source) : { width: native!.width, height: native!.height };
    signal.throwIfAborted();
    // A rate of 0 counts as unknown here, just as a missing one does, and becomes 30.
    const frameRate = native?.frameRate ?? (source?.getSettings().frameRate || USUAL_RATE);
    if (source && options.crop) {
      if (!size.width || !size.height) throw new CaptureError("failed", NOT_CAPTURED);
      try {
        const cropped = cropVideoTrack(source, options.crop, size.width, size.height);
        closers.unshift(cropped.stop);
        picture = cropped.track;
        size = { width: cropped.width, height: cropped.height };
      } catch (error) {
        throw new CaptureError("unsupported", messageOf(error, "This area cannot be recorded."));
      }
    }

    const listeners = new Set<(reason: string | null) => void>();
    // Keeps the first end, so that later ones are ignored and a listener added afterwards can
    // still be told. When the screen and then the microphone go, only the screen's reason is
    // heard.
    let end: { reason: string | null } | null = null;
    const ended = (reason: string | null) => {
      if (end) return;
      end = { reason };
      for (const listener of listeners) listener(reason);
    };
    const watch = (track: MediaStreamTrack, reason: string | null) => {
      // A track that has already ended sends no event any more, so its end has to be read from its
      // state.
      if (track.readyState === "ended") ended("A capture source disconnected. Choose your sources again.");
      else track.addEventListener("ended", () => ended(reason));
    };
    // In the application nobody but the system ends it.
    if (source) watch(source, isDesktopApp() ? SCREEN_GONE : null);
    native?.onEnded(() => ended(SCREEN_GONE));
    for (const track of systemTracks) {
      watch(track, "System audio disconnected. Recording stopped to keep the take from losing sound.");
    }
    // The camera is not watched: losing it tells these listeners nothing.
    for (const track of microphoneTracks) {
      watch(track, "The microphone disconnected. Recording stopped to keep the take from losing sound.");
    }

    const audio: CaptureAudio = {
      system: systemStatus(options.systemAudio, systemTracks.length > 0),
      microphone: microphone.status,
      ...(cameraDeviceId && { camera: camera.status }),
    };
    // With a native capture there is no picture here, so the stream holds the mixed sound or
    // nothing.
    const stream = new MediaStream([picture, mixed.track].filter((track) => !!track));
    const person = camera.stream?.getVideoTracks()[0];
    // Not awaited yet, so the camera gets ready while the screen's encoder does. Its closer is
    // listed before the next wait; should that fail, the camera's encoder is still halted once it
    // is there.
    const preparing = person && prepareCamera(person);
    closers.unshift(() => void preparing?.then((prepared) => prepared?.encoder.halt()));
    // The native recorder gets pictures that are already encoded, so it needs only the sound
    // track, neither codec nor bit rate.
    const encoder = native
      ? await prepareNativeRecorder(native, mixed.track)
      : await prepareRecorder(stream, codec, screenBitRate(size.width, size.height, frameRate));
    closers.unshift(encoder.halt);
    const preparedCamera = (await preparing) ?? null;
    signal.throwIfAborted();
    let begun = false;
    // After the start an abort no longer releases everything, but it still stops the microphone
    // and camera, whose openers listen to the same signal.
    signal.addEventListener("abort", () => !begun && release(), { once: true });
    return {
      stream,
      ...size,
      frameRate,
      hasAudio: mixed.track !== null,
      audio,
      onEnded(listener) {
        listeners.add(listener);
        if (end) listener(end.reason);
      },
      cancel: release,
      async begin(cursor, { name, ownerId, allowMissingAudio, clear }) {
        if (begun) throw new CaptureError("failed", "The capture was already started.");
        // Goes through every status, so a missing camera has to be accepted with allowMissingAudio
        // as well.
        const isMissing = Object.values(audio).some(({ status }) => status === "missing");
        if (isMissing && !allowMissingAudio) {
          throw new CaptureError("audio", "Confirm which audio to record before starting.");
        }
        if (end) {
          throw new CaptureError(
            "failed",
            "A capture source disconnected before the recording started. Choose your sources again.",
          );
        }
        // Set only after the checks, so a start refused for a missing input can be tried again
        // with allowMissingAudio. From here on a second call throws.
        begun = true;
        return startRecording({
          stream,
          encoder,
          ...size,
          camera: preparedCamera,
          cursor,
          ...(name && { name }),
          ownerId,
          pointerApart: native !== null,
          clear,
          release,
        });
      },
    };
  } catch (error) {
    // Every throw since the first opening ends here, with the closers listed so far; the error
    // goes on unchanged.
    release();
    throw error;
  }
}
