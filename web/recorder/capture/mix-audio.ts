/*
 * Joins system and microphone sound into one track by a Web Audio graph, in which each source has
 * its own gain before a shared destination. Closing the result ends the graph, not the source
 * tracks.
 */
import { CaptureError } from "./capture-error";

const MICROPHONE_GAIN = 1.4;
const NOT_STARTED = "Audio mixing could not start. Check your inputs and try again.";

export interface MixedAudio {
  track: MediaStreamTrack | null;
  close(): void;
}

/** One track of all sound; a single source stays as it is. */
export async function mixAudio(
  system: readonly MediaStreamTrack[],
  microphone: readonly MediaStreamTrack[],
  signal?: AbortSignal,
): Promise<MixedAudio> {
  const all = [...system, ...microphone];
  // No track gives null, and one comes back untouched: a lone microphone is not raised by 1.4.
  if (all.length < 2) return { track: all[0] ?? null, close() {} };
  const audio = new AudioContext();
  const close = () => void audio.close().catch(() => {});
  try {
    await audio.resume();
    signal?.throwIfAborted();
    const output = audio.createMediaStreamDestination();
    for (const track of all) {
      const gain = new GainNode(audio, { gain: microphone.includes(track) ? MICROPHONE_GAIN : 1 });
      audio
        .createMediaStreamSource(new MediaStream([track]))
        .connect(gain)
        .connect(output);
    }
    const [track] = output.stream.getAudioTracks();
    if (audio.state !== "running" || !track) throw new CaptureError("audio", NOT_STARTED);
    return { track, close };
  } catch (error) {
    close();
    // An abort keeps its own reason; what the audio API throws becomes a CaptureError.
    if (signal?.aborted || error instanceof CaptureError) throw error;
    throw new CaptureError("audio", NOT_STARTED);
  }
}
