import {
  clipsOfAsset,
  followMediaLength,
  keepUndoInTurn,
  loadTranscriptWords,
  spokenSpan,
} from "@document/clips";
import { type AssetRecord, extensionForMimeType } from "@document/sources";
import { getRemoteMapping, putRemoteMapping } from "@document/store";
import { type EditorWorld, hasComponent, setComponent } from "@document/world/core";
import { templates } from "@document/world/templates";
import { DesktopFileHandle, openFilePicker } from "@ground/desktop";
import { notices } from "@ground/page";
import { refreshAssetMedia } from "../shown";
import { isOwnFile, storeAssetFile, writeFile } from "./files";
import { detectMimeType } from "./mime";
import { normalizeImportedFile } from "./normalize";
import { probeMediaFile } from "./probe";
import { saveAssetRecord } from "./records";

type SaveAsset = (world: EditorWorld, record: AssetRecord) => Promise<AssetRecord>;

/** What replacing needs; tests and other pages put their own in place. */
export interface ReplaceServices {
  pick(accept: string): Promise<(File | { getFile(): Promise<File> })[]>;
  detectMimeType(source: File): Promise<string | null>;
  saveAsset: SaveAsset;
}

/** Media of which any form will do: import brings it into one that plays. */
const KINDS: Partial<
  Record<AssetRecord["type"], { name: string; types: readonly string[]; accept: string }>
> = {
  IMAGE: { name: "a picture", types: ["image/"], accept: "image/*,.heic,.heif" },
  VIDEO: { name: "a film", types: ["video/"], accept: "video/*,.gif,.apng,.webp" },
  AUDIO: { name: "a sound", types: ["audio/"], accept: "audio/*" },
  TRANSCRIPT: {
    name: "a subtitle file",
    types: ["application/x-subrip", "text/vtt", "application/json"],
    accept: ".srt,.vtt",
  },
};

const pageServices: ReplaceServices = {
  pick: async (accept) => (await openFilePicker(accept, false)) as (File | DesktopFileHandle)[],
  detectMimeType,
  saveAsset: saveAssetRecord,
};

/** What was read from the file: none of it may outlast the file. */
const FILE_FACTS = [
  "width",
  "height",
  "frameRate",
  "bitRate",
  "duration",
  "sampleRate",
  "channels",
  "velkGap",
  "transcript",
] as const;

/** A name that ends as the file's former type did would mislead whoever opens a copy. */
const nameForType = (name: string, mimeType: string): string =>
  name.replace(/\.[a-z][a-z0-9]{2,3}$/i, (ending) => extensionForMimeType(mimeType) || ending);

/** Who gave the media a name keeps it; otherwise it would go on naming the file that is gone. */
function nameAfterReplacing({ name, hash, mimeType }: AssetRecord, file: File, newType: string): string {
  // An imported file's key is its name with its size and date, and what it contains where others have these, too.
  if (hash?.replace(/-\d+-\d+(-[0-9a-f]{12})?$/, "") === name) return file.name;
  return newType === mimeType ? name : nameForType(name, newType);
}

/** Whether a file of a type may take the place of an asset's; says so where it may not. */
function checkReplacementFile(asset: AssetRecord, mimeType: string | null): mimeType is string {
  const kind = KINDS[asset.type];
  if ((kind?.types ?? [asset.mimeType]).some((type) => mimeType?.startsWith(type))) return true;
  const wanted = kind?.name ?? `a ${asset.mimeType} file`;
  notices.error("This file is a different type", `Choose ${wanted} to replace it.`);
  return false;
}

/**
 * Lets the person choose another file of the same kind for an asset, which is prepared as at an import. False when
 * nothing was replaced.
 */
