/*
 * Turns a script's text into a project asset: the text is hashed and looked up among the world's
 * assets, and only when no asset has that hash is a file stored and a record saved for it.
 */
import type { AssetRecord } from "@engine/media/source";
import type { EditorWorld } from "@engine/world/core";
import { storeAssetFile } from "./files";
import { newAssetId, saveAssetRecord } from "./records";

const MIME_TYPE = "text/javascript";

/** Keeps a program's text as a file of the project; the same text is kept once. */
export async function saveScriptAsset(world: EditorWorld, text: string): Promise<AssetRecord> {
  const bytes = new TextEncoder().encode(text);
  const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", bytes));
  // Padding keeps two digits for each byte, so 10 becomes "0a" and different digests can't give
  // the same string.
  const hash = `script:${[...digest].map((byte) => byte.toString(16).padStart(2, "0")).join("")}`;
  const known = [...world.assets.values()].find((asset) => asset.hash === hash);
  if (known) return known;
  const id = newAssetId(world);
  const stored = await storeAssetFile(world.projectId, id, MIME_TYPE, new Blob([bytes], { type: MIME_TYPE }));
  try {
    const file = await stored.handle.getFile();
    return await saveAssetRecord(world, {
      id,
      hash,
      createdAt: new Date().toISOString(),
      lastModified: file.lastModified,
      size: file.size,
      name: stored.handle.name,
      mimeType: MIME_TYPE,
      handle: stored.handle,
      generationId: null,
      generationKey: null,
      folderId: null,
      type: "SCRIPT",
    });
  } catch (error) {
    // The file is stored before its record, so when reading it back or saving fails it is
    // discarded, and the caller still gets the error.
    await stored.discard();
    throw error;
  }
}
