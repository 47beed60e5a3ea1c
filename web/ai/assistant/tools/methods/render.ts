import { createImageEncoder } from "@canvas/offline";
import type { EditorWorld } from "@document/world/core";
import { velkStillFrameOf } from "@export/stills";

/** Pictures of a layer or frame as base64 texts of PNG files, no wider than asked, without the layers in `omit`. */
export async function renderFrames(
  world: EditorWorld,
  eid: number,
  {
    frames = [velkStillFrameOf(world, eid)],
    maxWidth,
    omit,
  }: { frames?: readonly number[]; maxWidth: number; omit?: ReadonlySet<number> },
): Promise<{ frame: number; png: string }[]> {
  const { width = 0, height = 0 } = {
    width: world.components.Computed.width[eid],
    height: world.components.Computed.height[eid],
  };
  const resolution = width > maxWidth ? Math.max(1, Math.round((height * maxWidth) / width)) : undefined;
  const encoder = await createImageEncoder(world, { eid, frames, resolution, omit });
  const { bounds } = encoder;
  // It may reach beyond its own box.
  if (bounds.width > maxWidth) encoder.resize(Math.max(1, (bounds.height * maxWidth) / bounds.width));
  const result = await encoder.render();
  if (result.type === "error") throw result.error;
  if (result.type === "canceled") throw new Error("Render canceled");
  return result.data.map(({ base64 }, at) => ({ frame: frames[at]!, png: base64 }));
}
