import { type AssetRecord, readAssetFile } from "@document/sources";
import { registerProjectCacheReset } from "@ground/basics";
import type { AudioSample } from "mediabunny";
import type { PeakPiece } from "./loudness";
import type { Kind, SamplesReply, SamplesRequest, Wanted } from "./samples.worker";

interface Thread {
  worker: Worker;
  /** How many streams it reads. */
  streams: number;
  waiting: Map<number, { resolve(batch: Wanted[Kind][]): void; reject(error: Error): void }>;
}
/** Decoding keeps one busy: a second one reads loudness while the first has something to read. */
let threads: Thread[] = [];
let lastStream = 0;

function startThread(): Thread {
  const worker = new Worker(new URL("./samples.worker.ts", import.meta.url), { type: "module" });
  const waiting: Thread["waiting"] = new Map();
  worker.onmessage = ({ data: reply }: MessageEvent<SamplesReply>) => {
    const reader = waiting.get(reply.stream);
    waiting.delete(reply.stream);
    if ("error" in reply) reader?.reject(new Error(reply.error));
    else reader?.resolve(reply.batch);
  };
  worker.onerror = ({ message }) => {
    for (const { reject } of waiting.values()) reject(new Error(message));
    stopThread(thread);
  };
  const thread: Thread = { worker, streams: 0, waiting };
  threads.push(thread);
  return thread;
}

/** For whoever still reads from it, the sound ends. */
function stopThread(thread: Thread) {
  thread.worker.terminate();
  for (const { resolve } of thread.waiting.values()) resolve([]);
  threads = threads.filter((other) => other !== thread);
}
registerProjectCacheReset(() => threads.forEach(stopThread));

function threadFor(kind: Kind): Thread {
  const first = threads[0] ?? startThread();
  if (kind === "samples" || first.streams === 0) return first;
  const second = threads[1] ?? startThread();
  return second.streams < first.streams ? second : first;
}

/** What is asked of an asset to read its sound; recordings that are in no project yet have it, too. */
type SoundFile = Pick<AssetRecord, "id" | "name" | "handle">;

async function fileOf(asset: SoundFile) {
  const file = await readAssetFile(asset);
  // A file that took another's place is read anew.
  return { file, key: `${asset.id} ${file.size} ${file.lastModified}` };
}

/** Opens the asset's file, so that its sound comes at once when it is read. */
export async function prepareSamples(asset: AssetRecord): Promise<void> {
  const source = await fileOf(asset);
  threadFor("samples").worker.postMessage(source satisfies SamplesRequest);
}

/**
 * What is between two times of the asset's file. It is decoded on a thread of its own: compressed sound comes in
 * fifty pieces a second, and a page that is busy drawing takes hardly one between two frames.
 */
async function* readFile<K extends Kind>(
  asset: SoundFile,
  kind: K,
  from: number,
  to: number,
): AsyncGenerator<Wanted[K], void> {
  const source = await fileOf(asset);
  const stream = ++lastStream;
  const thread = threadFor(kind);
  const { worker, waiting } = thread;
  const ask = (request: SamplesRequest) => {
    const answer = new Promise<Wanted[Kind][]>((resolve, reject) => {
      if (!threads.includes(thread)) return resolve([]);
      waiting.set(stream, { resolve, reject });
      worker.postMessage(request);
    });
    // It may come when nobody reads any more.
    answer.catch(() => {});
    return answer as Promise<Wanted[K][]>;
  };
  thread.streams++;
  try {
    let next = ask({ ...source, stream, kind, from, to });
    for (let batch = await next; batch.length > 0; batch = await next) {
      next = ask({ stream, ends: false });
      yield* batch;
    }
  } finally {
    thread.streams--;
    waiting.delete(stream);
    worker.postMessage({ stream, ends: true } satisfies SamplesRequest);
  }
}

/** The asset's sound from a time of its file on. */
export async function* readSamples(asset: AssetRecord, from: number): AsyncGenerator<AudioSample, void> {
  const { AudioSample } = await import("mediabunny");
  for await (const sample of readFile(asset, "samples", from, Number.POSITIVE_INFINITY)) {
    yield new AudioSample(sample);
  }
}

/** How loud it is between two times of its file. */
export const readPeakPieces = (asset: SoundFile, from: number, to: number): AsyncGenerator<PeakPiece, void> =>
  readFile(asset, "peaks", from, to);
