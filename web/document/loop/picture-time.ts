import type { EditorWorld } from "@document/world/core";

const drawnAt = new WeakMap<EditorWorld, number>();

/** The time of the last frame that drew on the canvas; what is drawn beside it follows. Without a canvas, the frame's own. */
export const pictureDrawnAt = (world: EditorWorld): number => drawnAt.get(world) ?? world.timestamp.now;

export const notePictureDrawn = (world: EditorWorld): void => void drawnAt.set(world, world.timestamp.now);

const layersDrawn = new WeakMap<EditorWorld, number>();

/** The time of the last frame that drew the layers anew. Until another one does, pictures taken of them hold. */
export const layersDrawnAt = (world: EditorWorld): number => layersDrawn.get(world) ?? world.timestamp.now;

export const noteLayersDrawn = (world: EditorWorld): void => void layersDrawn.set(world, world.timestamp.now);
