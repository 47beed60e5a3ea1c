import { ALL_FORMATS, type AudioSampleInit, AudioSampleSink, BlobSource, Input } from "mediabunny";

/** To open a file ahead (without `stream`), to read on from a time, to read on, or to end a stream. */
export type SamplesRequest =
  | { key: string; file: Blob; stream?: undefined }
  | { key: string; file: Blob; stream: number; from: number }
  | { stream: number; from?: undefined; ends: boolean };

/** What follows in a stream; nothing at its end. */
export type SamplesReply = { stream: number; samples: AudioSampleInit[] } | { stream: number; error: string };

/** Enough for a slow page to get along with, few enough to be there soon. */
const BATCH_SECONDS = 0.25;

const scope = self as unknown as {
  onmessage: (event: MessageEvent<SamplesRequest>) => void;
  postMessage(reply: SamplesReply, transfer?: Transferable[]): void;
};
const sinks = new Map<string, Promise<AudioSampleSink>>();
const streams = new Map<number, ReturnType<AudioSampleSink["samples"]>>();

function open(key: string, file: Blob): Promise<AudioSampleSink> {
  let sink = sinks.get(key);
  if (!sink) {
    const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS });
    sink = input.getPrimaryAudioTrack().then((track) => {
      if (!track) throw new Error("Audio track not found");
      return new AudioSampleSink(track);
    });
    sinks.set(key, sink);
  }
  return sink;
}

async function readBatch(stream: number): Promise<AudioSampleInit[]> {
  const batch: AudioSampleInit[] = [];
  for (let seconds = 0; seconds < BATCH_SECONDS; ) {
    const { value: sample } = (await streams.get(stream)?.next()) ?? {};
    if (!sample) break;
    const { numberOfChannels, numberOfFrames, sampleRate, timestamp } = sample;
    const data = new Float32Array(numberOfChannels * numberOfFrames);
    for (let planeIndex = 0; planeIndex < numberOfChannels; planeIndex++) {
      const plane = data.subarray(planeIndex * numberOfFrames, (planeIndex + 1) * numberOfFrames);
      sample.copyTo(plane, { planeIndex, format: "f32-planar" });
    }
    batch.push({ data, format: "f32-planar", numberOfChannels, sampleRate, timestamp });
    seconds += sample.duration;
    sample.close();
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
      streams.set(stream, (await open(request.key, request.file)).samples(request.from));
    } else if (request.ends) {
      void streams.get(stream)?.return();
      streams.delete(stream);
      return;
    }
    const samples = await readBatch(stream);
    scope.postMessage(
      { stream, samples },
      samples.map(({ data }) => (data as Float32Array<ArrayBuffer>).buffer),
    );
  } catch (error) {
    scope.postMessage({ stream, error: String(error) });
  }
};
