import { adjustments, blendModeOf } from "@engine/render/paint";
import { adjustmentLayers } from "@engine/transforms";
import { type EditorWorld, type HitRegion, hasComponent, sharedPictureState } from "@engine/world/core";
import { isCulled } from "./culled";
import { drawEntity } from "./entity";
import { anyPassApplies, drawHooks } from "./hooks";

/**
 * While one scene plays, those beside it stay as they are. They are drawn once more, on canvases of their own, and then
 * copied from there.
 */
interface KeptScene {
  /** All that its picture depends on, besides what all scenes share. */
  time: number | undefined;
  moment: number;
  /** What can be copied once it was drawn; null when it can't, undefined when nobody has tried. */
  picture?: { image: ImageBitmap; left: number; top: number; regions: readonly HitRegion[] } | null;
}
/** They are drawn anew after this time in any case. */
const LASTS_MS = 5000;
const keptScenes = new WeakMap<EditorWorld, { shared: readonly unknown[]; scenes: Map<number, KeptScene> }>();

/** Whether a scene leaves traces nowhere but in its own box, and nothing else changes it. */
function standsAlone(world: EditorWorld, scene: number): boolean {
  const { Cache, ClipsContent, Computed, Hidden, Scene } = world.components;
  return (
    hasComponent(world, scene, Scene) &&
    hasComponent(world, scene, ClipsContent) &&
    Computed.visibility[scene] !== 0 &&
    !hasComponent(world, scene, Hidden) &&
    !isCulled(world, scene) &&
    !drawHooks.isExcluded(world, scene) &&
    !Cache.shadows[scene]?.length &&
    !Cache.strokes[scene]?.length &&
    !((Computed.blur[scene] ?? 0) > 0) &&
    (Computed.opacity[scene] ?? 1) === 1 &&
    !blendModeOf(world, scene) &&
    !adjustments.effectsWithAdjustments(world, scene).length &&
    !anyPassApplies(world, scene) &&
    !adjustmentLayers.listAdjustmentLayers(world).length
  );
}

/** One for all: making a canvas takes longer than drawing a scene on it. */
let scratch: OffscreenCanvasRenderingContext2D | null = null;

function keep(world: EditorWorld, scene: number): KeptScene["picture"] {
  const { minX, minY, maxX, maxY } = world.components.WorldBounds;
  const { ctx, hitRegions } = world;
  const { width, height } = ctx!.canvas;
  const left = Math.max(0, Math.floor(minX[scene]));
  const top = Math.max(0, Math.floor(minY[scene]));
  const across = Math.min(width, Math.ceil(maxX[scene])) - left;
  const down = Math.min(height, Math.ceil(maxY[scene])) - top;
  if (!(across > 0 && down > 0)) return null;
  const own = (scratch ??= new OffscreenCanvas(1, 1).getContext("2d")!);
  Object.assign(own.canvas, { width: across, height: down });
  const { a, b, c, d, e, f } = ctx!.getTransform();
  own.setTransform(a, b, c, d, e - left, f - top);
  const regions: HitRegion[] = [];
  Object.assign(world, { ctx: own, hitRegions: regions });
  try {
    drawEntity(world, scene);
    drawHooks.flushCompositeBatch(own);
  } finally {
    Object.assign(world, { ctx, hitRegions });
  }
  return { image: own.canvas.transferToImageBitmap(), left, top, regions };
}

/** Each may be as large as the canvas: hundreds of them would gather before the browser cleans up. */
const closePicture = (scene: KeptScene | undefined) => scene?.picture?.image.close();

function forgetScenes(world: EditorWorld): void {
  keptScenes.get(world)?.scenes.forEach(closePicture);
  keptScenes.delete(world);
}

/** Returns what copies scenes that stand still; null while nothing plays. */
export function copyStillScenes(
  world: EditorWorld,
  scenes: readonly number[],
): ((world: EditorWorld, eid: number) => boolean) | undefined {
  const { playing } = world.components.Playback;
  // Another view is drawn in between.
  if (world.ctx!.canvas !== world.canvas) return undefined;
  if (world.mode !== "realtime" || scenes.length < 2 || !scenes.some((scene) => playing[scene] === 1)) {
    forgetScenes(world);
    return undefined;
  }
  const shared = sharedPictureState(world);
  let kept = keptScenes.get(world);
  if (!kept || kept.shared.some((value, at) => !Object.is(value, shared[at]))) {
    forgetScenes(world);
    kept = { shared, scenes: new Map() };
    keptScenes.set(world, kept);
  }
  const { scenes: known } = kept;
  const { a, b, c, d, e, f } = world.ctx!.getTransform();
  return (_world, scene) => {
    const time = world.components.Computed.localTime[scene];
    // Something may have changed without telling.
    const moment = Math.floor(world.timestamp.now / LASTS_MS + scene * 0.37);
    const still = known.get(scene);
    if (!still || still.time !== time) {
      closePicture(still);
      known.set(scene, { time, moment });
      return false;
    }
    if (still.moment !== moment) {
      closePicture(still);
      Object.assign(still, { moment, picture: undefined });
    }
    if (still.picture === undefined) {
      drawHooks.flushCompositeBatch();
      still.picture = standsAlone(world, scene) ? keep(world, scene) : null;
    }
    if (!still.picture) return false;
    drawHooks.flushCompositeBatch();
    const { image, left, top, regions } = still.picture;
    const ctx = world.ctx!;
    ctx.resetTransform();
    ctx.drawImage(image, left, top);
    ctx.setTransform(a, b, c, d, e, f);
    world.hitRegions.push(...regions);
    return true;
  };
}
