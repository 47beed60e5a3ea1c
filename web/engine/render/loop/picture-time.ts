import type { EditorWorld } from "@engine/world/core";

const drawnAt = new WeakMap<EditorWorld, number>();

/** The time of the last frame that drew on the canvas; what is drawn beside it follows. Without a canvas, the frame's own. */
export const pictureDrawnAt = (world: EditorWorld): number => drawnAt.get(world) ?? world.timestamp.now;

export const notePictureDrawn = (world: EditorWorld): void => void drawnAt.set(world, world.timestamp.now);
