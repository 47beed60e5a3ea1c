import type { AssetRecord } from "@document/sources";
import { notePictureChange } from "@document/world/core";
import { registerProjectCacheReset } from "@ground/basics";
import type { PeakPiece } from "./loudness";
import { clearPeakBlocks, readPeakBlock, storePeakBlock } from "./peak-store";
import { joinBytes, readPeaks } from "./peaks";

const BLOCK_SECONDS = 2;
/** Many small readings take their time one after the other, but hardly more together. */
const BLOCKS_AT_ONCE = 64;
const REST_MS = 20_000;

interface Block {
  /** Seconds of the file. */
  start: number;
  end: number;
  /** Its key on disk. */
  id: string;
}

interface BlockIndex {
  initializing: boolean;
  data: Block[];
  /** When to look again for a sound that wasn't there. Clips ask in every frame. */
  restsUntil: number;
}

export interface ClipPeakSample extends Block {
  data: Uint8Array;
  peaksPerSecond: number;
}

export interface ClipPeaks {
  assetId: string;
  samples: ClipPeakSample[];
  start: number;
  end: number;
  /** What the samples were made for. */
  hash: string;
  updating: boolean;
  pendingUpdate: PeakRequest | null;
}

export interface PeakRequest {
  clipEid: number;
  asset: AssetRecord;
  /** Seconds of the file that are in view. */
  start: number;
  end: number;
  peaksPerSecond: number;
}

const indexes = new Map<string, BlockIndex>();
const clips = new Map<number, ClipPeaks>();

/** What can be drawn of a clip's loudness by now. */
export const clipPeaks = (clipEid: number): ClipPeaks | undefined => clips.get(clipEid);

/** Call it whenever a clip is drawn: prepares the loudness of what is in view, in the background. */
export function requestClipPeaks(request: PeakRequest): void {
  // Its file is still to come.
  if (request.asset.velkGap) return;
  const index = indexes.get(request.asset.id);
  if (index?.data.length) void updateClipPeaks(request, index);
  else if (!index || (!index.initializing && performance.now() > index.restsUntil))
    void buildAssetPeakBlocks(request);
}

export async function buildAssetPeakBlocks({ asset }: Pick<PeakRequest, "asset">): Promise<void> {
  const index: BlockIndex = { initializing: true, data: [], restsUntil: 0 };
  indexes.set(asset.id, index);
  notePictureChange();
  let pieces: PeakPiece[] = [];
  let seconds = 0;
  const close = async () => {
    const [first] = pieces;
    if (!first) return;
    const block = { start: first.start, end: pieces.at(-1)!.end, id: `${asset.id}-${first.start}` };
    const data = joinBytes(pieces.map((piece) => piece.data));
    pieces = [];
    seconds = 0;
    await storePeakBlock(block.id, data);
    index.data.push(block);
    // A resting timeline would show it only a second later, and each further one again.
    notePictureChange();
  };
  try {
    for await (const piece of readPeaks(asset)) {
      // The project was closed meanwhile.
      if (indexes.get(asset.id) !== index) return;
      pieces.push(piece);
      seconds += piece.end - piece.start;
      if (seconds > BLOCK_SECONDS) await close();
    }
    await close();
    index.data.sort((a, b) => a.start - b.start);
  } catch (error) {
    console.error("Error initializing peak cache", error);
  } finally {
    index.initializing = false;
    index.restsUntil = performance.now() + REST_MS;
  }
}

/** The range of whole blocks that covers a request, and a text that changes when it must be prepared anew. */
export function coverPeakRange({ asset, start, end, peaksPerSecond }: Omit<PeakRequest, "clipEid">): {
  start: number;
  end: number;
  hash: string;
} {
  const blocks = indexes.get(asset.id)?.data;
  if (!blocks) throw new Error("Stored must be set");
  const at = (time: number) => blocks.find((block) => block.start <= time && time <= block.end);
  const from = (at(Math.max(0, start)) ?? blocks[0])?.start ?? 0;
  const to = (at(Math.min(asset.duration ?? end, end)) ?? blocks.at(-1))?.end ?? 0;
  return { start: from, end: to, hash: `${peaksPerSecond}.${from}.${to}` };
}

