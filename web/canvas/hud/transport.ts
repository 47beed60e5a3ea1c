/*
 * Paints play button, seek bar and sound button on parentless clips that are selected or hovered.
 * The clip's quad is turned into a size in CSS pixels and a matrix along its upper edge,
 * layoutVideoControls places the parts within that size, and drawTransport paints them. Pointer
 * regions are built with the same matrix but returned instead of pushed, so that drawSelection can
 * put them between its frame and its handles.
 */
import { handleTransportGesture } from "@canvas/gestures";
import { entityScreenQuad } from "@document/camera";
import { playedFrames, playsByItself } from "@document/world/animation";
import {
  anyOf,
  ChildOf,
  type EditorWorld,
  type HitRegion,
  hasComponent,
  noneOf,
  PaintKind,
  queryEntities,
} from "@document/world/core";
import type { Affine } from "@document/world/geometry";
import { formatClockTime } from "@ground/basics";
import { layoutVideoControls } from "@picture/paint";
import { drawSpeakerGlyph, fillPauseGlyph, fillPlayGlyph } from "./glyphs";
import { measureText } from "./label-text";
import type { HudFrame } from "./passes";
import { edgeFrame, hudRegion, rectQuad, topEdge, useFrame } from "./style";

const TIME_FONT = "400 10px 'JetBrains Mono', ui-monospace, monospace";

/** The size of a media layer in CSS pixels, and the frame that runs along its upper edge. */
export function mediaFrame(world: EditorWorld, eid: number): { width: number; height: number; mat: Affine } {
  const { resolution } = world;
  const quad = entityScreenQuad(world, eid);
  const top = topEdge(quad);
  // Corners are told apart by identity, which works because topEdge sorts a copy of the list but
  // keeps the point objects. With copied points the starting corner would stay in, and the height
  // would be 0.
  const others = quad.filter((corner) => corner !== top.from && corner !== top.to);
  // Of the two other corners, the nearer one ends the side and the farther one the diagonal: for
  // 160 by 90 the distances are 90 and about 184.
  const height = Math.min(
    ...others.map((corner) => Math.hypot(corner.x - top.from.x, corner.y - top.from.y)),
  );
  return { width: top.length / resolution, height: height / resolution, mat: edgeFrame(top, resolution, 0) };
}

/**
 * A muted clip still counts as having sound; muting is passed to the layout separately.
 */
function hasSound(world: EditorWorld, eid: number): boolean {
  const { Audio, Cache, Paint } = world.components;
  return (
    hasComponent(world, eid, Audio) ||
    (Cache.fills[eid] ?? []).some((fill) => Paint[fill] === PaintKind.VIDEO)
  );
}

/**
 * Play, seek and sound on the clips that lie on the canvas by themselves. The controls lie under the selection's
 * frame but win the pointer over it, so their regions are handed back.
 */
export function drawTransports(frame: HudFrame): HitRegion[] {
  const { world } = frame;
  const { Geometry, Group, Scene, Deleted, Culled, Hidden, Selected, Hovering } = world.components;
  // At rest a clip on the canvas shows its picture and nothing else.
  const layers = queryEntities(world, [
    anyOf(Selected, Hovering),
    anyOf(Geometry, Group),
    noneOf(Scene, Deleted, Culled, Hidden, ChildOf("*")),
  ]);
  const regions: HitRegion[] = [];
  for (const eid of layers) if (playsByItself(world, eid)) drawTransport(frame, eid, regions);
  return regions;
}

