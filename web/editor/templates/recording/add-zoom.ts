/*
 * Finds room for a new zoom in a template and adds it, or tells the person that there is none. The
 * search runs in whole frames, and only the slot that was found is turned back into seconds.
 */
import { findNearestFreeSlot } from "@document/clips";
import { layerLocalFrame } from "@document/world/animation";
import type { EditorWorld } from "@document/world/core";
import { templates } from "@document/world/templates";
import { notices } from "@ground/page";
import { FAMILIES } from "@templates/families/index";
import { addZoom, zoomClips } from "@templates/families/recording/zooms";
import { editTemplate, shownTemplate } from "@templates/programs";
import { nanoid } from "nanoid";

const USUAL_S = 4;
const SHORTEST_S = 1;
const STEP_FRAMES = 3;

/** Adds a zoom at the playhead, or as near to it as there is room between the others. */
export function addRecordingZoom(world: EditorWorld, host: number): void {
  const template = shownTemplate(world, host);
  const family = template && FAMILIES.get(template.template);
  const surface = templates.getTemplateDrawingSurface(world, host);
  if (!template || !family) return;
  const rate = world.frameRate;
  const toFrames = (seconds: number) => Math.round(seconds * rate);
  const total = Math.max(1, toFrames(family.loopSec(template.params)));
  const taken = zoomClips.list(template.params).map(({ start, end }) => ({
    startFrame: toFrames(start),
    endFrame: toFrames(end),
  }));
  // Without a drawing surface there is no local time to read, so the search begins at the start.
  const playhead = surface === null ? 0 : Math.max(0, Math.round(layerLocalFrame(world, surface)));
  const longest = Math.min(toFrames(USUAL_S), total);
  // Length goes before nearness: a shorter zoom is tried only when the longer fits nowhere. At 30
  // frames a second that is 120, 117 and so on down to 30; a template shorter than a second is
  // tried once, at its full length.
  for (let length = longest; length >= Math.min(longest, toFrames(SHORTEST_S)); length -= STEP_FRAMES) {
    const start = findNearestFreeSlot(taken, Math.min(playhead, total - length), length, total);
    if (start === null) continue;
    editTemplate(world, host, "Add zoom", ({ params }) => ({
      params: addZoom(params, nanoid(10), start / rate, (start + length) / rate),
    }));
    return;
  }
  notices.info("No room for another zoom. Shorten or remove one first.");
}
