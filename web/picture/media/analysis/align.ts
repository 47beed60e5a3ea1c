import { type AssetRecord, loadPrimaryAudioTrack } from "@document/sources";
import type { AlignReply, AlignRequest } from "./align.worker";
import type { Alignment } from "./align-envelopes";
import { readAudioEnvelope } from "./loudness";

const PER_SECOND = 50;
const BEGINNING_SECONDS = 120;
const MIDDLE_SECONDS = 60;
/** Of shorter ones, too little would be left out. */
const LONG_SECONDS = 360;
const MOST_DRIFT_SECONDS = 1;

/** On a thread of its own: recordings of an hour would hold the page. */
async function alignElsewhere(request: AlignRequest): Promise<Alignment> {
  const worker = new Worker(new URL("./align.worker.ts", import.meta.url), { type: "module" });
  try {
    const reply = await new Promise<AlignReply>((answered, failed) => {
      worker.onmessage = ({ data }: MessageEvent<AlignReply>) => answered(data);
      worker.onerror = ({ message }) => failed(new Error(message));
      worker.postMessage(request);
    });
    if ("error" in reply) throw new Error(reply.error);
    return reply;
  } finally {
    worker.terminate();
  }
}

async function alignStretches(
  [a, fromA]: [AssetRecord, number],
  [b, fromB]: [AssetRecord, number],
  seconds = Number.POSITIVE_INFINITY,
): Promise<Alignment> {
  const [first, second] = await Promise.all([
    readAudioEnvelope(a, PER_SECOND, fromA, fromA + seconds),
    readAudioEnvelope(b, PER_SECOND, fromB, fromB + seconds),
  ]);
  if (!first.length || !second.length)
    throw new Error("No reliable alignment found: an asset has no decodable audio.");
  return alignElsewhere({ a: first, b: second, perSecond: PER_SECOND });
}

/**
 * Long recordings of one moment mostly begin soon after each other. Then their beginnings tell how far they are
 * apart, and the middle of what they share whether that holds: clocks drift, and shows have the same opening. Null
 * where either isn't sure.
 */
async function alignLongOnes(a: AssetRecord, b: AssetRecord): Promise<Alignment | null> {
  const [lengthOfA, lengthOfB] = [a.duration ?? 0, b.duration ?? 0];
  if (Math.min(lengthOfA, lengthOfB) < LONG_SECONDS) return null;
  const { offsetSeconds: apart, isSure } = await alignStretches([a, 0], [b, 0], BEGINNING_SECONDS);
  if (!isSure) return null;
  const middle = (Math.max(0, -apart) + Math.min(lengthOfA, lengthOfB - apart) - MIDDLE_SECONDS) / 2;
  const later = await alignStretches([a, middle], [b, middle + apart], MIDDLE_SECONDS);
  if (!later.isSure || Math.abs(later.offsetSeconds) > MOST_DRIFT_SECONDS) return null;
  return { ...later, offsetSeconds: apart + later.offsetSeconds };
}

/** Lines two recordings of the same sound up by how loud they are. */
export async function alignAudioClips(a: AssetRecord, b: AssetRecord): Promise<Alignment> {
  for (const asset of [a, b]) {
    if (!(await loadPrimaryAudioTrack(asset)))
      throw new Error(`Asset ${asset.id} has no audio track to sync.`);
  }
  // What fails there may be told by the whole.
  const quick = await alignLongOnes(a, b).catch(() => null);
  return quick ?? alignStretches([a, 0], [b, 0]);
}