export async function updateClipPeaks(request: PeakRequest, index: BlockIndex): Promise<void> {
  const { clipEid, asset, peaksPerSecond } = request;
  let clip = clips.get(clipEid);
  if (clip?.assetId !== asset.id) {
    clip = {
      assetId: asset.id,
      samples: [],
      start: 0,
      end: 0,
      hash: "",
      updating: false,
      pendingUpdate: null,
    };
    clips.set(clipEid, clip);
  }
  if (clip.updating) {
    clip.pendingUpdate = request;
    return;
  }
  const range = coverPeakRange(request);
  if (range.hash === clip.hash) return;
  clip.updating = true;
  try {
    const covered = (block: Block) => block.start >= range.start && block.start <= range.end;
    // While a file is read there is a block more each time: only what is new has to come from the disk.
    const held = new Set(
      clip.samples.filter((sample) => sample.peaksPerSecond === peaksPerSecond).map(({ id }) => id),
    );
    const missing = index.data.filter((block) => covered(block) && !held.has(block.id));
    for (let at = 0; at < missing.length; at += BLOCKS_AT_ONCE) {
      const blocks = missing.slice(at, at + BLOCKS_AT_ONCE);
      const stored = await Promise.all(blocks.map(({ id }) => readPeakBlock(id)));
      if (stored.includes(null)) {
        // Another page emptied the store: the next drawing has the file read again.
        if (indexes.get(asset.id) === index) indexes.delete(asset.id);
        return;
      }
      const read = new Map(
        blocks.map((block, i) => [block.id, reduceBlock(block, stored[i]!, peaksPerSecond)]),
      );
      clip.samples = [...clip.samples.filter(({ id }) => !read.has(id)), ...read.values()];
      clip.samples.sort((a, b) => a.start - b.start);
      notePictureChange();
    }
    clip.samples = clip.samples.filter(covered);
    Object.assign(clip, range);
  } catch (error) {
    console.error("Error updating peak cache", error);
  } finally {
    clip.updating = false;
    notePictureChange();
    const next = clip.pendingUpdate;
    clip.pendingUpdate = null;
    if (next && clips.get(clipEid) === clip) requestClipPeaks(next);
  }
}

const reduceBlock = (block: Block, stored: Uint8Array, peaksPerSecond: number): ClipPeakSample => ({
  ...block,
  data: reducePeaks(stored, Math.ceil((block.end - block.start) * peaksPerSecond)),
  peaksPerSecond,
});

/** The same loudness in another number of values, each the largest of those it stands for. */
function reducePeaks(peaks: Uint8Array, count: number): Uint8Array {
  const reduced = new Uint8Array(count);
  const each = peaks.length / count;
  for (let i = 0; i < count; i++) {
    const end = Math.min(peaks.length, Math.max(Math.floor(i * each) + 1, Math.floor((i + 1) * each)));
    for (let at = Math.floor(i * each); at < end; at++) reduced[i] = Math.max(reduced[i]!, peaks[at]!);
  }
  return reduced;
}

/** For an asset whose file was replaced. */
export function forgetAssetPeaks(assetId: string): void {
  indexes.delete(assetId);
  for (const [eid, clip] of clips) if (clip.assetId === assetId) clips.delete(eid);
}

/** Gives a clip that was made from another, as by a split, what is known of the first. */
export function copyClipPeaks(fromEid: number, toEid: number): void {
  const from = clips.get(fromEid);
  if (!from) return;
  const samples = from.samples.map((sample) => ({ ...sample }));
  clips.set(toEid, { ...from, samples, updating: false, pendingUpdate: null });
}

/** Forgets one clip, or all. */
export function dropClipPeaks(eid?: number): void {
  if (eid === undefined) clips.clear();
  else clips.delete(eid);
}

export function clearPeakCaches(): void {
  indexes.clear();
  clips.clear();
  clearPeakBlocks().catch(() => {});
}
registerProjectCacheReset(clearPeakCaches);
