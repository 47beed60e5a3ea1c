import type { AssetRecord } from "@document/sources";
import { type EditorWorld, perWorld } from "@document/world/core";
import { sha256Hex } from "@ground/basics";
import { storeAssetFile } from "./files";
import { saveAssetRecord } from "./records";

const MIME_TYPE = "text/javascript";

/** Programs that something in the open project needs or needed: an undo may ask for them again. */
export const scriptsInUse = perWorld(() => new Set<string>());
export const markScriptInUse = (world: EditorWorld, id: string): void => void scriptsInUse(world).add(id);

/** Keeps a program's text as a file of the project; the same text is kept once. */
export async function saveScriptAsset(world: EditorWorld, text: string): Promise<AssetRecord> {
  const asset = await storeScript(world, text);
  markScriptInUse(world, asset.id);
  return asset;
}

/** As long as other ids of media. Whoever writes the same text, on whatever device, gives it the same one. */
export const programIdOf = (digest: string): string =>
  btoa(
    String.fromCharCode(
      ...digest
        .slice(0, 32)
        .match(/../g)!
        .map((byte) => Number.parseInt(byte, 16)),
    ),
  )
    .replaceAll("+", "-")
    .replaceAll("/", "_")
    .slice(0, 21);

async function storeScript(world: EditorWorld, text: string): Promise<AssetRecord> {
  const bytes = new TextEncoder().encode(text);
  const digest = await sha256Hex(bytes);
  const hash = `script:${digest}`;
  const known = [...world.assets.values()].find((asset) => asset.hash === hash);
  if (known) return known;
  const id = programIdOf(digest);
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
    await stored.discard();
    throw error;
  }
}
