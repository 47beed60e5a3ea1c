import { applyScaleToContent, collectScalableContent, createDragWriter } from "@engine/canvas/gestures";
import { boxAround } from "@engine/clips";
import { isScene, isTemplateMount } from "@engine/edit/kinds";
import { reshape, setLayerSide } from "@engine/edit/transform";
import { shiftPosition } from "@engine/transforms";
import {
  detachComponent,
  EditorTool,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  setComponent,
  stackingOrderOf,
} from "@engine/world/core";
import { resizeEntity } from "@engine/world/geometry";
import { setFrameExportSettings } from "@export/settings";
import { isTypeReel, resizeTypeReel } from "@templates/reels/resize";

type Side = "width" | "height";

/** With the Scale tool a frame grows together with everything in it. */
function scaleFrame(world: EditorWorld, frame: number, factor: number): void {
  const { Computed, KeepAspectRatio } = world.components;
  const width = Computed.width[frame] * factor;
  const height = Computed.height[frame] * factor;
  const content = collectScalableContent(world, frame);
  const writer = createDragWriter(world);
  world.history.transaction("Scale frame", () => {
    if (hasComponent(world, frame, KeepAspectRatio)) {
      setComponent(world, frame, KeepAspectRatio, { width, height });
    }
    resizeEntity(world, frame, { width: Math.round(width), height: Math.round(height) });
    applyScaleToContent(world, content, factor, writer);
    writer.finish();
  });
}

/** The size of a frame with one side as given; the other follows where the shape is locked. */
function sizeWithSide(world: EditorWorld, frame: number, side: Side, value: number) {
  const { Computed, KeepAspectRatio } = world.components;
  const size = { width: Computed.width[frame], height: Computed.height[frame] };
  const isLocked = hasComponent(world, frame, KeepAspectRatio);
  const factor = isLocked ? value / size[side] : 1;
  const scaled = { width: Math.round(size.width * factor), height: Math.round(size.height * factor) };
  return { ...scaled, [side]: Math.round(value) };
}

/** Takes over one side of a layer as it was typed. */
export function writeSide(world: EditorWorld, eid: number, side: Side, value: number): void {
  const factor = value / (world.components.Computed[side][eid] ?? 0);
  if (world.selection.tool === EditorTool.SCALE && isScene(world, eid) && factor > 0 && factor < Infinity) {
    scaleFrame(world, eid, factor);
  } else if (isTypeReel(world, eid) && value > 0) {
    resizeTypeReel(world, eid, sizeWithSide(world, eid, side, value));
  } else {
    const resize = () => setLayerSide(world, eid, side, value);
    reshape(world, eid, "Resize", isScene(world, eid) ? () => keepLayout(world, eid, resize) : resize);
  }
}

/** The layers of a frame without rules of their own for how they follow its size. */
function freeLayers(world: EditorWorld, parent: number): number[] {
  const { Constraint, Sequential } = world.components;
  return stackingOrderOf(world, parent).flatMap((eid) => {
    if (hasComponent(world, eid, Sequential)) return freeLayers(world, eid);
    return hasComponent(world, eid, Constraint) ? [] : [eid];
  });
}

/** How far a box may miss the middle through rounding. */
const OFF_MIDDLE = 1;

/** How far something in the middle of a frame has to go when that becomes larger or smaller; all else stays. */
function wayToMiddle(start: number, length: number, before: number, after: number): number {
  if (Math.abs(2 * start + length - before) > 2 * OFF_MIDDLE) return 0;
  // From middle to middle: the rounding of many small steps would add up.
  return Math.round((after - length) / 2) - Math.round((before - length) / 2);
}

/** Keeps what lies in the middle of a frame there, and lets a plain ground go on covering all of it. */
function keepLayout(world: EditorWorld, frame: number, resize: () => void): void {
  const { AssetId, Cache, Computed, Geometry } = world.components;
  const before = { width: Computed.width[frame], height: Computed.height[frame] };
  const layers = freeLayers(world, frame).map((eid) => {
    const box = boxAround(world, [eid]);
    const isPlain = (Cache.fills[eid] ?? []).every((fill) => !hasComponent(world, fill, AssetId));
    const covers = box.x === 0 && box.y === 0 && box.width === before.width && box.height === before.height;
    return { eid, box, isGround: covers && isPlain && Geometry[eid] === GeometryKind.RECT };
  });
  resize();
  const size = { width: Computed.width[frame], height: Computed.height[frame] };
  for (const { eid, box, isGround } of layers) {
    if (isGround) {
      const fill = () => resizeEntity(world, eid, { ...size });
      // Templates lay themselves out.
      if (isTemplateMount(world, eid)) fill();
      else keepLayout(world, eid, fill);
    } else
      shiftPosition(world, eid, {
        x: wayToMiddle(box.x, box.width, before.width, size.width),
        y: wayToMiddle(box.y, box.height, before.height, size.height),
      });
  }
}

/** Gives a frame one of the listed sizes; a locked shape is locked to the new one. */
export function applyFrameSize(
  world: EditorWorld,
  frame: number,
  { width, height }: { width: number; height: number },
): void {
  const { KeepAspectRatio } = world.components;
  world.history.transaction("Resize frame", () => {
    if (hasComponent(world, frame, KeepAspectRatio)) {
      setComponent(world, frame, KeepAspectRatio, { width, height });
    }
    keepLayout(world, frame, () => resizeEntity(world, frame, { width, height }));
  });
}

export function toggleAspectLock(world: EditorWorld, eid: number): void {
  const { Computed, KeepAspectRatio } = world.components;
  const width = Computed.width[eid] ?? 0;
  const height = Computed.height[eid] ?? 0;
  if (hasComponent(world, eid, KeepAspectRatio)) detachComponent(world, eid, KeepAspectRatio);
  else if (width > 0 && height > 0) setComponent(world, eid, KeepAspectRatio, { width, height });
}

export const DEFAULT_FRAME_RATE = 30;

/** Frames per second of a scene's film, to two places. */
export function setSceneFrameRate(world: EditorWorld, scene: number, rate: number): void {
  const rounded = Math.min(60, Math.max(1, Math.round(rate * 100) / 100));
  world.history.transaction("Frame rate", () =>
    setComponent(world, scene, world.components.SceneFps, rounded),
  );
  // The film follows. A rate chosen for it alone gives way for good: export settings are no part of undo.
  const { videoFps } = world.components.ExportSettings;
  if (videoFps[scene]) setFrameExportSettings(world, scene, { videoFps: null });
}
