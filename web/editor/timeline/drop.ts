import type { EditorEngine } from "@canvas/run";
import { createScene } from "@canvas/tools";
import { screenToCanvasPoint } from "@document/camera";
import { loadTranscriptWords, selectEntitiesOnly, spokenSpan, timelineSceneEnd } from "@document/clips";
import { getEntityPixelSize } from "@document/commands";
import { readMatrix } from "@document/transforms";
import { activateScene, DEFAULT_CLIP_LENGTH, type EditorWorld, isLive } from "@document/world/core";
import { applyAffine } from "@document/world/geometry";
import { draggedAssetIds } from "@library/tiles";
import { type AssetRecord, addAssetLayer, createAssetLayer, endOfFilm } from "@picture/media/import";
import { type DropPlace, dropOwnKind } from "../canvas/drops";
import { readDroppedMedia, reportImportFailure } from "../dropped-media";
import type { DropMark } from "./canvas/playhead";
import { assetClipKind } from "./clips/clip-media";

const DEFAULT_SCENE = { width: 1920, height: 1080 };

/** What the media of a drag would become; nothing is known of files from outside before they are dropped. */
export function clipsOfDrag(world: EditorWorld, event: DragEvent, begin: number): DropMark["clips"] {
  const assets = draggedAssetIds(event).flatMap((id) => world.assets.get(id) ?? []);
  const lengthOf = ({ duration }: AssetRecord) =>
    duration ? Math.round(duration * world.frameRate) : DEFAULT_CLIP_LENGTH;
  const pictures = assets.filter(({ type }) => type !== "AUDIO" && type !== "TRANSCRIPT");
  const { scene } = world.selection;
  /** Where music ends at the latest. */
  const end = (scene !== null && endOfFilm(world, scene)) || Math.max(0, ...pictures.map(lengthOf)) + begin;
  const framesOf = (asset: AssetRecord) => {
    // What is said in subtitles is read only once they are dropped.
    if (asset.type === "TRANSCRIPT") return Math.max(0, (timelineSceneEnd(world) ?? 0) - begin);
    const length = lengthOf(asset);
    return asset.type === "AUDIO" && begin < end ? Math.min(length, end - begin) : length;
  };
  return assets.map((asset) => ({
    name: asset.name,
    kind: assetClipKind(asset),
    frames: framesOf(asset),
  }));
}

/** The middle of the open scene, or of the view. */
function middleOf(world: EditorWorld, scene: number | null): DropPlace {
  const { clientWidth = 0, clientHeight = 0 } = world.canvas ?? {};
  const onCanvas = { x: clientWidth / 2, y: clientHeight / 2 };
  if (scene === null) return { scene, onCanvas, point: screenToCanvasPoint(world, onCanvas.x, onCanvas.y) };
  const { width, height } = getEntityPixelSize(world, scene);
  return {
    scene,
    onCanvas,
    point: applyAffine(readMatrix(world.components.LocalTransform, scene), width / 2, height / 2),
  };
}

/** Turns what was dropped into clips that begin at a frame of the open scene. */
export async function dropOnTimeline(
  { world, camera }: EditorEngine,
  data: DataTransfer,
  frame: number,
): Promise<void> {
  const open = world.selection.scene;
  if (dropOwnKind(world, data, { ...middleOf(world, open), startFrame: frame })) return;
  const assets = await readDroppedMedia(world, data, open);
  const clips: { asset: AssetRecord; span: ReturnType<typeof spokenSpan> }[] = [];
  for (const asset of assets) {
    try {
      clips.push({ asset, span: await captionSpan(asset) });
    } catch (error) {
      reportImportFailure(error);
    }
  }
  if (!clips.length) return;

  await world.history.whenFree();
  const layers: number[] = [];
  // Another one may have been opened while the files came in.
  const target = open !== null && isLive(world, open) ? open : world.selection.scene;
  const scene = world.history.transaction("Add clip", () => {
    const scene = target ?? addScene(world, assets);
    for (const { asset, span } of clips) {
      const clip = createAssetLayer(world, asset, span);
      addAssetLayer(world, clip, scene, { begin: frame });
      layers.push(clip);
    }
    return scene;
  });
  if (target === null) {
    activateScene(world, scene);
    const { Position, Size } = world.components;
    const [width, height] = [Size.width[scene], Size.height[scene]];
    camera.centerRect({ x: Position.x[scene], y: Position.y[scene], width, height });
  } else if (scene !== world.selection.scene) return;
  // They are trimmed and moved next, not what was selected before.
  selectEntitiesOnly(world, layers);
  world.canvas?.focus({ preventScroll: true });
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
  const seen = assets.find(({ type, width, height }) => type !== "AUDIO" && width && height);
  const width = Math.round(seen?.width ?? DEFAULT_SCENE.width);
  const height = Math.round(seen?.height ?? DEFAULT_SCENE.height);
  return createScene(world, { x: -width / 2, y: -height / 2, width, height });
}
