import { copyForFilm } from "@canvas/offline";
import { type EditorWorld, isLive } from "@document/world/core";
import type { SceneFilm } from "./job";
import { sceneFrameRange, sceneGround } from "./range";

/** Takes a scene as it is now. Who renders it several times gets the same film each time. */
export function takeSceneFilm(world: EditorWorld, scene: number): SceneFilm {
  if (!isLive(world, scene)) throw new Error("This scene was deleted, so there is nothing to export.");
  const { Computed } = world.components;
  return {
    copy: copyForFilm(world, scene),
    width: Computed.width[scene] ?? 0,
    height: Computed.height[scene] ?? 0,
    range: sceneFrameRange(world, scene),
    ground: sceneGround(world, scene),
  };
}
