import { askForFontsAgain } from "@document/fonts/document-fonts";
import { documentSlots, type EditorWorld, notePictureChange, queryEntities } from "@document/world/core";

/** Lets go of all media that layers show. They open again when they are drawn. */
export function releaseShownMedia(world: EditorWorld): void {
  for (const eid of queryEntities(world, [world.components.Geometry]))
    documentSlots.releaseDecoders(world, eid);
}

/**
 * For when the browser has cleared the canvas, as it does after a reset of the graphics card. Whatever was drawn there aside
 * and kept is empty, too: smaller copies of photos, the pictures of films, long texts.
 */
export function renewLostPictures(world: EditorWorld): void {
  releaseShownMedia(world);
  askForFontsAgain();
  notePictureChange();
}
