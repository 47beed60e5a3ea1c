import { type PlacedRow, rowsBetween } from "@canvas/edit/rows";
import { truncateTextToWidth } from "@canvas/hud";
import { TIMELINE_METRICS, timelineScrollY } from "@document/clips";
import {
  attachComponent,
  ChildOf,
  detachComponent,
  entityExists,
  hasComponent,
  isLayer,
  noneOf,
  PaintKind,
  queryEntities,
} from "@document/world/core";
import { listTemplateCameraHoldRanges } from "@document/world/templates";
import { dropClipPeaks } from "@picture/media/audio";
import { dropClipThumbnails } from "@picture/media/thumbnails";
import { drawTimelineClip } from "../clips/draw-clip";
import { openSubItem, subItemLabel } from "../sub-items";
import { drawKeyframeTrack } from "./keyframe-track";
import type { TimelineSurface } from "./surface";

const VIEW_MARGIN = 10;
const BAND_INSET = 4;

/** Draws the rows in view: clips, keyframes, and what belongs to the scene itself. */
export function drawTracks(surface: TimelineSurface): void {
  const { world, ctx, rows, height, width, marquee } = surface;
  const { rulerHeight } = TIMELINE_METRICS;
  surface.enterHeader();
  ctx.save();
  ctx.beginPath();
  ctx.rect(surface.from, rulerHeight, width, height - rulerHeight);
  ctx.clip();
  // All names on the tracks look alike, and setting a font is slow.
  ctx.font = TIMELINE_METRICS.labelFont;
  ctx.textBaseline = "middle";
  const top = timelineScrollY(world);
  // A marquee reaches rows that were scrolled away since it began.
  const seen = marquee ? rows.list : rowsBetween(rows, top, top + height - rulerHeight);
  for (const placed of seen) {
    // An undo since the last frame can have taken what the row stood for.
    if (!entityExists(world, placed.row.eid)) continue;
    surface.enterRow(placed.top);
    drawRow(surface, placed);
  }
  ctx.restore();
}

function drawRow(surface: TimelineSurface, placed: PlacedRow): void {
  const { row, clip } = placed;
  const holder = clip ?? surface.rows.root;
  if (row.kind === "geometry") {
    drawClipRow(surface, placed);
    return;
  }
  if (row.kind === "sub-item" && clip === null && !placed.parent) drawSubItemBand(surface, row);
  if (holder === null) return;
  if (row.kind === "keyframe-track") drawKeyframeTrack(surface, row.eid, holder);
  for (const merged of row.velkMergedTracks ?? []) drawKeyframeTrack(surface, merged.eid, holder);
}

function drawClipRow(surface: TimelineSurface, { row, height, clip: container }: PlacedRow): void {
  const { world, ctx, from, to, width, colors } = surface;
  const { Sequential, Hovering, Hidden, Computed } = world.components;
  const isHovered = hasComponent(world, row.eid, Hovering);
  if (isHovered) {
    ctx.fillStyle = colors.hover;
    ctx.globalAlpha = 0.5;
    ctx.fillRect(from, 0, width, height);
    ctx.globalAlpha = 1;
  }
  // The clips of a sequence are drawn on its own row.
  if (container !== null && hasComponent(world, container, Sequential)) return;
  ctx.save();
  if (hasComponent(world, row.eid, Hidden) && !isHovered) ctx.globalAlpha = 0.5;
  for (const clip of clipsOfRow(surface, row)) {
    const isSeen =
      surface.x(Computed.end[clip]) >= from - VIEW_MARGIN &&
      surface.x(Computed.start[clip]) <= to + VIEW_MARGIN;
    if (isSeen) {
      drawTimelineClip(surface, clip, height);
      clearHolds(surface, clip, height, isHovered);
    } else {
      dropClipThumbnails(clip);
      dropClipPeaks(clip);
    }
  }
  ctx.restore();
}

