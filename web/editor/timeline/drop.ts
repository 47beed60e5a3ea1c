import { loadTranscriptWords, spokenSpan } from "@engine/clips";
import {
  type AssetRecord,
  createAssetLayer,
  fileFromDataTransferItem,
  importMediaAsset,
} from "@engine/media/import";
import type { EditorEngine } from "@engine/render/loop";
import { uniqueLayerName } from "@engine/world/commands";
import {
  activateScene,
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  GeometryKind,
  PaintKind,
  setComponent,
} from "@engine/world/core";
import { resizeEntity } from "@engine/world/geometry";
import { toast } from "@ui/kit";

/** What the media panel drags: the ids of assets, parted by commas. */
export const ASSET_DRAG_TYPE = "application/x-asset-id";
const DEFAULT_SCENE = { width: 1920, height: 1080 };

let resolveAsset = async (world: EditorWorld, id: string): Promise<AssetRecord | null> =>
  world.assets.get(id) ?? null;
/** For whoever brings media of the library into a project. */
export function registerAssetResolver(resolve: typeof resolveAsset): void {
  resolveAsset = resolve;
}

const reportFailure = (error: unknown) =>
  toast.error("Couldn’t import media", {
    description: error instanceof Error ? error.message : String(error),
  });

/** Turns what was dropped into clips that begin at a frame of the open scene. */
export async function dropOnTimeline(
  { world, camera }: EditorEngine,
  data: DataTransfer,
  frame: number,
): Promise<void> {
  // The transfer is empty once the event is over: everything is read before anything is awaited.
  const ids = data.getData(ASSET_DRAG_TYPE).split(",").filter(Boolean);
  const files = ids.length
    ? []
    : [...data.items].filter(({ kind }) => kind === "file").map((item) => fileFromDataTransferItem(item));
  for (const file of files) file.catch(() => {});

  const assets: AssetRecord[] = [];
  for (const id of ids) {
    const asset = await resolveAsset(world, id);
    if (asset) assets.push(asset);
  }
  for (const file of files) {
    try {
      const item = await file;
      if (!item) throw new Error("Failed to get file from data transfer item");
      assets.push(await importMediaAsset(world, item));
    } catch (error) {
      reportFailure(error);
    }
  }
  const clips: { asset: AssetRecord; span: ReturnType<typeof spokenSpan> }[] = [];
  for (const asset of assets) {
    try {
      clips.push({ asset, span: await captionSpan(asset) });
    } catch (error) {
      reportFailure(error);
    }
  }
  if (!clips.length) return;

  await world.history.whenFree();
  const created = world.history.transaction("Add clip", () => {
    const scene = world.selection.scene ?? addScene(world, assets);
    for (const { asset, span } of clips) {
      const clip = createAssetLayer(world, asset, span);
      setComponent(world, clip, world.components.Delay, frame);
      appendChild(world, clip, scene);
    }
    return scene;
  });
  if (created === world.selection.scene) return;
  activateScene(world, created);
  const { Position, Size } = world.components;
  const [width, height] = [Size.width[created], Size.height[created]];
  camera.centerRect({ x: Position.x[created], y: Position.y[created], width, height });
}

/** When a caption layer speaks; null for other media. */
async function captionSpan(asset: AssetRecord): Promise<ReturnType<typeof spokenSpan>> {
  if (asset.type !== "TRANSCRIPT") return null;
  const span = spokenSpan(await loadTranscriptWords(asset));
  if (!span) throw new Error(`No subtitles could be read in ${asset.name}.`);
  return span;
}

/** A scene as large as the first picture among the assets, in the middle of the canvas. */
function addScene(world: EditorWorld, assets: readonly AssetRecord[]): number {
  const { Geometry, Scene, ClipsContent, Playback, Name, Position, Color, Paint } = world.components;
  const seen = assets.find(({ type, width, height }) => type !== "AUDIO" && width && height);
  const width = Math.round(seen?.width ?? DEFAULT_SCENE.width);
  const height = Math.round(seen?.height ?? DEFAULT_SCENE.height);
  const scene = createEntity(world);
  setComponent(world, scene, Geometry, GeometryKind.RECT);
  attachComponent(world, scene, Scene);
  attachComponent(world, scene, ClipsContent);
  setComponent(world, scene, Playback, {});
  setComponent(world, scene, Name, uniqueLayerName(world, "Scene"));
  setComponent(world, scene, Position, { x: Math.round(-width / 2), y: Math.round(-height / 2) });
  resizeEntity(world, scene, { width, height });
  const fill = createEntity(world);
  setComponent(world, fill, Paint, PaintKind.SOLID);
  setComponent(world, fill, Color, 0);
  appendChild(world, fill, scene);
  return scene;
}
