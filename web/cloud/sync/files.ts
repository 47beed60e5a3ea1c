import { type AssetRecord, showWhileAwaited } from "@document/sources";
import {
  type DocumentAsset,
  type DocumentSnapshot,
  getRemoteMapping,
  getSyncState,
  isSameJson,
  listRemoteMappings,
  type ProjectDocument,
  putRemoteMapping,
  type RemoteMapping,
  TEXT_ASSETS,
  updateSyncState,
} from "@document/store";
import type { EditorWorld } from "@document/world/core";
import {
  isOwnFile,
  saveAssetRecord,
  updateAssetRecords,
  writeRestoredMediaFile,
} from "@picture/media/import";
import { downloadMediaFile, restoreGeneratedMedia, signMediaUrls, uploadProjectAsset } from "@service/studio";
import { roomLink } from "../live/state";

/** Files on their way, so many of how many. */
/** `percent` is that of large files on their way, which take long. */
export type FileProgress = (done: number, total: number, percent?: number) => void;

const FILES_AT_ONCE = 3;
/** These come with the document, or stay where they are. */
const CARRIED: ReadonlySet<string> = new Set([...TEXT_ASSETS, "SEQUENCE"]);

/** Why files aren't in the account, by asset; those that may be tried again at any time are not among them. */
export type Refusals = Map<string, string>;

/** Media whose files are here, and not in the account as a saved document tells it. */
const listWaiting = (
  assets: ReadonlyMap<string, AssetRecord>,
  { document }: DocumentSnapshot,
  refused: Refusals,
): AssetRecord[] =>
  document.assets.flatMap(({ record, remote, inline, gap }) => {
    const asset = assets.get(record.id);
    const isHere = asset && !asset.velkGap && gap && gap.reason !== "sequence";
    return isHere && !remote && !inline && !refused.has(asset.id) ? [asset] : [];
  });

/**
 * Notes how many files the other devices can't find by a saved document. A page that closes meanwhile leaves them to the
 * next one.
 */
export async function noteWaitingFiles(
  assets: ReadonlyMap<string, AssetRecord>,
  saved: DocumentSnapshot,
  refused: Refusals,
): Promise<void> {
  const { length } = listWaiting(assets, saved, refused);
  await updateSyncState(saved.document.projectId, { waitingFiles: length || undefined });
}

/**
 * Puts the files of a saved document into the account. `left` are to be tried again later, `hasNews` tells that other
 * devices should hear what became of them.
 */
export async function uploadFiles(
  assets: ReadonlyMap<string, AssetRecord>,
  saved: DocumentSnapshot,
  refused: Refusals,
  onProgress: FileProgress,
  signal: AbortSignal,
): Promise<{ hasNews: boolean; left: number }> {
  const { document } = saved;
  const waiting = listWaiting(assets, saved, refused);
  const told = (await getSyncState(document.projectId))?.refusedFiles ?? {};
  const reasons = { ...told };
  let uploaded = 0;
  let left = waiting.length;
  let mayGoOn = true;
  for (let at = 0; at < waiting.length && mayGoOn && !signal.aborted; at += FILES_AT_ONCE) {
    onProgress(at, waiting.length);
    const batch = waiting.slice(at, at + FILES_AT_ONCE);
    const shares = new Map<string, number>();
    const takeShare = (assetId: string) => (share: number) => {
      shares.set(assetId, share);
      const sum = [...shares.values()].reduce((before, one) => before + one, 0);
      onProgress(at, waiting.length, Math.floor((100 * sum) / shares.size));
    };
    for (const answer of await Promise.all(
      batch.map((asset) => uploadProjectAsset(document.projectId, asset, signal, takeShare(asset.id))),
    )) {
      if (!answer.ok && answer.reason === "pending") {
        mayGoOn = false;
        continue;
      }
      left--;
      if (answer.ok) {
        uploaded++;
        delete reasons[answer.assetId];
      } else {
        refused.set(answer.assetId, answer.reason);
        reasons[answer.assetId] = answer.reason;
      }
    }
  }
  const areNew = !isSameJson(told, reasons);
  if (areNew) await updateSyncState(document.projectId, { refusedFiles: reasons });
  return { hasNews: uploaded > 0 || areNew, left };
}

