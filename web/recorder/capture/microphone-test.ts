import { clamp, pause } from "@ground/basics";
import { stopTracks } from "./capture-error";
import { deviceProblem, openMicrophone } from "./devices";

const METER_MS = 100;
const SAMPLES = 2048;
const QUIETEST_DB = 60;
const STARTS_MS = 2000;

export type MicrophoneTest =
  { status: "listening"; label: string; level: number } | { status: "error"; message: string };

/** How loud it is, from 0 at -60 dB to 1 at 0 dB. */
export function microphoneLevel(samples: Float32Array): number {
  const power = samples.reduce((sum, sample) => sum + sample ** 2, 0) / samples.length;
  return power && clamp((10 * Math.log10(power) + QUIETEST_DB) / QUIETEST_DB, 0, 1);
}

/** Tells how loud the microphone is until the signal ends it; nothing is kept of what it hears. */
export async function testMicrophone(
  deviceId: string | undefined,
  signal: AbortSignal,
  /** Hears no more before it has settled. */
  report: (test: MicrophoneTest) => unknown,
): Promise<void> {
  let stream: MediaStream | null = null;
  let audio: AudioContext | null = null;
  try {
    stream = await openMicrophone(deviceId, signal);
    const [track] = stream.getAudioTracks();
    audio = new AudioContext();
    // Where it may not run, it never answers.
    await Promise.race([audio.resume(), pause(STARTS_MS)]);
    if (audio.state !== "running") throw new Error("The microphone test could not start. Try again.");
    const analyser = new AnalyserNode(audio, { fftSize: SAMPLES });
    audio.createMediaStreamSource(stream).connect(analyser);
    const samples = new Float32Array(SAMPLES);
    while (!signal.aborted) {
      if (track?.readyState !== "live") {
        throw new Error("The microphone disconnected. Choose an input and test again.");
      }
      analyser.getFloatTimeDomainData(samples);
      const label = track.label || "Selected microphone";
      await report({ status: "listening", label, level: microphoneLevel(samples) });
      await pause(METER_MS);
    }
  } catch (error) {
    if (!signal.aborted) report({ status: "error", message: deviceProblem(error, "Microphone") });
  } finally {
    stopTracks(stream);
    await audio?.close();
  }
}
