import { readAssetFile } from "@document/sources";
import {
  type EditorWorld,
  hasComponent,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
  sceneOf,
} from "@document/world/core";

const MEDIA_USE_KIND_LABELS = {
  image: "Image",
  video: "Video",
  sequence: "Sequence",
  audio: "Audio",
  transcript: "Captions",
  template: "Template",
  layer: "Layer",
};
type UseKind = keyof typeof MEDIA_USE_KIND_LABELS;

/** A layer that shows or plays a media file. */
export interface MediaUse {
  layer: number;
  /** Null on the free canvas. */
  scene: number | null;
  sceneName: string;
  layerName: string;
  kind: UseKind;
  /** The layer was deleted; undo can bring it back. */
  deleted: boolean;
}

const kindOfPaint = (paint: PaintKind | undefined): UseKind => {
  if (paint === PaintKind.VIDEO) return "video";
  if (paint === PaintKind.SEQUENCE) return "sequence";
  return paint === PaintKind.WAVEFORM ? "audio" : "image";
};

/**
 * Where each file of the project is used, by its id. Rejects when that can't be told for certain, so that nobody
 * takes half an answer for the whole.
 */
export async function scanMediaInUse(world: EditorWorld): Promise<Map<string, MediaUse[]>> {
  const { AssetId, Audio, Caption, Deleted, Key, MountScript, Name, Paint, Template } = world.components;
  const found = new Map<string, MediaUse[]>();
  const add = (assetId: string, layer: number, kind: UseKind, carrier: number) => {
    const uses = found.get(assetId) ?? [];
    found.set(assetId, uses);
    const deleted = hasComponent(world, carrier, Deleted) || hasComponent(world, layer, Deleted);
    const known = uses.find((use) => use.layer === layer);
    // A fill that was removed says nothing of another one with the same picture.
    if (known) known.deleted &&= deleted;
    if (!assetId || known) return;
    const scene = sceneOf(world, layer);
    uses.push({
      layer,
      scene,
      sceneName: scene === null ? "Canvas" : Name[scene] || "Scene",
      layerName: Name[layer] || MEDIA_USE_KIND_LABELS[kind],
      kind,
      deleted,
    });
  };

  for (const eid of queryEntities(world, [AssetId])) {
    if (hasComponent(world, eid, Paint)) {
      const layer = parentOf(world, eid);
      if (layer !== null) add(AssetId[eid]!, layer, kindOfPaint(Paint[eid]), eid);
    } else if (hasComponent(world, eid, Audio)) add(AssetId[eid]!, eid, "audio", eid);
    else add(AssetId[eid]!, eid, hasComponent(world, eid, Caption) ? "transcript" : "layer", eid);
  }

  // A template names its pictures in its settings, or in a program that nobody has read yet.
  for (const eid of queryEntities(world, [MountScript])) {
    if (!Key[eid]?.startsWith("velk:")) continue;
    const program = world.assets.get(MountScript.scriptAssetId[eid] ?? "");
    const text = Template.family[eid]
      ? JSON.stringify(Template.params[eid])
      : program &&
        (await readAssetFile(program).then(
          (file) => file.text(),
          () => null,
        ));
    if (!text) {
      const name = Name[eid] || Key[eid] || `entity ${eid}`;
      throw new Error(
        `A template on the canvas (${name}) has an unreadable program, so it is impossible to tell which media it uses.`,
      );
    }
    for (const id of world.assets.keys()) if (text.includes(id)) add(id, eid, "template", eid);
  }

  for (const uses of found.values()) numberAlike(uses);
  return found;
}

/** Layers of one name in one scene can't be told apart without a number. */
function numberAlike(uses: MediaUse[]): void {
  const labels = uses.map(sceneLayerLabel);
  for (const [i, use] of uses.entries()) {
    const alike = [...labels.keys()].filter((at) => labels[at] === labels[i]);
    if (alike.length > 1) use.layerName += ` ${alike.indexOf(i) + 1}`;
  }
}

/** Uses in layers that are there. */
export const mediaUsesOf = async (world: EditorWorld, assetId: string): Promise<MediaUse[]> =>
  ((await scanMediaInUse(world)).get(assetId) ?? []).filter(({ deleted }) => !deleted);

export const sceneLayerLabel = (use: Pick<MediaUse, "sceneName" | "layerName">): string =>
  `${use.sceneName} | ${use.layerName}`;

/** Whether a layer still has the name that it got with its file. Copies have a number behind it. */
function isFileNamedLayer(layerName: string, fileName: string): boolean {
  const name = layerName.replace(/ \d+$/, "");
  return name === fileName || name === fileName.replace(/\.[^.]*$/, "");
}

/** Just the scene for a layer that is called like its file. */
export const mediaUseLabel = (use: MediaUse, fileName: string): string =>
  isFileNamedLayer(use.layerName, fileName) ? use.sceneName : sceneLayerLabel(use);

/** The project's media that a layer shows or plays, in itself or as a fill. */
export function layerAssetId(world: EditorWorld, layer: number): string | null {
  const { AssetId, Deleted, Paint } = world.components;
  const fills = queryEntities(world, [Paint, AssetId, noneOf(Deleted)]).filter(
    (eid) => parentOf(world, eid) === layer,
  );
  const carriers = hasComponent(world, layer, AssetId) ? [layer, ...fills] : fills;
  return carriers.map((eid) => AssetId[eid]!).find((id) => world.assets.has(id)) ?? null;
}

/** That of the selected layer; null for none or several. */
export function selectedLayerAssetId(world: EditorWorld): string | null {
  const { Deleted, Keyframe, Scene, Selected } = world.components;
  const layers = queryEntities(world, [Selected, noneOf(Deleted, Scene, Keyframe)]);
  return layers.length === 1 ? layerAssetId(world, layers[0]!) : null;
}
