/*
 * Builds a map, by id, of what the room may know about a project's files, folders and fonts. Each
 * refresh reads the world and the stored upload state, makes a new map, puts it in place of the
 * old one and tells the listener. Keys of the own account are first held back and sent to the
 * service to be shared, and a later refresh adds them. A refresh needs the session's signal, and a
 * listing that is finished after its end is dropped.
 */
import {
  FOLDER_TYPE,
  FONT_TYPE,
  LIVE_MEDIA_INLINE_MAX,
  type LiveAssetValue,
  liveFontId,
  parseLiveAssetValue,
  storedFilePath,
} from "@contracts/live-room";
import type { AssetRecord } from "@document/sources";
import {
  getSyncState,
  listRemoteMappings,
  type RemoteMapping,
  readAssetText,
  TEXT_ASSETS,
  uploadMatchesAsset,
} from "@document/store";
import type { EditorWorld, FontRecord, MediaFolder } from "@document/world/core";
import { currentUser } from "@service/session";
import { shareTeamMedia } from "@service/studio";

const LIVE_MEDIA_DEBOUNCE_MS = 150;
const LIVE_MEDIA_SHARE_BACKOFF_MS = 10_000;
/**
 * Of 250 keys, three requests take 100, 100 and 50.
 */
const SHARED_AT_ONCE = 100;

type Remote = NonNullable<LiveAssetValue["remote"]>;

const remoteOf = ({ url, key, cloudBytes, bytes }: RemoteMapping): Remote => ({
  url: url.startsWith("https://") ? url : storedFilePath(key),
  key,
  bytes: cloudBytes ?? bytes,
});

const folderValue = (folder: MediaFolder): LiveAssetValue => ({ record: { ...folder, type: FOLDER_TYPE } });

/**
 * A `style` of 0 is a value and has to stay, so its type is tested, while an empty `weight` is
 * left out.
 */
const fontValue = ({ source, family, weight, style }: FontRecord): LiveAssetValue => ({
  record: {
    id: liveFontId({ source, weight }),
    type: FONT_TYPE,
    ...{ family, source },
    ...(weight && { weight }),
    ...(typeof style === "number" && { style }),
  },
});

interface Around {
  /** Ends with the session in the room; null while there is none. */
  signal(): AbortSignal | null;
  /** What others say of a file, such as where it lies when this device can't place it itself. */
  told(assetId: string): LiveAssetValue | undefined;
  /** The media were looked at for the first time. */
  onReady(): void;
  /**
   * Comes after each later listing, even if nothing in it differs.
   */
  onChanged(): void;
}

/** Lists the project's files, folders and fonts as everybody in the room may have them. */
export function createMediaList(world: EditorWorld, { signal: signalNow, told, onReady, onChanged }: Around) {
  const { projectId } = world;
  /** Keys that the others may read. */
  const shared = new Set<string>();
  // Null until the first listing is done and again after `clear`, which is how `refresh` chooses
  // between `onReady` and `onChanged`.
  let values: ReadonlyMap<string, LiveAssetValue> | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isRunning = false;
  let isWanted = false;
  let mayShareFrom = 0;

  async function describe(
    asset: AssetRecord,
    mapping: RemoteMapping | undefined,
    refusal: string | undefined,
  ): Promise<LiveAssetValue> {
    // Handles mean something on this device only, so they never go into the record.
    const { handle: _handle, directoryHandle: _directory, velkGap, ...record } = asset;
    if (mapping && (await uploadMatchesAsset(asset, mapping))) return { record, remote: remoteOf(mapping) };
    const known = told(asset.id);
    // What others said counts only for the same content, and only if it says where the file lies
    // or the file is lacking here.
    if (known && known.record.hash === asset.hash && (known.remote || velkGap)) return { ...known, record };
    if (!velkGap && refusal) return { record, gap: { reason: refusal } };
    if (!TEXT_ASSETS.has(asset.type) || velkGap) return { record };
    const text = await readAssetText(asset);
    return text && text.length <= LIVE_MEDIA_INLINE_MAX ? { record, inline: { text } } : { record };
  }

  /** Keys that the others may not read yet. */
  const listUnshared = (all: Iterable<LiveAssetValue>) => {
    // For the account `ada`, a new `users/ada/a.png` is held back, while `users/mira/b.png`
    // passes.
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
      // Without this condition, keys that the service leaves out would make refresh and request
      // follow each other endlessly.
      if (keys.some((key) => shared.has(key))) refreshSoon();
    } catch (error) {
      if (signal.aborted) return;
      console.warn("[velk/live-media] could not share new files with the team yet", error);
      mayShareFrom = Date.now() + LIVE_MEDIA_SHARE_BACKOFF_MS;
      setTimeout(refreshSoon, LIVE_MEDIA_SHARE_BACKOFF_MS);
    }
  }

  async function refresh() {
    const signal = signalNow();
    if (!signal) return;
    if (isRunning) {
      // One run at a time: the wish is kept, and the end of the run starts another, with whatever
      // signal holds by then.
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
      // `clear` has emptied the values by now, and a late listing would fill them again.
      if (signal.aborted) return;
      const unshared = listUnshared(next.values());
      for (const [id, value] of next) {
        const { remote: _remote, ...rest } = value;
        // The file is listed without its address for now, so the others learn of it before they
        // can load it.
        if (unshared.has(value.remote?.key ?? "")) next.set(id, rest);
        // What the others would refuse would take everything beside it along.
        if (parseLiveAssetValue(id, value)) continue;
        // Left out, it would pass for removed.
        const before = values?.get(id);
        if (before) next.set(id, before);
        else next.delete(id);
      }
      const isFirst = values === null;
      values = next;
      if (isFirst) onReady();
      else onChanged();
      // Not awaited, so a slow request doesn't hold up the next refresh; `share` deals with its
      // own errors.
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
    if (!signalNow()) return;
    clearTimeout(timer);
    timer = setTimeout(() => void refresh(), LIVE_MEDIA_DEBOUNCE_MS);
  }

  return {
    get values() {
      return values;
    },
    refresh,
    refreshSoon,
    // Doesn't stop a refresh that is under way, so the signal must be aborted first. Shared keys
    // stay known and aren't asked for again.
    clear(): void {
      values = null;
      clearTimeout(timer);
    },
  };
}
