import { keepLayout } from "@canvas/edit/frame-layout";
import { isScene } from "@canvas/edit/kinds";
import { reshape, setLayerSide } from "@canvas/edit/transform";
import { applyScaleToContent, collectScalableContent, createDragWriter } from "@canvas/gestures";
import {
  detachComponent,
  EditorTool,
  type EditorWorld,
  hasComponent,
  setComponent,
} from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import { setFrameExportSettings } from "@export/settings";
import { clamp, toHundredths } from "@ground/basics";
import { isTypeReel, resizeTypeReel, sizeWithSides } from "@templates/reels/resize";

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

/** Takes over one side of a layer as it was typed. */
export function writeSide(world: EditorWorld, eid: number, side: Side, value: number): void {
  const factor = value / (world.components.Computed[side][eid] ?? 0);
  if (world.selection.tool === EditorTool.SCALE && isScene(world, eid) && factor > 0 && factor < Infinity) {
    scaleFrame(world, eid, factor);
  } else if (isTypeReel(world, eid) && value > 0) {
    resizeTypeReel(world, eid, sizeWithSides(world, eid, { [side]: value }));
  } else {
    const resize = () => setLayerSide(world, eid, side, value);
    reshape(world, eid, "Resize", isScene(world, eid) ? () => keepLayout(world, eid, resize) : resize);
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

/** The frame rate that can be chosen nearest to another one: it has two places. */
export const clampPreviewFps = (rate: number): number => clamp(toHundredths(rate), 1, 60);

/** Frames per second of a scene's film. */
export function setSceneFrameRate(world: EditorWorld, scene: number, rate: number): void {
  world.history.transaction("Frame rate", () =>
    setComponent(world, scene, world.components.SceneFps, clampPreviewFps(rate)),
  );
  // The film follows. A rate chosen for it alone gives way for good: export settings are no part of undo.
  const { videoFps } = world.components.ExportSettings;
  if (videoFps[scene]) setFrameExportSettings(world, scene, { videoFps: null });
}
