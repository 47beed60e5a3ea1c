import { createImageEncoder } from "@engine/render/offline";
import { type EditorWorld, hasComponent, sceneOf } from "@engine/world/core";
import { getPlayheadFrame } from "./state";

/** The frame of a layer or frame that the person sees now; the first one of what isn't open. */
function shownFrame(world: EditorWorld, eid: number): number {
  const { Computed, Scene } = world.components;
  const playhead = getPlayheadFrame(world);
  if (playhead === null || sceneOf(world, eid) !== world.selection.scene) return 0;
  const start = hasComponent(world, eid, Scene) ? 0 : (Computed.start[eid] ?? 0);
  return Math.max(0, Math.round(playhead - start));
}

/** Pictures of a layer or frame as base64 texts of PNG files, no wider than asked. */
export async function renderFrames(
  world: EditorWorld,
  eid: number,
  { frames = [shownFrame(world, eid)], maxWidth }: { frames?: readonly number[]; maxWidth: number },
): Promise<{ frame: number; png: string }[]> {
  const { width = 0, height = 0 } = {
    width: world.components.Computed.width[eid],
    height: world.components.Computed.height[eid],
  };
  const resolution = width > maxWidth ? Math.max(1, Math.round((height * maxWidth) / width)) : undefined;
  const encoder = await createImageEncoder(world, { eid, frames, resolution });
  const { bounds } = encoder;
  // It may reach beyond its own box.
  if (bounds.width > maxWidth) encoder.resize(Math.max(1, (bounds.height * maxWidth) / bounds.width));
  const result = await encoder.render();
  if (result.type === "error") throw result.error;
  if (result.type === "canceled") throw new Error("Render canceled");
  return result.data.map(({ base64 }, at) => ({ frame: frames[at]!, png: base64 }));
}
