import {
  FOLDER_TYPE,
  FONT_TYPE,
  LIVE_MEDIA_INLINE_MAX,
  type LiveAssetValue,
  liveFontId,
  parseLiveAssetValue,
  storedFilePath,
} from "@contracts/live-room";
import { currentUser, serviceOrigin } from "@engine/cloud";
import { pullProjectMedia, shareTeamMedia } from "@engine/cloud/studio";
import { createFolderTree, folderWithDescendants, markFoldersChanged } from "@engine/media/import";
import { type AssetRecord, assetsRevision, markAssetsChanged } from "@engine/media/source";
import { refreshAssetMedia, refreshAssetTiming } from "@engine/render/media";
import {
  type DocumentAsset,
  getSyncState,
  listRemoteMappings,
  putRemoteMappings,
  type RemoteMapping,
  readProgramText,
  readStoredAsset,
  readStoredFolder,
  readStoredFont,
  remoteMappingMatches,
  TEXT_ASSETS,
} from "@engine/store";
import { bringFont } from "@engine/text/fonts";
import type { EditorWorld, FontRecord, MediaFolder } from "@engine/world/core";
import { createEffect, createRoot, on } from "solid-js";
import { fillFiles, learnFilePlace, type Refusals } from "../sync/files";
import type { LiveAssets } from "./engine-host";

const LIVE_MEDIA_DEBOUNCE_MS = 150;
const LIVE_MEDIA_SHARE_BACKOFF_MS = 10_000;
const SHARED_AT_ONCE = 100;
const LIVE_MEDIA_RETRY_DELAYS_MS = [2, 5, 15, 30, 60, 120].map((seconds) => seconds * 1000);
/** So long nobody is told that a file is missing which somebody else adds just now. */
const AWAITED_MS = 60_000;

interface Listener {
  /** The media were looked at for the first time. */
  onReady(): void;
  onChanged(): void;
  /** A file from somebody else is in its place. */
  onFile(): void;
}

type Remote = NonNullable<LiveAssetValue["remote"]>;

const remoteOf = ({ url, key, cloudBytes, bytes }: RemoteMapping): Remote => ({
  url: url.startsWith("https://") ? url : storedFilePath(key),
  key,
  bytes: cloudBytes ?? bytes,
});

const folderValue = (folder: MediaFolder): LiveAssetValue => ({ record: { ...folder, type: FOLDER_TYPE } });

const fontValue = ({ source, family, weight, style }: FontRecord): LiveAssetValue => ({
  record: {
    id: liveFontId({ source, weight }),
    type: FONT_TYPE,
    ...{ family, source },
    ...(weight && { weight }),
    ...(typeof style === "number" && { style }),
  },
});

/** A record without anything by which it could open files of this device. */
function readTravelled(record: LiveAssetValue["record"]): DocumentAsset["record"] {
  const { handle: _handle, directoryHandle: _directory, velkGap: _gap, ...fields } = record;
  const asset = readStoredAsset(fields);
  if (!asset || asset.type === "SEQUENCE") throw new Error("This is no file that can travel.");
  return asset;
}

