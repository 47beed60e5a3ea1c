import { hasComponent, parentOf } from "../core/entities";
import type { EditorWorld } from "../core/world";

/** The key of the layer in which a recording shows who speaks. */
export const CAMERA_KEY = "velk-camera";

/**
 * Whether a layer is the camera of the recording it lies in. It keeps its whole film when that one is cut, and plays
 * in the recording's own time.
 */
export function isRecordingCamera(world: EditorWorld, layer: number): boolean {
  const { Key, MountScript } = world.components;
  if (Key[layer] !== CAMERA_KEY || !hasComponent(world, layer, Key)) return false;
  const frame = parentOf(world, layer);
  return frame !== null && hasComponent(world, frame, MountScript);
}
