/*
 * Shifts a text sideways once its width has changed, so that its centre or right edge stays put.
 * It lays the text out again, compares the new width with the earlier one from the caller, and
 * moves either the x keyframes or, without any, the position itself.
 */
import { findKeyframeTrack, keyframesOf } from "../animation/channels";
import { GeometryKind, TextAlign } from "./codes";
import { documentSlots } from "./document-slots";
import { hasComponent } from "./entities";
import { setComponent } from "./set-component";
import type { EditorWorld } from "./world";

/** Keeps a centred or right-aligned text in place while its width changes. */
export function keepTextAlignment(world: EditorWorld, eid: number, previousWidth: number | undefined): void {
  const { AnchorPosition, Computed, Geometry, Keyframe, Position, Size, TextCache, TextStyle } =
    world.components;
  if (world.history.replaying || world.suspended.rows) return;
  if (!(TextCache.tokens[eid] as unknown[] | undefined)?.length) return;
  if (!previousWidth || !(previousWidth > 0) || Geometry[eid] !== GeometryKind.TEXT) return;
  if (hasComponent(world, eid, Size) || hasComponent(world, eid, AnchorPosition)) return;
  const align = TextStyle.textAlign[eid] ?? TextAlign.LEFT;
  if (align !== TextAlign.CENTER && align !== TextAlign.RIGHT) return;

  documentSlots.layoutText(world, eid);
  const grown = (Computed.width[eid] ?? previousWidth) - previousWidth;
  if (Math.abs(grown) < 0.5) return;
  // A centred text that grows from 100 to 120 moves by -10, a right-aligned one by -20; when the
  // text shrinks, the sign turns round.
  const shift = align === TextAlign.CENTER ? -grown / 2 : -grown;
  const track = findKeyframeTrack(world, eid, "position.x");
  const keyframes = track === null ? [] : keyframesOf(world, track);
  // Each keyframe gets the same shift, so the distances the text travels between them stay as they
  // were.
  for (const keyframe of keyframes) {
    setComponent(world, keyframe, Keyframe, { value: Keyframe.value[keyframe] + shift });
  }
  if (!keyframes.length) setComponent(world, eid, Position, { x: (Position.x[eid] ?? 0) + shift });
}