/** Gives everybody in the room the project's files, folders and fonts, and puts those of the others in their place. */
export function createLiveMediaShare(world: EditorWorld, { onReady, onChanged, onFile }: Listener) {
  const { projectId } = world;
  const { queue } = world.store;
  const shared = new Set<string>();
  /** Where others say that files lie which this device can't place itself. */
  const told = new Map<string, LiveAssetValue>();
  const awaited = new Map<string, number>();
  const turns = new Map<string, { count: number; last: Promise<void> }>();
  let values: ReadonlyMap<string, LiveAssetValue> | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isRunning = false;
  let isWanted = false;
  let mayShareFrom = 0;
  let downloads = 0;
  let closing: AbortController | null = null;
  let stopWatching = () => {};

  async function describe(
    asset: AssetRecord,
    mapping: RemoteMapping | undefined,
    refusal: string | undefined,
  ): Promise<LiveAssetValue> {
    const { handle: _handle, directoryHandle: _directory, velkGap, ...record } = asset;
    if (mapping && (await remoteMappingMatches(asset, mapping))) return { record, remote: remoteOf(mapping) };
    const known = told.get(asset.id);
    if (known && known.record.hash === asset.hash && (known.remote || velkGap)) return { ...known, record };
    if (!velkGap && refusal) return { record, gap: { reason: refusal } };
    if (!TEXT_ASSETS.has(asset.type) || velkGap) return { record };
    const text = await readProgramText(asset);
    return text && text.length <= LIVE_MEDIA_INLINE_MAX ? { record, inline: { text } } : { record };
  }

  /** Keys that the others may not read yet. */
  const listUnshared = (all: Iterable<LiveAssetValue>) => {
    const own = `users/${currentUser()?.id}/`;
    const keys = Array.from(all, ({ remote }) => remote?.key ?? "");
    return new Set(keys.filter((key) => key.startsWith(own) && !shared.has(key)));
  };

  async function share(keys: readonly string[], signal: AbortSignal) {
    if (keys.length === 0 || Date.now() < mayShareFrom) return;
    try {
      for (let at = 0; at < keys.length; at += SHARED_AT_ONCE) {
        for (const key of await shareTeamMedia(projectId, keys.slice(at, at + SHARED_AT_ONCE), signal)) {
          shared.add(key);
        }
      }
      if (keys.some((key) => shared.has(key))) refreshSoon();
    } catch (error) {
      if (signal.aborted) return;
      console.warn("[velk/live-media] could not share new files with the team yet", error);
      mayShareFrom = Date.now() + LIVE_MEDIA_SHARE_BACKOFF_MS;
      setTimeout(refreshSoon, LIVE_MEDIA_SHARE_BACKOFF_MS);
    }
  }

  async function refresh() {
    if (!closing) return;
    const { signal } = closing;
    if (isRunning) {
      isWanted = true;
      return;
    }
    isRunning = true;
    try {
      const mappings = await listRemoteMappings(projectId);
      const { refusedFiles = {} } = (await getSyncState(projectId)) ?? {};
      const next = new Map<string, LiveAssetValue>();
      for (const asset of world.assets.values()) {
        // A folder of pictures lies on one device only.
        if (asset.type === "SEQUENCE") continue;
        next.set(asset.id, await describe(asset, mappings.get(asset.id), refusedFiles[asset.id]));
      }
      for (const folder of world.folders.values()) next.set(folder.id, folderValue(folder));
      for (const font of world.fonts) {
        const value = fontValue(font);
        next.set(value.record.id, value);
      }
      if (signal.aborted) return;
      const unshared = listUnshared(next.values());
      for (const [id, value] of next) {
        const { remote: _remote, ...rest } = value;
        if (unshared.has(value.remote?.key ?? "")) next.set(id, rest);
        // What the others would refuse would take everything beside it along.
        if (!parseLiveAssetValue(id, value)) next.delete(id);
      }
      const isFirst = values === null;
      values = next;
      if (isFirst) onReady();
      else onChanged();
      void share([...unshared], signal);
    } catch (error) {
      if (!signal.aborted) console.warn("[velk/live-media] could not read the project’s files", error);
    } finally {
      isRunning = false;
      if (isWanted) refreshSoon();
      isWanted = false;
    }
  }
  function refreshSoon() {
    if (!closing) return;
    clearTimeout(timer);
    timer = setTimeout(() => void refresh(), LIVE_MEDIA_DEBOUNCE_MS);
  }

  function remove(id: string) {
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
      const velkGap = gaps.get(id);
      asset = { ...record, handle, ...(velkGap && { velkGap }) } as AssetRecord;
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
    get values() {
      return values;
    },
    apply(id: string, value: LiveAssetValue | null) {
      const turn = turns.get(id) ?? { count: 0, last: Promise.resolve() };
      turns.set(id, turn);
      const mine = ++turn.count;
      const signal = closing?.signal ?? AbortSignal.abort();
      const isStale = () => turn.count !== mine || signal.aborted;
      turn.last = turn.last
        .then(async () => {
          if (isStale()) return;
          if (value) told.set(id, value);
          else told.delete(id);
          if (value === null) remove(id);
          else if (value.record.type === FOLDER_TYPE) putFolder(value.record);
          else if (value.record.type === FONT_TYPE) await putFont(value.record);
          else await putFile(id, value, isStale, signal);
        })
        .catch((error) => {
          if (!isStale()) console.warn("[velk/live-media] could not put a teammate’s file in place", error);
        });
      return turn.last;
    },
    start() {
      if (closing) return;
      closing = new AbortController();
      stopWatching = createRoot((dispose) => {
        const folders = createFolderTree(world);
        createEffect(on([() => assetsRevision(world), folders.all], refreshSoon));
        return dispose;
      });
      void refresh();
    },
    stop() {
      closing?.abort();
      closing = null;
      values = null;
      clearTimeout(timer);
      stopWatching();
    },
    refreshSoon,
    isAwaited: (id: string) => Date.now() < (awaited.get(id) ?? 0),
  } satisfies LiveAssets & Record<string, unknown>;
}