/** The camera of a recording shows nobody where the recording itself was cut away: its clip has gaps there. */
function clearHolds(
  { world, ctx, x, colors }: TimelineSurface,
  clip: number,
  height: number,
  isHovered: boolean,
) {
  for (const { startFrame, endFrame } of listTemplateCameraHoldRanges(world, clip)) {
    const [left, width] = [x(startFrame), x(endFrame) - x(startFrame)];
    ctx.clearRect(left, 0, width, height);
    if (!isHovered) continue;
    ctx.fillStyle = colors.hover;
    ctx.globalAlpha = 0.5;
    ctx.fillRect(left, 0, width, height);
    ctx.globalAlpha = 1;
  }
}

/** The clips that share a row; those in the hand come last and so lie on top. */
function clipsOfRow({ world }: TimelineSurface, { eid, velkZoomClips }: PlacedRow["row"]): number[] {
  const { Sequential, Deleted, ClipDragOrigin, TrimDragOrigin } = world.components;
  if (!velkZoomClips && !hasComponent(world, eid, Sequential)) return [eid];
  const clips =
    velkZoomClips ??
    queryEntities(world, [noneOf(Deleted), ChildOf(eid)]).filter((child) => isLayer(world, child));
  const isHeld = (clip: number) =>
    hasComponent(world, clip, ClipDragOrigin) || hasComponent(world, clip, TrimDragOrigin);
  return clips.toSorted((a, b) => Number(isHeld(a)) - Number(isHeld(b)));
}

let hoveredBand: number | null = null;

/** The scene's own fills and effects last as long as it does. */
function drawSubItemBand(surface: TimelineSurface, { eid, velkMergedTracks }: PlacedRow["row"]): void {
  const { world, ctx, colors, from, to, rows } = surface;
  const { Computed, Trim, Effect, Paint, Hovering, Selected } = world.components;
  const root = rows.root;
  if (root === null) return;
  const start = surface.x(hasComponent(world, root, Trim) ? (Computed.start[root] ?? 0) : 0);
  const end = surface.x(Computed.end[root] ?? 0);
  const left = Math.max(start, from - 20);
  const width = Math.min(end, to + 20) - left;
  if (width <= 0) return;
  const height = TIMELINE_METRICS.otherRowHeight - 2 * BAND_INSET;
  const band = surface.region(`band/${eid}`, left, BAND_INSET, width, height);
  if (band.hovering !== (hoveredBand === eid)) {
    // The row in the layer list lights up along with it.
    hoveredBand = band.hovering ? eid : null;
    if (band.hovering) attachComponent(world, eid, Hovering, false);
    else detachComponent(world, eid, Hovering, false);
  }
  if (band.clicked) openSubItem(world, eid);

  const isEffect = hasComponent(world, eid, Effect) || Paint[eid] === PaintKind.SHADER;
  const kind = colors.clip[isEffect ? "adjustment" : "scene"];
  const isSelected = hasComponent(world, eid, Selected);
  ctx.save();
  ctx.beginPath();
  ctx.roundRect(left, BAND_INSET, width, height, 4);
  ctx.clip();
  ctx.globalAlpha = hasComponent(world, eid, Hovering) ? 1 : 0.85;
  ctx.fillStyle = kind.background;
  ctx.fillRect(left, BAND_INSET, width, height);
  ctx.globalAlpha = 1;
  ctx.fillStyle = kind.foreground;
  const textLeft = Math.max(start, from) + 6;
  // Keyframes take the place of the name, which stands in the layer list too.
  const text = velkMergedTracks
    ? null
    : truncateTextToWidth(ctx, subItemLabel(world, eid), end - textLeft - 6);
  if (text) ctx.fillText(text, textLeft, BAND_INSET + height / 2 + 0.5);
  ctx.strokeStyle = isSelected ? colors.ring : colors.edge;
  ctx.lineWidth = isSelected ? 4 : 2;
  ctx.stroke();
  ctx.restore();
}
