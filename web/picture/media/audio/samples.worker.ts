import { openMediaInput } from "@document/sources/container";
import type { AudioSample, AudioSampleInit, InputAudioTrack } from "mediabunny";
import { type PeakPiece, samplePeaks } from "./loudness";
import { readTimedSamples } from "./timed-samples";

/** What is read of a sound: its samples, or only how loud they are. */
export interface Wanted {
  samples: AudioSampleInit;
  peaks: PeakPiece;
}
export type Kind = keyof Wanted;

/** To open a file ahead (without `stream`), to read it between two times, to read on, or to end a stream. */
export type SamplesRequest =
  | { key: string; file: Blob; stream?: undefined }
  | { key: string; file: Blob; stream: number; kind: Kind; from: number; to: number }
  | { stream: number; from?: undefined; ends: boolean };

/** What follows in a stream; nothing at its end. */
export type SamplesReply = { stream: number; batch: Wanted[Kind][] } | { stream: number; error: string };

/** Enough for a slow page to get along with, few enough to be there soon. */
const BATCH_SECONDS: Record<Kind, number> = { samples: 0.25, peaks: 8 };

const scope = self as unknown as {
  onmessage: (event: MessageEvent<SamplesRequest>) => void;
  postMessage(reply: SamplesReply, transfer?: Transferable[]): void;
};
const tracks = new Map<string, Promise<InputAudioTrack>>();
interface Stream {
  kind: Kind;
  samples: ReturnType<typeof readTimedSamples>;
  /** What will be asked for next: a busy page takes its time to ask. */
  ahead?: Promise<Wanted[Kind][]>;
}
const streams = new Map<number, Stream>();

function open(key: string, file: Blob): Promise<InputAudioTrack> {
  let track = tracks.get(key);
  if (!track) {
    track = openMediaInput(file).then(async (input) => {
      const found = await input.getPrimaryAudioTrack();
      if (!found) throw new Error("Audio track not found");
      return found;
    });
    tracks.set(key, track);
    // Its disk may be there again later.
    track.catch(() => tracks.delete(key));
  }
  return track;
}

function copySamples(sample: AudioSample): AudioSampleInit {
  const { numberOfChannels, numberOfFrames, sampleRate, timestamp } = sample;
  const data = new Float32Array(numberOfChannels * numberOfFrames);
  for (let planeIndex = 0; planeIndex < numberOfChannels; planeIndex++) {
    const plane = data.subarray(planeIndex * numberOfFrames, (planeIndex + 1) * numberOfFrames);
    sample.copyTo(plane, { planeIndex, format: "f32-planar" });
  }
  return { data, format: "f32-planar", numberOfChannels, sampleRate, timestamp };
}

const read: { [kind in Kind]: (sample: AudioSample) => Wanted[kind] } = {
  samples: copySamples,
  peaks: (sample) => ({
    start: sample.timestamp,
    end: sample.timestamp + sample.duration,
    data: samplePeaks(sample),
  }),
};

async function readBatch(source: Stream): Promise<Wanted[Kind][]> {
  const batch: Wanted[Kind][] = [];
  for (let seconds = 0; seconds < BATCH_SECONDS[source.kind]; ) {
    const { value: sample } = await source.samples.next();
    if (!sample) break;
    batch.push(read[source.kind](sample));
    seconds += sample.duration;
    sample.close();
  }
  return batch;
}

async function nextBatch(source: Stream | undefined): Promise<Wanted[Kind][]> {
  if (!source) return [];
  const batch = await (source.ahead ?? readBatch(source));
  // Whoever plays may be elsewhere in a moment; who measures loudness reads on.
  if (source.kind === "peaks" && batch.length > 0) {
    source.ahead = readBatch(source);
    source.ahead.catch(() => {});
  }
  return batch;
}

scope.onmessage = async ({ data: request }) => {
  const { stream } = request;
  if (stream === undefined) {
    // Whoever reads from it hears of what is wrong.
    open(request.key, request.file).catch(() => {});
    return;
  }
  try {
    if (request.from !== undefined) {
      const { key, file, kind, from, to } = request;
      streams.set(stream, { kind, samples: readTimedSamples(await open(key, file), from, to) });
    } else if (request.ends) {
      void streams.get(stream)?.samples.return();
      streams.delete(stream);
      return;
    }
    const batch = await nextBatch(streams.get(stream));
    scope.postMessage(
      { stream, batch },
      batch.map(({ data }) => (data as Uint8Array<ArrayBuffer>).buffer),
    );
  } catch (error) {
    scope.postMessage({ stream, error: String(error) });
  }
};
