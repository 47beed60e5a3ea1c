import { scanMediaInUse } from "@canvas/edit/media-uses";
import { getCopiedEntities } from "@document/commands";
import { type AssetRecord, listFramePictures, readWholeFile } from "@document/sources";
import { type EditorWorld, noneOf, queryEntities } from "@document/world/core";
import {
  addFileToDestination,
  finishZipDestination,
  pickFilesDestination,
  safeFileName,
} from "@export/targets";
import { hasFileExtension } from "@ground/desktop";
import { extensionForMimeType, removeMediaAssets } from "@picture/media/import";
import { tellFailure, toast, userFacingErrorMessage } from "@ui/kit";

const counted = (count: number, noun: string) => `${count} ${noun}${count === 1 ? "" : "s"}`;

/** A name that every folder takes, with an extension. */
function fileNameOf({ name, mimeType }: Pick<AssetRecord, "name" | "mimeType">): string {
  const plain = safeFileName(name) || "file";
  return hasFileExtension(plain) ? plain : plain + (extensionForMimeType(mimeType) || ".bin");
}

/** An asset's file, or all pictures of a sequence. */
async function listFilesOf(asset: AssetRecord): Promise<{ name: string; file: File }[]> {
  if (asset.type !== "SEQUENCE" || !asset.directoryHandle) {
    return [{ name: fileNameOf(asset), file: await readWholeFile(asset) }];
  }
  const pictures = await listFramePictures(asset.directoryHandle);
  const files = await Promise.all(pictures.map((picture) => picture.getFile()));
  return files.map((file) => ({ name: fileNameOf({ name: file.name, mimeType: file.type }), file }));
}

/** Saves all media files of the project into a folder. Files that are there stay as they are. */
export async function downloadProjectMedia(world: EditorWorld): Promise<void> {
  // The programs of templates are no media.
  const assets = [...world.assets.values()].filter(({ type }) => type !== "SCRIPT");
  if (assets.length === 0) {
    toast.info("No media to download");
    return;
  }
  try {
    const destination = await pickFilesDestination("Velk media.zip");
    if (!destination) return;
    const missing: { name: string; error: unknown }[] = [];
    for (const asset of assets) {
      try {
        for (const { name, file } of await listFilesOf(asset)) {
          await addFileToDestination(destination, name, file, "copy");
        }
      } catch (error) {
        missing.push({ name: asset.name, error });
      }
    }
    if (missing.length === assets.length) throw missing[0]!.error;
    await finishZipDestination(destination);
    if (missing.length === 0) {
      toast.success(`Downloaded ${counted(assets.length, "asset")}`);
      return;
    }
    toast.warning(`Downloaded ${assets.length - missing.length} of ${counted(assets.length, "asset")}`, {
      description: `These couldn’t be saved whole: ${missing.map(({ name }) => name).join(", ")}`,
    });
  } catch (error) {
    tellFailure("Couldn’t download the media")(error);
  }
}

/**
 * The media that layers show, and the programs that templates run, with those of layers that wait on the clipboard.
 * Rejects when that can't be told for certain.
 */
async function collectAssetIdsInUse(world: EditorWorld): Promise<Set<string>> {
  const { Deleted, MountScript } = world.components;
  const templates = queryEntities(world, [MountScript, noneOf(Deleted)]);
  const used = new Set(templates.map((eid) => MountScript.scriptAssetId[eid]!));
  const copied = getCopiedEntities().flatMap(({ records }) => records);
  const copiedText = JSON.stringify(copied);
  for (const id of world.assets.keys()) if (copiedText.includes(id)) used.add(id);
  // The program of a copied template names its pictures.
  const isWaiting = (layer: number) => copied.some(({ eid }) => eid === layer);
  for (const [id, uses] of await scanMediaInUse(world))
    if (uses.some(({ deleted, layer }) => !deleted || isWaiting(layer))) used.add(id);
  return used;
}

/** Removes what `choose` finds. Older steps would bring back layers without their media, so they go as well. */
async function removeMedia(
  world: EditorWorld,
  choose: (used: ReadonlySet<string>) => AssetRecord[],
  words: { noun: string; nothing: string; failure: string },
): Promise<void> {
  try {
    const used = await collectAssetIdsInUse(world).catch((error) => {
      throw new Error(`${userFacingErrorMessage(error)} Nothing was removed.`);
    });
    const doomed = choose(used);
    if (doomed.length === 0) {
      toast.info(words.nothing);
      return;
    }
    await removeMediaAssets(world, ...doomed.map(({ id }) => id));
    world.history.clear();
    toast.success(`Removed ${counted(doomed.length, words.noun)}`, {
      description: "Steps before this can't be undone.",
    });
  } catch (error) {
    tellFailure(words.failure)(error);
  }
}

/** Keeps the oldest of equal files, and every one that is in use. */
export const removeDuplicateMedia = (world: EditorWorld): Promise<void> =>
  removeMedia(
    world,
    (used) => {
      const seen = new Set<string>();
      const oldestFirst = [...world.assets.values()].sort((a, b) => (a.createdAt < b.createdAt ? -1 : 1));
      return oldestFirst.filter(({ id, hash }) => {
        const isCopy = seen.has(hash);
        seen.add(hash);
        return isCopy && !used.has(id);
      });
    },
    { noun: "duplicate", nothing: "No duplicates found", failure: "Couldn’t remove duplicates" },
  );

export const removeUnusedMedia = (world: EditorWorld): Promise<void> =>
  removeMedia(world, (used) => [...world.assets.values()].filter(({ id }) => !used.has(id)), {
    noun: "unused file",
    nothing: "No unused media found",
    failure: "Couldn’t remove unused media",
  });