/** Notes where the account has a file that is here already, unless that is known. */
export async function learnFilePlace(
  projectId: string,
  { id: assetId, hash: sourceHash, handle }: AssetRecord,
  { url, key, bytes: cloudBytes }: NonNullable<DocumentAsset["remote"]>,
): Promise<void> {
  const known = await getRemoteMapping(projectId, assetId);
  if (known?.sourceHash === sourceHash) return;
  const file = await handle?.getFile().catch(() => null);
  if (!file) return;
  const [bytes, sourceModified] = [file.size, file.lastModified];
  await putRemoteMapping({
    ...{ projectId, assetId, url, key, sourceHash, bytes, sourceModified },
    ...(cloudBytes !== undefined && { cloudBytes }),
  });
}

/** Takes over why files are missing that this project waits for, as the device that has them tells it. */
export async function takeOverReasons(world: EditorWorld, { assets }: ProjectDocument): Promise<void> {
  const changed = assets.flatMap(({ record, remote, gap }) => {
    const asset = world.assets.get(record.id);
    if (!asset?.velkGap || remote || !gap || asset.velkGap.reason === gap.reason) return [];
    return [{ id: asset.id, velkGap: gap }];
  });
  await updateAssetRecords(world, changed);
}

const CHECKED_AT_ONCE = 50;

/** Media whose files this device has lost or damaged. */
export async function findDamagedFiles(world: EditorWorld): Promise<Set<string>> {
  const isDamaged = async ({ handle, size }: AssetRecord) => {
    try {
      // A file of the person's own is theirs to change.
      return (await handle.getFile()).size !== size && (await isOwnFile(handle));
    } catch (error) {
      return error instanceof DOMException && error.name === "NotFoundError";
    }
  };
  const assets = [...world.assets.values()].filter(
    ({ type, size, velkGap }) => !velkGap && size > 0 && !CARRIED.has(type),
  );
  const damaged = new Set<string>();
  for (let at = 0; at < assets.length; at += CHECKED_AT_ONCE) {
    const some = assets.slice(at, at + CHECKED_AT_ONCE);
    const answers = await Promise.all(some.map(isDamaged));
    for (const [i, { id }] of some.entries()) if (answers[i]) damaged.add(id);
  }
  return damaged;
}

/** Files on their way here. Several ask for the same ones, and a second copy would be written over one that is read. */
const coming = new WeakMap<EditorWorld, Map<string, Promise<void>>>();

/** Does something about a file once nobody else does. */
async function oneAtATime(world: EditorWorld, assetId: string, work: () => Promise<void>): Promise<void> {
  const running = coming.get(world) ?? new Map<string, Promise<void>>();
  coming.set(world, running);
  // What fails there is told to whoever asked for it.
  while (running.has(assetId)) await running.get(assetId)!.catch(() => {});
  const mine = work().finally(() => running.delete(assetId));
  running.set(assetId, mine);
  return mine;
}

/** Puts a file in the place of one that is missing. The record stays the same on every device. */
async function putFile(
  world: EditorWorld,
  assetId: string,
  file: Blob,
  damaged: Set<string>,
  signal: AbortSignal,
  /** How large the account's copy is said to be, where that isn't the record's size. */
  cloudBytes?: number,
): Promise<void> {
  const asset = world.assets.get(assetId);
  if (!asset || signal.aborted) return;
  if (!asset.velkGap && !damaged.has(assetId)) return;
  const { size, lastModified } = asset;
  const isExpected = file.size === size || (asset.velkGap && (!size || file.size === cloudBytes));
  if (!isExpected) throw new Error("The account has another file.");
  await writeRestoredMediaFile(world, asset, file, (to, record) =>
    saveAssetRecord(to, { ...record, size, lastModified }),
  );
  damaged.delete(assetId);
}

/** Smaller files are here as soon as their pictures would be. */
const WORTH_A_PICTURE_BYTES = 200_000;

/** Media whose small pictures were asked for. Each file that somebody adds begins anew for all that are lacking. */
const pictured = new WeakSet<AssetRecord>();

