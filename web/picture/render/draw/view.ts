import type { EditorWorld } from "@document/world/core";
import type { Affine } from "@document/world/geometry";
import type { DrawContext } from "@picture/paint";
import { includeCulled } from "./culled";
import { setViewsAside } from "./siblings-in-view";
import { renderWorld } from "./world";

/**
 * Draws the world as another camera sees it, on a context of its own. What the person sees, and the regions that
 * their input meets, stay as they are.
 */
export function drawView(
  world: EditorWorld,
  context: DrawContext,
  camera: Affine,
  resolution: number,
  hasGround = true,
): void {
  const { ctx, hitRegions } = world;
  const own = { ctx, hitRegions, camera: world.camera, resolution: world.resolution };
  const takeViewsUp = setViewsAside(world);
  const leaveOutCulled = includeCulled(world);
  Object.assign(world, { ctx: context, hitRegions: [], camera, resolution });
  try {
    renderWorld(world, hasGround);
  } finally {
    Object.assign(world, own);
    leaveOutCulled();
    takeViewsUp();
  }
}
