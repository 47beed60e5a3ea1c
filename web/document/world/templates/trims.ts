import { hasComponent, onComponent, parentOf } from "../core/entities";
import { setComponent } from "../core/set-component";
import { setFollowing } from "../core/upkeep";
import type { EditorWorld } from "../core/world";
import { isTemplateLayer, templates } from "./services";

/** Frames per second in which templates count their templates. */
const TEMPLATE_CLIP_RATE = 30;

/**
 * Makes the duration of a template follow its clip, when the clip is trimmed in the timeline. It belongs to the same
 * step: one undo brings back both.
 */
export function followTemplateTrims(world: EditorWorld): void {
  const { Deleted, Delay, Key, Trim, TrimDragOrigin } = world.components;
  /** The layers whose clips were trimmed in the open step, by the hosts of the templates that draw into them. */
  const trimmed = new Map<number, number>();

  const clipFrames = (clip: number) => Math.max(1, Math.round(Trim.end[clip] - Trim.start[clip]));

  /** A frame that shows nothing but a template layer lasts as long as that. */
  function fitFrame(layer: number, set: typeof setFollowing): void {
    if (hasComponent(world, layer, Deleted) || !templates.isOwnClip(world, layer)) return;
    const frame = parentOf(world, layer);
    const end = Math.max(0, Math.round(Delay[layer] ?? 0)) + clipFrames(layer);
    if (frame === null || (Trim.start[frame] === 0 && Trim.end[frame] === end)) return;
    set(world, frame, Trim, { start: 0, end });
  }

  world.history.velkOnStepEnd(() => {
    for (const [host, clip] of trimmed) {
      if (hasComponent(world, host, Deleted)) continue;
      const isLayer = host === clip;
      if (Key[host] && (!isLayer || templates.isOwnClip(world, host))) {
        const seconds = Math.round((clipFrames(clip) / TEMPLATE_CLIP_RATE) * 100) / 100;
        templates.setDuration(world, host, seconds);
      }
      if (isLayer) fitFrame(host, setComponent);
    }
    trimmed.clear();
  });
  world.history.velkOnRollback(
    () => {},
    () => trimmed.clear(),
  );

  onComponent(world, "set", Trim, (eid) => {
    if (world.mode !== "realtime" || world.suspended.rows || world.history.restoring) return;
    const parent = parentOf(world, eid);
    const isDraggedSurface =
      hasComponent(world, eid, TrimDragOrigin) &&
      parent !== null &&
      templates.hostKind(world, parent) === "scene" &&
      templates.getTemplateDrawingSurface(world, parent) === eid;
    if (isDraggedSurface) trimmed.set(parent, eid);
    else if (isTemplateLayer(world, eid) && templates.getTemplateDrawingSurface(world, eid) === eid) {
      if (world.history.isTransacting) trimmed.set(eid, eid);
      queueMicrotask(() => fitFrame(eid, setFollowing));
    }
  });
}