function drawTransport({ world, context }: HudFrame, eid: number, regions: HitRegion[]): void {
  const { Computed, Muted, Playback } = world.components;
  const { width, height, mat } = mediaFrame(world, eid);
  const { start, end } = playedFrames(world, eid);
  // Counted from the first played frame and never below 0: with a start of 30, a local time of 75
  // gives 45, or 1.5 seconds at 30 frames a second, and a local time of 20 gives 0.
  const frame = Math.max(0, (Computed.localTime[eid] ?? 0) - start);
  const label = formatClockTime(frame / (world.frameRate || 30));
  // Set before the layout, because the label's width is measured in the context's font. The same
  // font is still in force when the label is written.
  context.font = TIME_FONT;
  const layout = layoutVideoControls({
    width,
    height,
    frame,
    duration: end - start,
    playing: Playback.playing[eid] === 1,
    hasSound: hasSound(world, eid),
    muted: hasComponent(world, eid, Muted),
    labelWidth: measureText(context, label),
  });
  // Without a layout the clip gets neither controls nor regions.
  if (!layout) return;
  const { button, transport } = layout;
  context.save();
  useFrame(context, mat);
  // The shade goes first so that button and bar lie on top of it. The button is drawn even when
  // the layout has no transport.
  if (transport) {
    const { scrim } = transport;
    const shade = context.createLinearGradient(0, scrim.y, 0, scrim.y + scrim.height);
    shade.addColorStop(0, "rgba(0, 0, 0, 0)");
    shade.addColorStop(0.5, "rgba(0, 0, 0, 0.25)");
    shade.addColorStop(1, "rgba(0, 0, 0, 0.6)");
    context.fillStyle = shade;
    context.fillRect(0, scrim.y, width, scrim.height);
  }
  const { cx, cy, radius } = button;
  context.beginPath();
  context.arc(cx, cy, radius, 0, 2 * Math.PI);
  context.fillStyle = "rgba(0, 0, 0, 0.5)";
  context.fill();
  context.fillStyle = "#FFFFFF";
  context.strokeStyle = "#FFFFFF";
  // The glyph's box is centred on the button: a radius of 20 gives a size of 28, starting 14 left
  // of and above the centre.
  const glyph = radius * 1.4;
  context.save();
  context.translate(cx - glyph / 2, cy - glyph / 2);
  (button.paused ? fillPlayGlyph : fillPauseGlyph)(context, glyph);
  context.restore();
  const buttonQuad = rectQuad(mat, cx - radius, cy - radius, 2 * radius, 2 * radius);
  regions.push(hudRegion(`clipplay:${eid}`, buttonQuad, handleTransportGesture));

  if (transport) {
    const { bar, hit, progress, sound } = transport;
    context.beginPath();
    context.roundRect(bar.x, bar.y, bar.width, bar.height, bar.height / 2);
    context.fillStyle = "rgba(255, 255, 255, 0.25)";
    context.fill();
    context.beginPath();
    // The filled part is at least as long as the bar is high, which leaves a round dot at the
    // start: for a bar of 200 by 4, a progress of 0.01 would be 2 but is drawn as 4.
    context.roundRect(bar.x, bar.y, Math.max(bar.height, bar.width * progress), bar.height, bar.height / 2);
    context.fillStyle = "#FFFFFF";
    context.fill();
    regions.push(
      hudRegion(
        `clipseek:${eid}`,
        rectQuad(mat, hit.x, hit.y, hit.width, hit.height),
        handleTransportGesture,
      ),
    );
    if (transport.label) {
      context.fillStyle = "rgba(255, 255, 255, 0.7)";
      context.textAlign = "left";
      context.textBaseline = "middle";
      context.fillText(label, transport.label.x, transport.label.cy);
    }
    if (sound) {
      context.fillStyle = "#FFFFFF";
      // This shift lasts until the final restore, so anything painted after it would be moved too.
      // The region below isn't affected, as it is computed from the matrix and not from the
      // context.
      context.translate(sound.glyph.x, sound.glyph.y);
      drawSpeakerGlyph(context, sound.glyph.size, sound.muted);
      const { x, y, width: hitWidth, height: hitHeight } = sound.hit;
      regions.push(
        hudRegion(`clipsound:${eid}`, rectQuad(mat, x, y, hitWidth, hitHeight), handleTransportGesture),
      );
    }
  }
  context.restore();
}
