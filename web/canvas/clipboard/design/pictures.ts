import type { EditorWorld } from "@document/world/core";
import { toBase64 } from "@ground/basics";
import { importMediaAsset } from "@picture/media/import";
import { buildDesignRoots, type DesignOptions } from "./builder";
import type { DesignClipboardPayload } from "./nodes";

const _CHUNK = 32_768;

/** The pictures that the layers will show: a text that arrives with its font leaves its outline's behind. */
export function listUsedDesignPictures(
  payload: DesignClipboardPayload,
  fontAvailable: DesignOptions["fontAvailable"],
): string[] {
  const assets = new Map(Object.keys(payload.images).map((id) => [id, id]));
  const { roots } = buildDesignRoots(payload, { assets, fontAvailable });
  const used = new Set(roots.flatMap(({ records }) => records.map(({ AssetId }) => AssetId)));
  return [...assets.keys()].filter((id) => used.has(id));
}

/** Takes pictures into the project's media. Answers each with its asset; what can't be read is left out. */
export async function importDesignPictures(
  world: EditorWorld,
  { images, copiedAt }: DesignClipboardPayload,
  ids: readonly string[],
): Promise<Map<string, string>> {
  const assets = new Map<string, string>();
  const importOne = async (id: string) => {
    const { data, name, mime } = images[id]!;
    try {
      const bytes = Uint8Array.from(atob(data), (letter) => letter.charCodeAt(0));
      const file = new File([bytes], name, { type: mime, lastModified: copiedAt });
      // Pasted again, the same picture is the same asset.
      const digest = toBase64(new Uint8Array(await crypto.subtle.digest("SHA-256", bytes)));
      const options = { name: name.replace(/\.[a-z\d]+$/i, ""), hash: `picture:${digest}` };
      const asset = await importMediaAsset(world, file, options);
      assets.set(id, asset.id);
    } catch (error) {
      console.warn("[velk] figma paste: picture did not load", name, error);
    }
  };
  await Promise.all(ids.filter((id) => Object.hasOwn(images, id)).map(importOne));
  return assets;
}
