/*
 * Turns a drag into a selection: the rectangle is rebuilt from the pointer, filled with what it
 * touches, applied to the world and painted in canvas pixels. stretchMarquee hands back empty hit
 * sets, which must be filled before selectInMarquee reads them; only the base set carries over
 * from the marquee before. The selection is thus worked out anew from base plus current hits, and
 * what the rectangle leaves again drops out unless base holds it.
 */
import { clearSelection, selectionTargetOf, setSelection } from "@canvas/edit/selection";
import { isSegmentSelected, setPickedAsKeyframe, setSegmentSelected } from "@document/live";
import { owningLayerOf } from "@document/world/animation";
import { type EditorWorld, hasComponent, queryEntities } from "@document/world/core";
import type { Marquee, TimelineSurface } from "./surface";

/** A rectangle drawn from empty ground selects the clips and keyframes that it touches. */

/** The marquee of this frame, from the press to the pointer. */
export function stretchMarquee(
  { world, pointer }: Pick<TimelineSurface, "world" | "pointer">,
  before: Marquee | null,
): Marquee {
  const { start, position } = pointer;
  const end = position ?? start;
  return {
    x: Math.min(start.x, end.x),
    y: Math.min(start.y, end.y),
    width: Math.abs(end.x - start.x),
    height: Math.abs(end.y - start.y),
    base: before?.base ?? keptSelection(world, pointer.shift),
    clips: new Set(),
    keyframes: new Set(),
    segments: new Set(),
  };
}

/**
 * Later marquees of a drag reuse the first base, so Shift counts at the moment the marquee begins.
 * The scene is taken out so that it doesn't stay selected beside what is found.
 */
function keptSelection(world: EditorWorld, shift: boolean): Set<number> {
  const { Selected } = world.components;
  const kept = new Set(shift ? queryEntities(world, [Selected]) : []);
  if (world.selection.scene !== null) kept.delete(world.selection.scene);
  return kept;
}

/** Selects what this frame's rows found under the marquee. */
export function selectInMarquee(world: EditorWorld, { base, clips, keyframes, segments }: Marquee): void {
  const { Keyframe } = world.components;
  const selected = new Set([...base, ...clips, ...keyframes, ...segments]);
  if (!selected.size) {
    clearSelection(world);
    return;
  }
  for (const eid of selected) {
    if (!hasComponent(world, eid, Keyframe)) continue;
    // A kept keyframe whose segment is touched counts as a segment only, unless the marquee
    // touches the keyframe itself too.
    setPickedAsKeyframe(eid, keyframes.has(eid) || (base.has(eid) && !segments.has(eid)));
    const isSegment = segments.has(eid) || (base.has(eid) && isSegmentSelected(eid));
    setSegmentSelected(eid, isSegment);
  }
  const hasLayer = [...selected].some((eid) => !hasComponent(world, eid, Keyframe));
  // The early return above guarantees a first entry. When keyframes alone are selected, the layer
  // owning this one joins them.
  const [first] = selected;
  const layer = hasLayer ? null : owningLayerOf(world, first);
  if (layer !== null) selected.add(selectionTargetOf(world, layer));
  setSelection(world, selected);
}

export function drawMarquee(
  { ctx, ratio, colors, width, height, marquee }: TimelineSurface,
  rulerHeight: number,
): void {
  if (!marquee) return;
  ctx.save();
  ctx.setTransform(ratio, 0, 0, ratio, 0, 0);
  ctx.beginPath();
  ctx.rect(0, rulerHeight, width, height - rulerHeight);
  ctx.clip();
  ctx.fillStyle = colors.ring;
  ctx.globalAlpha = 0.2;
  ctx.fillRect(marquee.x, marquee.y, marquee.width, marquee.height);
  ctx.globalAlpha = 1;
  ctx.strokeStyle = colors.ring;
  ctx.lineWidth = 1;
  ctx.strokeRect(marquee.x + 0.5, marquee.y + 0.5, marquee.width, marquee.height);
  ctx.restore();
}