/** Shows the small pictures that the account has of films and photos, until those are here. */
async function showMeanwhile(
  world: EditorWorld,
  places: readonly RemoteMapping[],
  urls: ReadonlyMap<string, string>,
  signal: AbortSignal,
): Promise<void> {
  for (const { assetId, key } of places) {
    const asset = world.assets.get(assetId);
    const address = urls.get(key);
    if (signal.aborted) return;
    if (!address || !asset?.velkGap || asset.size < WORTH_A_PICTURE_BYTES) continue;
    if ((asset.type !== "VIDEO" && asset.type !== "IMAGE") || pictured.has(asset)) continue;
    pictured.add(asset);
    const small = new URL(address);
    small.searchParams.set("small", "true");
    try {
      const picture = await createImageBitmap(await downloadMediaFile(small.href, signal));
      showWhileAwaited(world, assetId, picture);
    } catch (error) {
      // It has none, or one that can't be read: the file itself is on its way. Without an answer nobody knows.
      if (!(error as { status?: number }).status) pictured.delete(asset);
    }
  }
}

/** Brings the files here that the project lacks on this device and the account has. */
export async function fillFiles(
  world: EditorWorld,
  damaged: Set<string>,
  failed: Refusals,
  onProgress: FileProgress,
  signal: AbortSignal,
  /** Where they are read from; by default by the right of whoever is signed in. */
  sign: (keys: string[]) => Promise<ReadonlyMap<string, string>> = (keys) => signMediaUrls(keys, { signal }),
): Promise<void> {
  const lacking = [...world.assets.values()].filter(
    ({ id, velkGap }) => (velkGap || damaged.has(id)) && !failed.has(id),
  );
  if (lacking.length === 0) return;
  const mappings = await listRemoteMappings(world.projectId);
  // A file that was replaced has its new record before anybody knows where the new one lies.
  const isPlaceOf = ({ id, hash }: AssetRecord) => mappings.get(id)?.sourceHash === hash;
  const places = lacking.filter(isPlaceOf).map(({ id }) => mappings.get(id)!);
  if (places.length === 0) return;
  const urls = await sign(places.map(({ key }) => key));
  const fill = async ({ assetId, key, url, sourceHash, cloudBytes }: RemoteMapping) => {
    try {
      if (!world.assets.get(assetId)?.velkGap && !damaged.has(assetId)) return;
      const address = key.startsWith("public/") ? url : urls.get(key);
      if (!address) throw new Error("The account doesn't give this file out.");
      const file = await downloadMediaFile(address, signal);
      // Replaced while the former one came.
      if (world.assets.get(assetId)?.hash !== sourceHash) return;
      await putFile(world, assetId, file, damaged, signal, cloudBytes);
    } catch (error) {
      if (signal.aborted) return;
      console.warn("[velk/cloud] a file could not be loaded", assetId, error);
      failed.set(assetId, "download_failed");
    }
  };
  let done = 0;
  const waiting = places.values();
  const fillSome = async () => {
    for (const place of waiting) {
      if (signal.aborted) return;
      await oneAtATime(world, place.assetId, () => fill(place));
      onProgress(++done, places.length);
    }
  };
  onProgress(0, places.length);
  void showMeanwhile(world, places, urls, signal);
  await Promise.all(Array.from({ length: FILES_AT_ONCE }, fillSome));
}

/** Brings a generated file back from where it was made. Rejects with a sentence when it can't be had. */
export async function restoreGeneratedFile(
  world: EditorWorld,
  assetId: string,
  damaged: Set<string>,
  signal: AbortSignal,
): Promise<void> {
  await oneAtATime(world, assetId, async () => {
    const asset = world.assets.get(assetId);
    if (!asset?.generationId) return;
    const file = await restoreGeneratedMedia(asset.generationId, asset, signal);
    // The person may have put another file in its place before that one was lost.
    if (file.size !== asset.size)
      throw new Error("Another file had taken its place. Choose that one instead.");
    await putFile(world, assetId, file, damaged, signal);
  });
}

/** Does so for all that the account lacks. `tried` notes those that can't be had. */
export async function restoreGeneratedFiles(
  world: EditorWorld,
  damaged: Set<string>,
  tried: Set<string>,
  signal: AbortSignal,
): Promise<void> {
  for (const { id, generationId, velkGap } of [...world.assets.values()]) {
    if (!generationId || tried.has(id) || !(velkGap || damaged.has(id))) continue;
    // A teammate has just made it. Only they could ask for it, and it is on its way.
    if (roomLink().isAwaited(id)) continue;
    tried.add(id);
    await restoreGeneratedFile(world, id, damaged, signal).catch((error) => {
      signal.throwIfAborted();
      console.warn("[velk/cloud] generated media could not be restored", id, error);
    });
  }
}
