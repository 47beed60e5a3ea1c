import type { AssetRecord } from "@document/sources";
import { type EditorWorld, selectedLayers } from "@document/world/core";
import { replaceMediaFile } from "@picture/media/import";
import { readRow } from "@service/session";
import { restoreGeneratedMedia } from "@service/studio";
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

interface UsageRow {
  id: string;
  config: unknown;
  made_by: string | null;
}

async function readUsage(generationId: string): Promise<UsageRow | null> {
  const { data, error } = await readRow<UsageRow>(
    "usage_records",
    ["id", "config", "made_by"],
    [{ column: "id", is: "equal", value: generationId }],
  );
  if (error) throw error;
  return data;
}

/** The settings that something was made with, and by which model; null where the account doesn't know them. */
export async function readGenerationFacts(
  generationId: string,
): Promise<{ settings: GenerationSettings; madeBy: string | null } | null> {
  const row = await readUsage(generationId).catch((error) => {
    console.warn("The settings of a generation can’t be read:", error);
    return null;
  });
  const settings = parseGenerationConfig(row?.config);
  return settings && { settings, madeBy: row!.made_by };
}

/** Of the first generated file among the selected layers: its settings, or why there are none. */
export async function readFirstConfig(
  world: EditorWorld,
): Promise<GenerationSettings | "out of reach" | "forgotten" | "no prompt"> {
  const [made] = generatedMediaOf(world);
  if (!made?.generationId) return "no prompt";
  try {
    const row = await readUsage(made.generationId);
    if (!row) return "forgotten";
    return parseGenerationConfig(row.config) ?? "no prompt";
  } catch {
    return "out of reach";
  }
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
