/*
 * Moves a whole layer with the motions that texts play letter by letter. An animator's settings
 * and strength become an eased progress, the progress becomes a pose, and the pose is worked into
 * the layer's computed values; previews enter at the second step with settings of their own. Tilts
 * and windows don't fit into those values and are registered apart.
 */
import {
  evaluateUnitState,
  getAnimationStrength,
  getAnimatorEasingAt,
  isTextOnlyMotion,
  previewedEntity,
  readTextAnimator,
  resolveAnimatorChannels,
  type UnitPose,
} from "@document/text-animator";
import {
  type AnimatorChannels,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  parentOf,
  TextMotion,
} from "@document/world/core";
import type { Point } from "@document/world/geometry";
import { clamp01 } from "@ground/basics";
import { scaleChannelsToRepeats } from "@picture/text";
import { hasDrawPass } from "../draw";
import { registerLayerTilt } from "./layer-tilts";
import { registerLayerWindow } from "./layer-windows";
import { scaleVolume } from "./volume";

export const isText = ({ components: { Geometry } }: EditorWorld, layer: number): boolean =>
  Geometry[layer] === GeometryKind.TEXT;

/**
 * Lets a text animator move a shape, a picture or a group as a whole. With `layers`, only when its layer is
 * among them.
 */
export function applyLayerTextAnimator(
  world: EditorWorld,
  animator: number,
  layers?: ReadonlySet<number>,
): void {
  const { Computed, Deleted, Hidden } = world.components;
  const layer = parentOf(world, animator);
  if (layer === null || (layers && !layers.has(layer))) return;
  if (isText(world, layer) || Computed.visibility[layer] === 0) return;
  if (hasComponent(world, layer, Deleted) || hasComponent(world, animator, Hidden)) return;
  // The preview moves this layer by itself, and both together would count twice.
  if (previewedEntity(world) === layer) return;
  const { motion, amount, channels } = readTextAnimator(world, animator);
  if (isTextOnlyMotion(motion)) return;
  const ease = getAnimatorEasingAt(world, animator, Computed.localTime[layer] ?? 0);
  const progress = ease(getAnimationStrength(world, animator));
  applyAnimatorToLayer(
    world,
    layer,
    motion,
    amount,
    scaleChannelsToRepeats(world, layer, channels),
    progress,
  );
}

/** Adds a motion at `progress` to what the layer shows so far in this frame. */
export function applyAnimatorToLayer(
  world: EditorWorld,
  layer: number,
  motion: TextMotion,
  amount: number,
  channels: AnimatorChannels | null,
  progress: number,
): void {
  const { Computed } = world.components;
  if (motion === TextMotion.DRAW) {
    const start = Computed.trimStart[layer] ?? 0;
    // The end travels from the trim's start to where it stood: from 0.2 to 1, half way gives 0.6.
    Computed.trimEnd[layer] = start + ((Computed.trimEnd[layer] ?? 1) - start) * clamp01(progress);
    return;
  }
  const pose = evaluateUnitState({ motion, amount, channels }, progress);
  // A volume motion takes the pose's alpha as loudness and leaves the picture alone.
  if (motion === TextMotion.VOLUME) {
    Computed.volume[layer] = scaleVolume(Computed.volume[layer] ?? 0, pose.alpha);
    return;
  }
  // A pose without a shift needs no window, so a layer that has arrived registers none.
  const shift =
    pose.mask && (pose.dx !== 0 || pose.dy !== 0)
      ? comeThroughWindow(world, layer, pose, resolveAnimatorChannels({ motion, amount, channels }))
      : { x: pose.dx, y: pose.dy };
  const { tiltX = 0, tiltY = 0, persp = 0 } = pose;
  const tilted = persp > 0 && (tiltX !== 0 || tiltY !== 0);
  if (tilted) registerLayerTilt(world, layer, { rotateX: tiltX, rotateY: tiltY, perspective: persp });
  // Where nothing draws tilted layers, the turn shows as a flat one.
  const isDrawnTilted = tilted && hasDrawPass("layer3d");
  // Factors multiply and distances add up, so several animators combine on one layer. Applying the
  // same one twice in a frame would double its motion.
  Computed.opacity[layer] *= pose.alpha * pose.wipe;
  Computed.offsetX[layer] += shift.x;
  Computed.offsetY[layer] += shift.y;
  Computed.scaleX[layer] *= pose.scale * (isDrawnTilted ? 1 : pose.sx);
  Computed.scaleY[layer] *= pose.scale * (isDrawnTilted ? 1 : pose.sy);
  Computed.rotation[layer] += pose.rotation;
  Computed.skewX[layer] += pose.skewX;
  Computed.skewY[layer] += pose.skewY;
  Computed.blur[layer] += pose.blur;
}

/** Lets a masked layer come through a window, starting out of sight however short its way is. */
function comeThroughWindow(world: EditorWorld, layer: number, pose: UnitPose, channels: Point | null): Point {
  const { Computed } = world.components;
  const wholeWay = (way = 0, size = 0, scale = 1) => Math.max(Math.abs(way), size * Math.abs(scale));
  // This reads the scale before the caller multiplies the pose's own into it, so the window keeps
  // its size while the layer grows.
  const wayX = wholeWay(channels?.x, Computed.width[layer], Computed.scaleX[layer]);
  const wayY = wholeWay(channels?.y, Computed.height[layer], Computed.scaleY[layer]);
  // Stretches the shift to the whole way and keeps its share and direction: 10 of 20 on a layer
  // 100 wide becomes 50 of 100. An axis without a way keeps its shift, which also avoids dividing
  // by zero.
  const shift = {
    x: channels?.x ? (pose.dx * wayX) / Math.abs(channels.x) : pose.dx,
    y: channels?.y ? (pose.dy * wayY) / Math.abs(channels.y) : pose.dy,
  };
  registerLayerWindow(world, layer, { ...shift, wayX, wayY });
  return shift;
}
