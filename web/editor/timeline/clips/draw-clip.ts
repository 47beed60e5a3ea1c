import { isAudioLayer } from "@canvas/edit/kinds";
import { selectionTargetOf, selectLayerRow } from "@canvas/edit/selection";
import { fitLabelText, measureText } from "@canvas/hud";
import { clipRate, TIMELINE_METRICS } from "@document/clips";
import { type AssetRecord, awaitedPictureOf, type TranscriptWord } from "@document/sources";
import { type EditorWorld, GeometryKind, hasComponent, setComponent } from "@document/world/core";
import { directionOf, inOwnDirection, joinWords } from "@ground/basics";
import { drawAudioClipWaveform } from "@picture/media/audio";
import { CAPTION_PRESETS, captionPresetOf } from "@picture/media/captions";
import { drawVideoClipThumbnails } from "@picture/media/thumbnails";
import type { ClipColors, ClipKind } from "../canvas/colors";
import { boxesMeet, type TimelineSurface } from "../canvas/surface";
import { recordingOnTimeline } from "../strip/recording";
import { clipAsset, clipKind, clipPicture, hasClipPictures } from "./clip-media";
import { moveClips } from "./move-clips";
import { trimClip } from "./trim-clip";

const { clipRadius, labelHeight, labelPadding, labelledRowHeight } = TIMELINE_METRICS;
/** A clip of a frame or two can still be seen and hit. */
const SMALLEST_WIDTH = 3;
/** Drawn beyond the view, so that a clip's ends don't show at its edges. */
const OVERHANG = 20;
const MAX_HANDLE = 8;
/** Narrower clips have no room for handles and get them at their outer sides, once they are selected. */
const NARROW = 12;
const SMALL_ROW = 40;
/** Behind a name that stands on a picture or a waveform. */
const NAME_GROUND_HEIGHT = 16;
const GROUND_PADDING = 4;
const ON_PICTURES = { ground: "rgb(0 0 0 / 0.6)", text: "#ffffff" };

/** The visible part of a clip's bar. */
interface Bar {
  left: number;
  width: number;
  height: number;
}

/** Draws a clip into the current row and lets the pointer select, move and trim it. */
export function drawTimelineClip(surface: TimelineSurface, clip: number, rowHeight: number): void {
  const { world, ctx, colors, from, to } = surface;
  const { Computed, Selected } = world.components;
  const start = surface.x(Computed.start[clip] ?? 0);
  const end = Math.max(surface.x(Computed.end[clip] ?? 0), start + SMALLEST_WIDTH);
  if (end < from || start > to) return;
  const target = selectionTargetOf(world, clip);
  const isSelected = hasComponent(world, target, Selected);
  handleClip(surface, clip, target, { start, end, rowHeight, isSelected });

  const left = Math.max(start, from - OVERHANG);
  const bar: Bar = { left, width: Math.min(end, to + OVERHANG) - left, height: rowHeight };
  const asset = clipAsset(world, clip);
  const kind = clipKind(world, clip, asset);
  const clipColors = colors.clip[kind];
  ctx.save();
  traceBar(ctx, bar);
  ctx.clip();
  ctx.fillStyle = clipColors.background;
  ctx.fillRect(bar.left, 0, bar.width, bar.height);
  if (kind === "group") drawGroupClipContent(surface, clip, bar, clipColors);
  else if (asset) drawMedia(surface, clip, bar, asset, start);
  if (kind === "caption") drawCaptionBlocks(surface, clip, bar, clipColors);
  if (kind !== "caption" || rowHeight >= SMALL_ROW) drawLabel(surface, clip, bar, end, kind, asset);
  // Of a clip of a few pixels the edge would leave nothing.
  if (isSelected || end - start > 2 * SMALLEST_WIDTH) {
    traceBar(ctx, bar);
    ctx.strokeStyle = isSelected ? colors.ring : colors.edge;
    // Half of it is clipped away.
    ctx.lineWidth = isSelected ? 4 : 2;
    ctx.stroke();
  }
  ctx.restore();
}

function traceBar(ctx: CanvasRenderingContext2D, { left, width, height }: Bar): void {
  ctx.beginPath();
  ctx.roundRect(left, 0, width, height, clipRadius);
}

interface ClipBox {
  start: number;
  end: number;
  rowHeight: number;
  isSelected: boolean;
}