export async function replaceMediaFile(
  world: EditorWorld,
  asset: AssetRecord,
  services: Partial<ReplaceServices> = {},
): Promise<boolean> {
  const { pick, detectMimeType, saveAsset } = { ...pageServices, ...services };
  if (asset.type === "SEQUENCE") {
    // Its layers play a folder; a single picture would leave them empty.
    notices.info(
      "An image sequence can’t be replaced",
      "Import the other folder and use it instead. If its own folder was moved, import that again.",
    );
    return false;
  }
  const isListed = world.assets.has(asset.id);
  try {
    const [chosen] = await pick(KINDS[asset.type]?.accept ?? asset.mimeType);
    if (!chosen) return false;
    const isStill = asset.type === "IMAGE";
    const file = await normalizeImportedFile(
      chosen instanceof File ? chosen : await chosen.getFile(),
      notices,
      isStill,
    );
    const mimeType = await detectMimeType(file);
    if (!checkReplacementFile(asset, mimeType)) return false;
    const followTemplates = templates.followFile(world, asset.id);
    const followClips = await followInClips(world, asset);
    // Always a copy: nothing that is written to the asset later may reach the person's own file.
    const stored = await storeAssetFile(world.projectId, asset.id, mimeType, file);
    try {
      const kept = await stored.handle.getFile();
      const facts = await probeMediaFile(kept, mimeType);
      if (isListed && !world.assets.has(asset.id)) {
        // Removed meanwhile: it must not come back.
        await stored.discard();
        return false;
      }
      const record = { ...(world.assets.get(asset.id) ?? asset) };
      for (const fact of FILE_FACTS) delete record[fact];
      const name = nameAfterReplacing(record, file, mimeType);
      await saveAsset(world, {
        ...record,
        ...facts,
        mimeType,
        name,
        handle: stored.handle,
        hash: `${file.name}-${file.size}-${file.lastModified}`,
        size: kept.size,
        lastModified: kept.lastModified,
      });
    } catch (error) {
      await stored.discard();
      throw error;
    }
    const followLength = followMediaLength(world, clipsOfAsset(world, asset.id));
    refreshAssetMedia(world, asset.id);
    world.history.untrack(followLength);
    keepUndoInTurn(world);
    followTemplates();
    await followClips();
    return true;
  } catch (error) {
    notices.error("Couldn’t replace the media", notices.explain(error));
    return false;
  }
}

const wordsOf = async (asset: AssetRecord | undefined) =>
  asset?.type === "TRANSCRIPT" ? spokenSpan(await loadTranscriptWords(asset).catch(() => [])) : null;

/**
 * Clips go on bearing the name of their media, and subtitles that were shown to their end still are. Call it before the file
 * of an asset is exchanged, and the answer afterwards. The file can't be brought back by an undo: neither can this.
 */
async function followInClips(world: EditorWorld, asset: AssetRecord): Promise<() => Promise<void>> {
  const before = await wordsOf(asset);
  return async () => {
    const after = await wordsOf(world.assets.get(asset.id));
    const { Name, Trim } = world.components;
    const newName = world.assets.get(asset.id)?.name;
    const frameOf = (seconds: number) => Math.round(seconds * world.frameRate);
    world.history.untrack(() => {
      for (const clip of clipsOfAsset(world, asset.id)) {
        if (newName && Name[clip] === asset.name) setComponent(world, clip, Name, newName);
        if (!before || !after || !hasComponent(world, clip, Trim)) continue;
        const isWhole = Trim.start[clip] === frameOf(before.start) && Trim.end[clip] === frameOf(before.end);
        if (isWhole)
          setComponent(world, clip, Trim, { start: frameOf(after.start), end: frameOf(after.end) });
      }
    });
  };
}

/** Puts a file that was fetched again in the place of one that had gone missing. */
export async function writeRestoredMediaFile(
  world: EditorWorld,
  asset: AssetRecord,
  blob: Blob,
  saveAsset: SaveAsset = saveAssetRecord,
  onWritten: (handle: AssetRecord["handle"]) => void = () => {},
): Promise<void> {
  const incomplete = "The recovered media could not be written completely. Please retry.";
  if (blob.size === 0) throw new Error(incomplete);
  let { handle } = asset;
  const isThere = await handle?.getFile().then(
    () => true,
    () => false,
  );
  if (isThere && (await isOwnFile(handle))) await writeFile(handle as FileSystemFileHandle, blob);
  else if (handle?.createWritable || handle instanceof DesktopFileHandle) {
    // The record points at a file of the person's own, which recovery must leave alone.
    handle = (await storeAssetFile(world.projectId, asset.id, asset.mimeType, blob)).handle;
  } else throw new Error("This media record has no writable recovery file.");
  const file = await handle.getFile();
  if (file.size !== blob.size) throw new Error(incomplete);

  const mapping = await getRemoteMapping(world.projectId, asset.id);
  if (mapping && mapping.sourceHash === asset.hash) {
    await putRemoteMapping({
      ...mapping,
      cloudBytes: mapping.cloudBytes ?? asset.size ?? mapping.bytes,
      bytes: file.size,
      sourceModified: file.lastModified,
    });
  }
  onWritten(handle);
  const now = world.assets.get(asset.id);
  // Removed or replaced while the file was written.
  if (now?.hash !== asset.hash) return;
  const { velkGap: _gap, ...record } = now;
  await saveAsset(world, { ...record, handle, size: file.size, lastModified: file.lastModified });
  refreshAssetMedia(world, asset.id);
}
