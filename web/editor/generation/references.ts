import { type GenerationSettings, imageFillOf, MAX_IMAGE_REFERENCES, type SettingsOf } from "@ai/generation";
import { type EditorWorld, selectEntitiesOnly, selectedLayers } from "@document/world/core";
import { openFilePicker } from "@ground/desktop";
import { notices } from "@ground/page";
import { resolveProjectAsset } from "@library/account";
import { importMediaAsset } from "@picture/media/import";

/** The pictures of the selected layers, one each: they count as references, too. */
const selectedPictures = (world: EditorWorld): { layer: number; id: string }[] =>
  selectedLayers(world).flatMap((layer) => {
    const found = imageFillOf(world, layer);
    return found ? [{ layer, id: found.asset.id }] : [];
  });

/** What goes along with a request for pictures: what was chosen, then what is selected. */
export const referencesOf = (world: EditorWorld, chosen: readonly string[] = []): string[] =>
  [...new Set([...chosen, ...selectedPictures(world).map(({ id }) => id)])]
    .filter((id) => world.assets.has(id))
    .slice(0, MAX_IMAGE_REFERENCES);

export function framesOf(world: EditorWorld, { startFrameImageId, endFrameImageId }: SettingsOf<"VIDEO">) {
  const [first, second] = selectedPictures(world);
  const known = (id: string | undefined) => (id !== undefined && world.assets.has(id) ? id : undefined);
  return { start: known(startFrameImageId ?? first?.id), end: known(endFrameImageId ?? second?.id) };
}

/** A picture that comes from the selection goes with it. */
export function deselectPicture(world: EditorWorld, id: string): void {
  const layers = selectedPictures(world).flatMap((one) => (one.id === id ? [one.layer] : []));
  selectEntitiesOnly(
    world,
    selectedLayers(world).filter((layer) => !layers.includes(layer)),
  );
}

const importAll = (world: EditorWorld, files: readonly Parameters<typeof importMediaAsset>[1][]) =>
  Promise.all(files.map((file) => importMediaAsset(world, file, { isStill: true })));

/** Asks for pictures and takes them into the project; none when the person closes the dialog. */
export async function pickPictures(world: EditorWorld, multiple: boolean): Promise<string[]> {
  try {
    const files = await openFilePicker("image/*", multiple);
    const assets = await importAll(world, files);
    return assets.filter(({ type }) => type === "IMAGE").map(({ id }) => id);
  } catch (error) {
    notices.error("Couldn’t import media", notices.explain(error));
    return [];
  }
}

/** The pictures that were dropped: tiles of the project or the library, or else files. */
export async function readDroppedPictures(world: EditorWorld, data: DataTransfer | null): Promise<string[]> {
  const ids = (data?.getData("application/x-asset-id") ?? "").split(",").filter(Boolean);
  const files = [...(data?.files ?? [])].filter(({ type }) => type.startsWith("image/"));
  try {
    const given = ids.length > 0 ? ids : (await importAll(world, files)).map(({ id }) => id);
    const assets = await Promise.all(given.map((id) => resolveProjectAsset(world, id)));
    return assets.flatMap((asset) => (asset?.type === "IMAGE" ? [asset.id] : []));
  } catch (error) {
    notices.error("Couldn’t import media", notices.explain(error));
    return [];
  }
}

/** Settings with more pictures: as references, or as the frames that a film lacks. */
export function withPictures(settings: GenerationSettings, ids: readonly string[]): GenerationSettings {
  if (settings.mode === "IMAGE") {
    const all = [...(settings.imageRefIds ?? []), ...ids];
    return { ...settings, imageRefIds: [...new Set(all)].slice(0, MAX_IMAGE_REFERENCES) };
  }
  if (settings.mode !== "VIDEO") return settings;
  return {
    ...settings,
    startFrameImageId: settings.startFrameImageId ?? ids[0],
    endFrameImageId: settings.endFrameImageId ?? ids[1],
  };
}