function handleClip(surface: TimelineSurface, clip: number, target: number, box: ClipBox): void {
  const { world, pointer, marquee } = surface;
  const { start, end, rowHeight, isSelected } = box;
  const width = end - start;
  const body = surface.region(`clip/${clip}`, start, 0, width, rowHeight);
  surface.addTarget("clip", target, start, 0, width, rowHeight);
  if (marquee && boxesMeet(surface.place(start, 0, width, rowHeight), marquee)) marquee.clips.add(target);
  if (body.clicked) selectLayerRow(world, clip, target, pointer);
  // What a template draws on stays with it. Only the length of a whole frame can be changed.
  const isSurface = target !== clip;
  if (isSurface && !hasComponent(world, target, world.components.Scene)) return;
  // That of a recording is cut on the strip of its film.
  if (isSurface && recordingOnTimeline(world)?.host === target) return;
  if (body.dragging && !isSurface) surface.begin(() => moveClips(world, clip));

  const isNarrow = width < NARROW;
  if (isNarrow && !isSelected) return;
  const handle = isNarrow ? MAX_HANDLE : Math.min(width / 3, MAX_HANDLE);
  const outside = isNarrow ? handle : 0;
  for (const edge of isSurface ? (["end"] as const) : (["start", "end"] as const)) {
    const isStart = edge === "start";
    const left = isStart ? start - outside : end - handle + outside;
    const touch = surface.region(`clip/${clip}/${edge}`, left, 0, handle, rowHeight);
    if (touch.hovering) surface.cursor = isStart ? "trim-right" : "trim-left";
    if (touch.clicked) selectLayerRow(world, clip, target, pointer);
    if (touch.dragging) surface.begin(() => trimClip(world, clip, edge, isSurface));
  }
}

function drawMedia(
  surface: TimelineSurface,
  clip: number,
  bar: Bar,
  asset: AssetRecord,
  start: number,
): void {
  const { world, ctx, width, colors } = surface;
  const row = { ctx, rowHeight: bar.height, width };
  const isSound =
    isAudioLayer(world, clip) ||
    asset.type === "AUDIO" ||
    (asset.type === "VIDEO" && hasComponent(world, clip, world.components.PictureOff));
  const awaited = isSound ? undefined : awaitedPictureOf(world, asset.id);
  if (awaited || asset.type === "IMAGE" || asset.type === "SEQUENCE") {
    drawPictures(ctx, bar, awaited ?? clipPicture(asset), start);
  } else if (isSound) {
    const offsetY = bar.height > SMALL_ROW ? labelHeight : 2;
    drawAudioClipWaveform(world, row, clip, { asset, color: colors.clip.audio.primary, offsetY, padding: 4 });
  } else if (asset.type === "VIDEO") {
    drawVideoClipThumbnails(world, row, clip, { asset, color: colors.clip.video.primary });
  }
}

/** The same picture over and over, beginning at the clip's start. */
function drawPictures(
  ctx: CanvasRenderingContext2D,
  bar: Bar,
  picture: ImageBitmap | null,
  start: number,
): void {
  if (!picture) return;
  const width = Math.max(8, Math.round((bar.height * picture.width) / picture.height));
  const skipped = Math.max(0, Math.floor((bar.left - start) / width));
  for (let x = start + skipped * width; x < bar.left + bar.width; x += width) {
    ctx.drawImage(picture, x, 0, width, bar.height);
  }
}

/** What stands in a group, as bars without names. */
function drawGroupClipContent(
  { world, ctx, x }: TimelineSurface,
  group: number,
  bar: Bar,
  { primary }: ClipColors,
): void {
  const { Cache, Computed, Deleted } = world.components;
  const height = bar.height - labelHeight;
  if (height < 12) return;
  ctx.fillStyle = primary;
  // Where several play at once, it shows.
  ctx.globalAlpha *= 0.25;
  const [first, last] = [Computed.start[group], Computed.end[group]];
  for (const child of Cache.children[group] ?? []) {
    if (hasComponent(world, child, Deleted)) continue;
    const left = Math.max(x(Math.max(Computed.start[child], first)), bar.left);
    const right = Math.min(x(Math.min(Computed.end[child], last)), bar.left + bar.width);
    if (right - left < 2) continue;
    ctx.beginPath();
    ctx.roundRect(left, labelHeight, right - left, height, clipRadius);
    ctx.fill();
  }
  ctx.globalAlpha *= 4;
}

