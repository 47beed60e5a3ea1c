/*
 * Cuts a template's film at the layer's current time: the family's split function gets the params,
 * that second, the film's length and the number of visible images, and what it returns becomes the
 * new params. The check that tells whether a cut is possible also guards the cut itself.
 */
import { layerLocalFrame } from "@document/world/animation";
import type { EditorWorld } from "@document/world/core";
import { FAMILIES } from "../families/index";
import { visibleSlotImages } from "../slots/edits";
import { editTemplate } from "./edit";
import { currentTemplate } from "./settings";
import { getTemplateDrawingSurface } from "./surfaces";

/** Whether a template shows one film that can be cut on its timeline. */
export function canSplitFilm(world: EditorWorld, host: number): boolean {
  const template = currentTemplate(world, host);
  const canSplit = FAMILIES.get(template?.template ?? "")?.split !== undefined;
  // Only the first stored image is looked at, whether it is shown or hidden.
  return canSplit && world.assets.get(template?.images[0] ?? "")?.type === "VIDEO";
}

/** Cuts the film of a template in two where it is now. */
export function splitScreenVideo(world: EditorWorld, host: number): void {
  const surface = getTemplateDrawingSurface(world, host);
  if (surface === null || !canSplitFilm(world, host)) return;
  // Frame 45 at 30 frames a second gives 1.5.
  const seconds = layerLocalFrame(world, surface) / world.frameRate;
  editTemplate(world, host, "Split screen video", ({ template, params, images }) => {
    const film = world.assets.get(images[0])?.duration ?? 0;
    const next = FAMILIES.get(template)?.split?.(
      params,
      seconds,
      film,
      visibleSlotImages(images, params).length,
    );
    return next ? { params: next } : null;
  });
}
