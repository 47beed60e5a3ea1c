import { readRow } from "@engine/cloud";
import { restoreGeneratedMedia } from "@engine/cloud/studio";
import { replaceMediaFile } from "@engine/media/import";
import type { AssetRecord } from "@engine/media/source";
import { type EditorWorld, selectedLayers } from "@engine/world/core";
import { type GenerationSettings, parseGenerationConfig } from "./settings";

/** The files of the selected layers that were made from a prompt. */
export const generatedMediaOf = (world: EditorWorld): AssetRecord[] => {
  const { AssetId, Cache } = world.components;
  return selectedLayers(world).flatMap((layer) =>
    [layer, ...(Cache.fills[layer] ?? [])].flatMap((eid) => {
      const asset = world.assets.get(AssetId[eid] ?? "");
      return asset?.generationId ? [asset] : [];
    }),
  );
};

/** The settings that something was made with; null where the account doesn't know them. */
export async function readGenerationConfig(generationId: string): Promise<GenerationSettings | null> {
  const { data, error } = await readRow<{ id: string; config: unknown }>(
    "usage_records",
    ["id", "config"],
    [{ column: "id", is: "equal", value: generationId }],
  );
  if (error) console.warn("The settings of a generation can’t be read:", error);
  return parseGenerationConfig(data?.config);
}

/** The same of the first generated file among the selected layers. */
export async function readFirstConfig(world: EditorWorld): Promise<GenerationSettings | null> {
  const [made] = generatedMediaOf(world);
  return made?.generationId ? readGenerationConfig(made.generationId) : null;
}

/**
 * Puts the file that was generated in place of the one that the asset has now. Rejects when it can't be had; false when
 * it couldn't be put there, which the person has been told.
 */
export async function restoreGeneratedOriginal(world: EditorWorld, asset: AssetRecord): Promise<boolean> {
  if (!asset.generationId) return false;
  const original = await restoreGeneratedMedia(asset.generationId, asset);
  const file = new File([original], asset.name, { type: original.type });
  return replaceMediaFile(world, asset, { pick: async () => [file] });
}