const captionName = ({ label }: { label: string }) => `${label} Captions`;
const CAPTION_LAYER_NAMES = new Set(CAPTION_PRESETS.map(captionName));

/** Captions are named after their style, until somebody gives them a name. */
function nameCaptions(world: EditorWorld, clip: number): void {
  const { Name, Caption } = world.components;
  const name = captionName(captionPresetOf(Caption.type[clip]));
  const current = Name[clip] ?? "";
  if (current === name) return;
  const isOwn = current && current !== clipAsset(world, clip)?.name && !CAPTION_LAYER_NAMES.has(current);
  if (!isOwn) setComponent(world, clip, Name, name, false);
}

function drawCaptionBlocks(surface: TimelineSurface, clip: number, bar: Bar, colors: ClipColors): void {
  const { world, ctx, x } = surface;
  const { CaptionDecoder, Computed } = world.components;
  const { groups = [] } = (CaptionDecoder[clip] ?? {}) as { groups?: readonly TranscriptWord[][] };
  if (!groups.length) return;
  nameCaptions(world, clip);
  const top = bar.height < SMALL_ROW ? 2 : labelHeight;
  const height = bar.height - top - 1;
  if (height < 4) return;
  const rate = clipRate(world, clip);
  const frameOf = (seconds: number) => (Computed.delay[clip] ?? 0) + (seconds * world.frameRate) / rate;
  for (const words of groups) {
    if (!words.length) continue;
    const left = x(Math.max(frameOf(words[0].start), Computed.start[clip]));
    const right = x(Math.min(frameOf(words.at(-1)!.end), Computed.end[clip])) - 1;
    if (right - left < 2 || right < bar.left || left > bar.left + bar.width) continue;
    ctx.fillStyle = colors.primary;
    ctx.beginPath();
    ctx.roundRect(left, top, right - left, height, clipRadius);
    ctx.fill();
    const room = right - left - 8;
    if (room < 5) continue;
    const text = joinWords(words);
    ctx.fillStyle = colors.foreground;
    // A block may hold three letters only, which say more than one with dots.
    const width = measureText(ctx, text);
    const isCut = width > room;
    const startsRight = isCut && directionOf(text) === "rtl";
    ctx.save();
    if (isCut) ctx.clip();
    ctx.fillText(inOwnDirection(text), startsRight ? right - 4 - width : left + 4, top + height / 2 + 0.5);
    ctx.restore();
  }
}

/** The name stays in view while the clip's start is scrolled away. */
function drawLabel(
  surface: TimelineSurface,
  clip: number,
  bar: Bar,
  end: number,
  kind: ClipKind,
  asset: AssetRecord | null,
): void {
  const { world, ctx, from, colors } = surface;
  const { Chars, Name, Geometry, Caption } = world.components;
  const isText = Geometry[clip] === GeometryKind.TEXT && !hasComponent(world, clip, Caption);
  // A template's clip is called like its frame, as its row is.
  const label = (isText && Chars[clip]?.trim().split("\n")[0]) || Name[selectionTargetOf(world, clip)] || "";
  if (!label) return;
  const left = Math.max(bar.left, from) + labelPadding;
  const fitted = fitLabelText(ctx, label, end - left - labelPadding);
  if (!fitted) return;
  const isPicture = (kind === "video" || kind === "image") && !!asset && hasClipPictures(world, asset);
  const hasGround = isPicture || (kind === "audio" && bar.height <= SMALL_ROW);
  const middle = bar.height >= labelledRowHeight ? 10.5 : bar.height / 2 + 0.5;
  if (hasGround) {
    ctx.fillStyle = isPicture ? ON_PICTURES.ground : colors.clip[kind].background;
    ctx.beginPath();
    const width = fitted.width + 2 * GROUND_PADDING;
    ctx.roundRect(left - GROUND_PADDING, middle - 8.5, width, NAME_GROUND_HEIGHT, clipRadius - 1);
    ctx.fill();
  }
  ctx.fillStyle = isPicture ? ON_PICTURES.text : colors.clip[kind].foreground;
  ctx.fillText(fitted.value, left, middle);
}
