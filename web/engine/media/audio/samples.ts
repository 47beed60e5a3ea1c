import { registerProjectCacheReset } from "@engine/basics";
import { type AssetRecord, readAssetFile } from "@engine/media/source";
import type { AudioSample, AudioSampleInit } from "mediabunny";
import type { SamplesReply, SamplesRequest } from "./samples.worker";

interface Thread {
  worker: Worker;
  waiting: Map<number, { resolve(samples: AudioSampleInit[]): void; reject(error: Error): void }>;
}
let thread: Thread | null = null;
let lastStream = 0;

function startThread(): Thread {
  const worker = new Worker(new URL("./samples.worker.ts", import.meta.url), { type: "module" });
  const waiting: Thread["waiting"] = new Map();
  worker.onmessage = ({ data: reply }: MessageEvent<SamplesReply>) => {
    const reader = waiting.get(reply.stream);
    waiting.delete(reply.stream);
    if ("error" in reply) reader?.reject(new Error(reply.error));
    else reader?.resolve(reply.samples);
  };
  worker.onerror = ({ message }) => {
    stopThread();
    for (const { reject } of waiting.values()) reject(new Error(message));
  };
  return { worker, waiting };
}

function stopThread() {
  thread?.worker.terminate();
  thread = null;
}
registerProjectCacheReset(stopThread);

async function fileOf(asset: AssetRecord) {
  const file = await readAssetFile(asset);
  // A file that took another's place is read anew.
  return { file, key: `${asset.id} ${file.size} ${file.lastModified}` };
}

/** Opens the asset's file, so that its sound comes at once when it is read. */
export async function prepareSamples(asset: AssetRecord): Promise<void> {
  const source = await fileOf(asset);
  thread ??= startThread();
  thread.worker.postMessage(source satisfies SamplesRequest);
}

/**
 * The asset's sound from a time of its file on. It is decoded on a thread of its own: compressed sound comes in
 * fifty pieces a second, and a page that is busy drawing takes hardly one between two frames.
 */
export async function* readSamples(asset: AssetRecord, from: number): AsyncGenerator<AudioSample, void> {
  const { AudioSample } = await import("mediabunny");
  const source = await fileOf(asset);
  const stream = ++lastStream;
  const { worker, waiting } = (thread ??= startThread());
  const ask = (request: SamplesRequest) => {
    const answer = new Promise<AudioSampleInit[]>((resolve, reject) =>
      waiting.set(stream, { resolve, reject }),
    );
    // It may come when nobody reads any more.
    answer.catch(() => {});
    worker.postMessage(request);
    return answer;
  };
  try {
    let next = ask({ ...source, stream, from });
    for (let batch = await next; batch.length > 0; batch = await next) {
      next = ask({ stream, ends: false });
      for (const sample of batch) yield new AudioSample(sample);
    }
  } finally {
    waiting.delete(stream);
    worker.postMessage({ stream, ends: true } satisfies SamplesRequest);
  }
}
