import { copyEntities } from "@document/clips/copies";
import { fitModeOf, layerFillsOf, placeFills } from "@document/paints";
import type { AssetRecord } from "@document/sources";
import {
  attachComponent,
  detachComponent,
  durableIdOf,
  type EditorWorld,
  findLiving,
  hasComponent,
  isLive,
  PaintKind,
  ScaleMode,
  selectedLayers,
  setComponent,
} from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import { instantiateEntityRows } from "@document/world/rows";
import { notices } from "@ground/page";
import { importGenerated } from "./flows";
import { aloneWith, type PendingEdits, type PendingPicture, pendingEdits, tellItWaits } from "./pending";
import {
  type GenerationRequest,
  isOpen,
  ProjectClosed,
  requestGeneration,
  untilEditable,
  uploadForGeneration,
} from "./service";

interface Edit {
  label: string;
  /** The name of the new file by the old one's. */
  rename(name: string): string;
  request: Omit<GenerationRequest, "images" | "mode" | "prompt">;
  takesNewSize: boolean;
  failure: string;
}

/** Before the ending, if there is one. */
const withSuffix = (name: string, suffix: string) => {
  const dot = name.lastIndexOf(".");
  return dot > 0 ? `${name.slice(0, dot)}${suffix}${name.slice(dot)}` : name + suffix;
};

const IMAGE_EDITS = {
  upscaleImage: {
    label: "Upscale image",
    rename: (name) => withSuffix(name, " (Upscaled)"),
    request: { model: "topaz-upscale", upscaleFactor: 2, upscaler: "precision" },
    takesNewSize: true,
    failure: "Couldn’t upscale the image",
  },
  removeBackground: {
    label: "Remove background",
    rename: (name) => `${name} (Background removed)`,
    request: { model: "rembg" },
    takesNewSize: false,
    failure: "Couldn’t remove the background",
  },
} as const satisfies Record<string, Edit>;
type EditName = keyof typeof IMAGE_EDITS;

/** The picture that a layer shows: its fill, and the file. */
export function imageFillOf(world: EditorWorld, layer: number): { fill: number; asset: AssetRecord } | null {
  const { AssetId, Cache, Deleted, Hidden, Paint } = world.components;
  const fill = Cache.fills[layer]?.find(
    (one) =>
      Paint[one] === PaintKind.IMAGE &&
      !hasComponent(world, one, Hidden) &&
      !hasComponent(world, one, Deleted),
  );
  const asset = fill === undefined ? undefined : world.assets.get(AssetId[fill] ?? "");
  return asset ? { fill: fill!, asset } : null;
}

/** Whether a layer has its picture's own size, as it came. A film has the size that it is to have. */
function hasOwnSize(
  world: EditorWorld,
  layer: number,
  fill: number,
  { width, height }: AssetRecord,
): boolean {
  const { Computed, Scene } = world.components;
  if (hasComponent(world, layer, Scene) || fitModeOf(world, fill) === ScaleMode.CROP) return false;
  const [wider, higher] = [Computed.width[layer]! - (width ?? 0), Computed.height[layer]! - (height ?? 0)];
  return Math.abs(wider) < 1 && Math.abs(higher) < 1;
}

/** Hides a picture and shows another one in its place, which looks as that did. */
function exchangePicture(world: EditorWorld, layer: number, old: number, { id }: AssetRecord): void {
  const { AssetId, Hidden } = world.components;
  const { records } = copyEntities(world, old);
  const fill = instantiateEntityRows(world, records, new Map([[old, layer]])).get(old)!;
  setComponent(world, fill, AssetId, id);
  const others = layerFillsOf(world, layer).filter((one) => one !== fill);
  placeFills(world, layer, others.toSpliced(others.indexOf(old) + 1, 0, fill));
  attachComponent(world, old, Hidden);
}

/** Has a picture changed, and brings the new one into the project's media. */
async function makePicture(
  world: EditorWorld,
  old: AssetRecord,
  name: string,
  edit: Edit,
): Promise<AssetRecord> {
  const images = [await uploadForGeneration(old)];
  const request = { mode: "image" as const, prompt: "", ...edit.request, images };
  const result = await requestGeneration(world, request, name);
  await untilEditable(world);
  const [asset] = await importGenerated(world, edit.rename(old.name), {
    ...result,
    urls: result.urls.slice(0, 1),
  });
  if (asset?.type !== "IMAGE") throw new Error("New asset is not an image");
  return asset;
}

