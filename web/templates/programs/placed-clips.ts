/*
 * Matches the clips that a template lists for its parameters, in seconds, with the zoom layers of
 * its host, in frames. Reading goes from layers to template clips; laying out goes the other way
 * and deletes, creates and retimes layers. The zoom segment id links the two.
 */
import { createZoomLayer, getZoomSegmentId, retimeZoomLayers, zoomClipsOf } from "@document/clips";
import { deleteEntity, type EditorWorld } from "@document/world/core";
import { FAMILIES } from "../families/index";
import type { TemplateClip } from "../registry/family";
import { getTemplateDrawingSurface } from "./surfaces";
import type { TemplateSettings } from "./text";

/** In whole frames: that is how clips lie. */
export const textOf = (world: EditorWorld, clips: readonly TemplateClip[]) =>
  clips
    .map(({ id, label, start, end }) =>
      [id, label, ...[start, end].map((time) => Math.round(time * world.frameRate))].join(),
    )
    .sort()
    .join(";");

type Described = Pick<TemplateSettings, "template" | "params">;
export const clipsOf = ({ template }: Described) => FAMILIES.get(template)?.clips;

export function placedClips(world: EditorWorld, host: number): (TemplateClip & { clip: number })[] {
  const { Delay, Name, Trim } = world.components;
  const surface = getTemplateDrawingSurface(world, host);
  // A surface apart from its host has a Delay of its own, which is taken off to get the template's
  // time. At 30 frames per second, a surface at 10 and a clip at 40 trimmed from 0 to 60 give 1 to
  // 3 seconds.
  const first = surface === null || surface === host ? 0 : (Delay[surface] ?? 0);
  return zoomClipsOf(world, host).map((clip) => {
    const begin = (Delay[clip] ?? 0) - first;
    const [start, end] = [Trim.start[clip] ?? 0, Trim.end[clip] ?? 0].map(
      (frame) => (begin + frame) / world.frameRate,
    );
    return { clip, id: getZoomSegmentId(world, clip)!, label: Name[clip] ?? "", start, end };
  });
}

/** Makes the clips lie as the template says. */
export function layOutClips(world: EditorWorld, host: number, template: Described): void {
  const wanted = clipsOf(template)?.list(template.params) ?? [];
  const present = new Set<string>();
  for (const { clip, id } of placedClips(world, host)) {
    // Only the first layer with a wanted id stays; a second one with that id goes, like those no
    // longer listed.
    if (!present.has(id) && wanted.some((entry) => entry.id === id)) present.add(id);
    else deleteEntity(world, clip);
  }
  const inFrames = wanted.map(({ id, label, start, end }) => {
    const startFrame = Math.round(start * world.frameRate);
    // A clip keeps at least one frame: at 30 per second, 1 to 1.01 seconds rounds to 30 and 30, so
    // it ends at 31.
    return { id, label, startFrame, endFrame: Math.max(startFrame + 1, Math.round(end * world.frameRate)) };
  });
  for (const entry of inFrames) if (!present.has(entry.id)) createZoomLayer(world, host, entry);
  retimeZoomLayers(world, host, inFrames);
}
