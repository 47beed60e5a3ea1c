/*
 * Puts a template into the project and returns its frame. An entry with a frame places itself; for
 * any other the preset is loaded, filled with the project's pictures and mounted, and the view
 * then zooms to it.
 */
import { zoomToFitFrame } from "@document/camera";
import type { EditorWorld } from "@document/world/core";
import { mountTemplatePreset } from "../programs";
import { type CatalogueEntry, loadPreset } from ".";
import { firstPicturesFor } from "./first-pictures";

/** Places a template in a frame of its own, as one step, and shows it. */
export async function placeTemplate(world: EditorWorld, entry: CatalogueEntry): Promise<number> {
  if (entry.frame) {
    const frame = await entry.frame.place(world);
    // Compared with null, so that a frame numbered 0 would still count.
    if (frame === null) throw new Error("It has no layers.");
    return frame;
  }
  const preset = await loadPreset(entry);
  const images = firstPicturesFor(world, entry.family, preset.params);
  const frame = await mountTemplatePreset(world, entry.family, preset, { images });
  zoomToFitFrame(world, frame);
  return frame;
}
