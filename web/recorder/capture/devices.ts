import { stopTracks } from "./capture-error";

export interface InputDevice {
  id: string;
  label: string;
}

const FULL_SCALE_DB = 60;
const METER_MS = 100;
const METER_SAMPLES = 2048;
const DISCONNECTED = "The microphone disconnected. Choose an input and test again.";

/** Ends with the signal, also when the device answers only afterwards. */
async function openDevice(constraints: MediaStreamConstraints, signal?: AbortSignal): Promise<MediaStream> {
  signal?.throwIfAborted();
  const stream = await navigator.mediaDevices.getUserMedia(constraints);
  if (signal?.aborted) {
    stopTracks(stream);
    signal.throwIfAborted();
  }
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

async function listDevices(kind: MediaDeviceKind, name: string): Promise<InputDevice[]> {
  const devices = (await navigator.mediaDevices?.enumerateDevices().catch(() => [])) ?? [];
  return devices
    .filter((device) => device.kind === kind && device.deviceId && device.deviceId !== "default")
    .map(({ deviceId, label }, index) => ({ id: deviceId, label: label || `${name} ${index + 1}` }));
}

export const listMicrophones = () => listDevices("audioinput", "Microphone");
export const listCameras = () => listDevices("videoinput", "Camera");

/** The loudness of some samples, from silence at 60 dB below the loudest to 1. */
export function microphoneLevel(samples: Float32Array): number {
  let sum = 0;
  for (const sample of samples) sum += sample * sample;
  const level = Math.sqrt(sum / Math.max(1, samples.length));
  return level ? Math.min(1, Math.max(0, (20 * Math.log10(level) + FULL_SCALE_DB) / FULL_SCALE_DB)) : 0;
}

export type MicrophoneTest =
  | { status: "idle" }
  | { status: "listening"; label: string; level: number }
  | { status: "error"; message: string };

/** Reports how loud the microphone is until the signal ends it. */
export async function testMicrophone(
  deviceId: string | undefined,
  signal: AbortSignal,
  report: (test: MicrophoneTest) => void,
): Promise<void> {
  const complain = (message: string) => !signal.aborted && report({ status: "error", message });
  let audio: AudioContext | undefined;
  let stream: MediaStream | undefined;
  const end = () => {
    stopTracks(stream);
    void audio?.close().catch(() => {});
  };
  try {
    stream = await openMicrophone(deviceId, signal);
    const [track] = stream.getAudioTracks();
    audio = new AudioContext();
    await audio.resume();
    if (audio.state !== "running") throw new Error("The microphone test could not start. Try again.");
    const analyser = new AnalyserNode(audio, { fftSize: METER_SAMPLES });
    audio.createMediaStreamSource(stream).connect(analyser);
    const samples = new Float32Array(METER_SAMPLES);
    const meter = setInterval(() => {
      analyser.getFloatTimeDomainData(samples);
      const level = microphoneLevel(samples);
      report({ status: "listening", label: track!.label || "Selected microphone", level });
    }, METER_MS);
    const stop = () => {
      clearInterval(meter);
      end();
    };
    signal.addEventListener("abort", stop, { once: true });
    track!.addEventListener("ended", () => {
      stop();
      complain(DISCONNECTED);
    });
  } catch (error) {
    end();
    complain(error instanceof Error ? error.message : DISCONNECTED);
  }
}
