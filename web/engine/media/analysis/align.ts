/*
 * Works out how two recordings line up from their loudness envelopes. Both envelopes are read side
 * by side at one shared rate, then compared in a worker that lives for this one request. A missing
 * audio track, an empty envelope or an error in the worker rejects the whole call.
 */
import { type AssetRecord, loadPrimaryAudioTrack } from "@engine/media/source";
import type { AlignReply, AlignRequest } from "./align.worker";
import type { Alignment } from "./align-envelopes";
import { readAudioEnvelope } from "./loudness";

/**
 * The envelope reader and the worker must get the same rate, or the worker would misjudge the time
 * between values.
 */
const PER_SECOND = 50;

/** On a thread of its own: recordings of an hour would hold the page. */
async function alignElsewhere(request: AlignRequest): Promise<Alignment> {
  const worker = new Worker(new URL("./align.worker.ts", import.meta.url), { type: "module" });
  try {
    const reply = await new Promise<AlignReply>((answered, failed) => {
      worker.onmessage = ({ data }: MessageEvent<AlignReply>) => answered(data);
      // Errors that the worker does not catch arrive here; those it reports itself come as a reply
      // with an error field.
      worker.onerror = ({ message }) => failed(new Error(message));
      worker.postMessage(request);
    });
    if ("error" in reply) throw new Error(reply.error);
    return reply;
  } finally {
    // Runs after success and failure alike, so no thread is left behind.
    worker.terminate();
  }
}

/** Lines two recordings of the same sound up by how loud they are. */
export async function alignAudioClips(a: AssetRecord, b: AssetRecord): Promise<Alignment> {
  const envelopes = [a, b].map(async (asset) => {
    if (!(await loadPrimaryAudioTrack(asset)))
      throw new Error(`Asset ${asset.id} has no audio track to sync.`);
    return readAudioEnvelope(asset, PER_SECOND);
  });
  const [first, second] = await Promise.all(envelopes);
  if (!first?.length || !second?.length)
    throw new Error("No reliable alignment found: an asset has no decodable audio.");
  return alignElsewhere({ a: first, b: second, perSecond: PER_SECOND });
}
