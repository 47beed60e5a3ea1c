import { FOLDER_TYPE, FONT_TYPE, type LiveAssetValue, liveFontId } from "@contracts/live-room";
import { bringFont } from "@document/fonts";
import { type AssetRecord, markAssetsChanged } from "@document/sources";
import {
  type DocumentAsset,
  listRemoteMappings,
  putRemoteMappings,
  readStoredAsset,
  readStoredFolder,
  readStoredFont,
} from "@document/store";
import { type EditorWorld, noneOf, queryEntities } from "@document/world/core";
import { folderWithDescendants, markFoldersChanged } from "@picture/media/import";
import { refreshAssetMedia, refreshAssetTiming } from "@picture/media/shown";
import { serviceOrigin } from "@service/session";
import { pullProjectMedia } from "@service/studio";
import { fillFiles, learnFilePlace, type Refusals } from "../sync/files";

const LIVE_MEDIA_RETRY_DELAYS_MS = [2, 5, 15, 30, 60, 120].map((seconds) => seconds * 1000);
/** So long nobody is told that a file is missing which somebody else adds just now. */
const AWAITED_MS = 60_000;

/** A record without anything by which it could open files of this device. */
function readTravelled(record: LiveAssetValue["record"]): DocumentAsset["record"] {
  const { handle: _handle, directoryHandle: _directory, velkGap: _gap, ...fields } = record;
  const asset = readStoredAsset(fields);
  if (!asset || asset.type === "SEQUENCE") throw new Error("This is no file that can travel.");
  return asset;
}

/** Puts files, folders and fonts of others into the project. `onFile` hears when a file is in its place. */
export function createOthersMedia(world: EditorWorld, onFile: () => void) {
  const { projectId } = world;
  const { queue } = world.store;
  /** What they say of each, by its id. */
  const told = new Map<string, LiveAssetValue>();
  const awaited = new Map<string, number>();
  /** What they have removed because nothing uses it: an undo here may bring back a layer that does. */
  const removed = new Map<string, { asset: AssetRecord; value: LiveAssetValue | undefined }>();
  let downloads = 0;

  function remove(id: string, value: LiveAssetValue | undefined) {
    const asset = world.assets.get(id);
    if (asset) removed.set(id, { asset, value });
    const font = world.fonts.findIndex((one) => liveFontId(one) === id);
    if (font >= 0) {
      const [gone] = world.fonts.splice(font, 1);
      queue.scheduleMedia(world, "fonts", gone!.source);
    } else if (world.folders.delete(id)) {
      queue.scheduleMedia(world, "folders", id);
      markFoldersChanged(world);
    } else if (world.assets.delete(id)) {
      queue.scheduleMedia(world, "assets", id);
      markAssetsChanged(world);
    }
  }

  function putFolder({ type: _type, ...record }: LiveAssetValue["record"]) {
    const folder = readStoredFolder(record);
    if (!folder) throw new Error("This is no folder.");
    const isInside = folder.parentId !== null && folderWithDescendants(world, folder.id).has(folder.parentId);
    world.folders.set(folder.id, isInside ? { ...folder, parentId: null } : folder);
    queue.scheduleMedia(world, "folders", folder.id);
    markFoldersChanged(world);
  }

  async function putFont(record: LiveAssetValue["record"]) {
    const font = readStoredFont(record);
    if (!font) return;
    await bringFont(world, font).catch((error) =>
      console.warn("[velk/live-media] could not load a teammate’s font", error),
    );
  }

  async function putFile(id: string, value: LiveAssetValue, isStale: () => boolean, signal: AbortSignal) {
    const { remote, inline } = value;
    const record = readTravelled(value.record);
    const here = world.assets.get(id);
    const isHere = here && !here.velkGap && here.hash === record.hash;
    const address = remote && {
      ...remote,
      url: remote.url.startsWith("/") ? serviceOrigin() + remote.url : remote.url,
    };
    let asset: AssetRecord;
    if (isHere) asset = { ...record, handle: here.handle } as AssetRecord;
    else {
      const gap = address || inline ? undefined : (value.gap ?? { reason: "pending" });
      const { handles, gaps, remotes } = await pullProjectMedia({
        document: { projectId, assets: [{ record, remote: address, inline, gap }] },
        localAssets: world.assets,
        mappings: await listRemoteMappings(projectId),
        downloadLater: true,
        signal,
      });
      const handle = handles.get(id);
      if (!handle || isStale()) return;
      await putRemoteMappings(remotes);
      // The account may have brought it on another way meanwhile.
      const come = world.assets.get(id);
      const hasCome = come !== undefined && !come.velkGap && come.hash === record.hash;
      const velkGap = hasCome ? undefined : gaps.get(id);
      const place = hasCome ? come.handle : handle;
      asset = { ...record, handle: place, ...(velkGap && { velkGap }) } as AssetRecord;
    }
    if (isStale()) return;
    if (value.gap) awaited.delete(id);
    else if (asset.velkGap && !here?.velkGap) awaited.set(id, Date.now() + AWAITED_MS);
    world.assets.set(id, asset);
    queue.scheduleMedia(world, "assets", id);
    markAssetsChanged(world);
    // Its layers may have come first, and are as long as the sound or film in them.
    if (isHere) refreshAssetTiming(world, id);
    else refreshAssetMedia(world, id);
    onFile();
    if (isHere && address) await learnFilePlace(projectId, asset, address);
    if (asset.velkGap && remote) void download(signal);
  }

  /** Files may still be on their way to the account, or the right to them. */
  async function download(signal: AbortSignal) {
    const mine = ++downloads;
    let failed: Refusals = new Map();
    for (const delayMs of [0, ...LIVE_MEDIA_RETRY_DELAYS_MS]) {
      if (delayMs) await new Promise((go) => setTimeout(go, delayMs));
      // Whatever came since has begun anew, for all of them.
      if (signal.aborted || mine !== downloads) return;
      failed = new Map();
      await fillFiles(world, new Set(), failed, onFile, signal).catch(() => failed.set("", "offline"));
      if (failed.size === 0) return;
    }
    for (const id of failed.keys()) {
      console.warn(`[velk/live-media] gave up downloading ${id} for now; it shows as missing`);
    }
  }

  return {
    told: (id: string) => told.get(id),
    /** Puts files back for everybody that layers show which have come back. */
    returnNeeded(): void {
      if (removed.size === 0) return;
      const { AssetId, Deleted } = world.components;
      for (const eid of queryEntities(world, [AssetId, noneOf(Deleted)])) {
        const id = AssetId[eid]!;
        const { asset, value } = removed.get(id) ?? {};
        if (!asset) continue;
        removed.delete(id);
        if (world.assets.has(id)) continue;
        if (value) told.set(id, value);
        world.assets.set(id, asset);
        queue.scheduleMedia(world, "assets", id);
        refreshAssetMedia(world, id);
        markAssetsChanged(world);
      }
    },
    isAwaited: (id: string) => Date.now() < (awaited.get(id) ?? 0),
    /** Null removes it. `isStale` tells that somebody has changed it again. */
    async put(id: string, value: LiveAssetValue | null, isStale: () => boolean, signal: AbortSignal) {
      const before = told.get(id);
      if (value) told.set(id, value);
      else told.delete(id);
      removed.delete(id);
      if (value === null) remove(id, before);
      else if (value.record.type === FOLDER_TYPE) putFolder(value.record);
      else if (value.record.type === FONT_TYPE) await putFont(value.record);
      else await putFile(id, value, isStale, signal);
    },
  };
}