/** `made` holds the ids of new pictures by the names of their requests: one photo in several places is made once. */
async function editLayer(
  world: EditorWorld,
  layer: number,
  { name, assetId }: PendingPicture,
  edit: Edit,
  made: Map<string, string>,
): Promise<void> {
  const { Generating, KeepAspectRatio } = world.components;
  const found = imageFillOf(world, layer);
  // It was changed already, or the person has taken another picture.
  if (found?.asset.id !== assetId) return;
  // Not part of any step: an undone one would bring it back for good.
  const tag = (isWaiting: boolean) =>
    world.history.untrack(() => {
      if (isWaiting) attachComponent(world, layer, Generating);
      else if (hasComponent(world, layer, Generating)) detachComponent(world, layer, Generating);
    });
  tag(true);
  try {
    const known = world.assets.get(made.get(name) ?? "");
    const asset = known ?? (await makePicture(world, found.asset, name, edit));
    made.set(name, asset.id);
    await untilEditable(world);
    // Deleted or given another picture meanwhile, it keeps what the person did; the file is among the media.
    const now = isLive(world, layer) ? imageFillOf(world, layer) : null;
    if (now?.fill !== found.fill || now.asset.id !== assetId) return;
    world.history.transaction(edit.label, () => {
      exchangePicture(world, layer, found.fill, asset);
      // What the person has fitted in somewhere stays as large as it is there.
      if (!edit.takesNewSize || !hasOwnSize(world, layer, found.fill, found.asset)) return;
      if (!asset.width || !asset.height) return;
      const size = { width: asset.width, height: asset.height };
      setComponent(world, layer, KeepAspectRatio, size);
      resizeEntity(world, layer, { ...size });
    });
  } finally {
    if (isOpen(world)) tag(false);
  }
}

/** Failures are told, and the others go on. What a closed project still waits for comes when it opens again. */
async function editOneByOne(world: EditorWorld, pending: PendingEdits, edit: Edit): Promise<void> {
  const made = new Map<string, string>();
  for (const [at, picture] of pending.pictures.entries()) {
    try {
      const layer = findLiving(world)(picture.layer);
      if (layer !== null) await editLayer(world, layer, picture, edit, made);
    } catch (error) {
      if (error instanceof ProjectClosed) return tellItWaits();
      console.error(`${edit.label} failed:`, error);
      notices.error(edit.failure, notices.explain(error));
    }
    const pictures = pending.pictures.slice(at + 1);
    const note = () =>
      pictures.length > 0
        ? pendingEdits.keep(world, { ...pending, pictures })
        : pendingEdits.forget(world, pending.name);
    // Until it is on the disk, the page may end and leave the picture as it was.
    await world.store.queue.drain().then(note, () => {});
  }
}

/** Changes the pictures of the selected layers, one after another. */
export async function editSelectedImages(world: EditorWorld, edit: EditName): Promise<void> {
  // One photo in several places is changed once: whoever asks again under its name gets what was made.
  const names = new Map<string, string>();
  const pictures = selectedLayers(world).flatMap((eid) => {
    const [layer, assetId] = [durableIdOf(world, eid), imageFillOf(world, eid)?.asset.id];
    if (!layer || !assetId) return [];
    const name = names.get(assetId) ?? crypto.randomUUID();
    names.set(assetId, name);
    return [{ name, layer, assetId }];
  });
  if (pictures.length === 0) return;
  const pending = { name: crypto.randomUUID(), askedAt: Date.now(), edit, pictures };
  pendingEdits.keep(world, pending);
  await aloneWith(pending, () => editOneByOne(world, pending, IMAGE_EDITS[edit]));
}

/** Goes on with the pictures that were being changed when the project was closed. */
export function resumeImageEdits(world: EditorWorld): void {
  for (const kept of pendingEdits.list(world)) {
    void aloneWith(kept, async () => {
      const pending = pendingEdits.find(world, kept.name);
      if (pending && isOpen(world)) await editOneByOne(world, pending, IMAGE_EDITS[pending.edit as EditName]);
    });
  }
}
