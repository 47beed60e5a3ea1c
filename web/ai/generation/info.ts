import { readRow } from "@engine/cloud";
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

/** The settings with which the first of them was made; null where the account doesn't know them. */
export async function readFirstConfig(world: EditorWorld): Promise<GenerationSettings | null> {
  const [made] = generatedMediaOf(world);
  if (!made) return null;
  const { data, error } = await readRow<{ id: string; config: unknown }>(
    "usage_records",
    ["id", "config"],
    [{ column: "id", is: "equal", value: made.generationId }],
  );
  if (error) console.warn("The settings of a generation can’t be read:", error);
  return parseGenerationConfig(data?.config);
}
