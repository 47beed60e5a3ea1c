/*
 * Opens a microphone or camera through the browser's media API, lists the ones to choose from, and
 * puts a failure into words. Both openers go through one helper that ties the stream to an abort
 * signal, and they hand it on only when its first track is live; otherwise they stop it and throw.
 */
import { messageOf, stopTracks } from "./capture-error";

export interface InputDevice {
  id: string;
  label: string;
}

/** Ends with the signal, also when the device answers only afterwards. */
async function openDevice(constraints: MediaStreamConstraints, signal?: AbortSignal): Promise<MediaStream> {
  signal?.throwIfAborted();
  const stream = await navigator.mediaDevices.getUserMedia(constraints);
  // The wait for the device can't be cut short, so an abort during it is noticed only here.
  // Without the stop the device would stay on, as nobody else gets this stream.
  if (signal?.aborted) {
    stopTracks(stream);
    signal.throwIfAborted();
  }
  // Covers an abort after the stream was handed over. When no abort comes, stopping the tracks is
  // up to the caller.
  signal?.addEventListener("abort", () => stopTracks(stream), { once: true });
  return stream;
}

const isLive = (track: MediaStreamTrack | undefined) => track?.readyState === "live";

export async function openMicrophone(deviceId?: string, signal?: AbortSignal): Promise<MediaStream> {
  if (!navigator.mediaDevices?.getUserMedia) {
    throw new Error("Microphone capture is unavailable in this browser.");
  }
  const stream = await openDevice(
    {
      audio: {
        echoCancellation: true,
        noiseSuppression: true,
        autoGainControl: true,
        ...(deviceId && { deviceId: { exact: deviceId } }),
      },
    },
    signal,
  );
  if (isLive(stream.getAudioTracks()[0])) return stream;
  stopTracks(stream);
  throw new Error("The microphone returned no audio. Choose another input and try again.");
}

export async function openCamera(deviceId: string, signal?: AbortSignal): Promise<MediaStream> {
  if (!navigator.mediaDevices?.getUserMedia) throw new Error("Camera capture is unavailable here.");
  const stream = await openDevice(
    {
      video: {
        deviceId: { exact: deviceId },
        width: { ideal: 1920 },
        height: { ideal: 1080 },
        frameRate: { ideal: 30 },
      },
    },
    signal,
  );
  if (isLive(stream.getVideoTracks()[0])) return stream;
  stopTracks(stream);
  throw new Error("The camera sent no picture. Choose another camera and try again.");
}

/** Why a device can't be had, in a sentence for the person. */
export function deviceProblem(error: unknown, name: string): string {
  switch ((error as Partial<Error> | null)?.name) {
    case "NotFoundError":
    case "OverconstrainedError":
      return `The ${name.toLowerCase()} is not connected.`;
    case "NotAllowedError":
      return `The ${name.toLowerCase()} was not allowed.`;
    case "NotReadableError":
      return `The ${name.toLowerCase()} is used by another program.`;
    default:
      return messageOf(error, `${name} is off.`);
  }
}

async function listDevices(kind: MediaDeviceKind, name: string): Promise<InputDevice[]> {
  // Empty where the page has no media devices or the listing fails, so choosing a device never
  // throws.
  const devices = (await navigator.mediaDevices?.enumerateDevices().catch(() => [])) ?? [];
  // Unnamed devices are numbered after the filter: two cameras without labels become "Camera 1"
  // and "Camera 2".
  return devices
    .filter((device) => device.kind === kind && device.deviceId && device.deviceId !== "default")
    .map(({ deviceId, label }, index) => ({ id: deviceId, label: label || `${name} ${index + 1}` }));
}

export const listMicrophones = () => listDevices("audioinput", "Microphone");
export const listCameras = () => listDevices("videoinput", "Camera");
