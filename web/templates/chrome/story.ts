/*
 * Draws a story: a 9 to 16 picture under a shaded header, with optional bands above and below it.
 * storyChromeFlags reads from the settings which parts show, and both storyHeight and drawStory
 * take their bands from it, so the measured height and the drawing agree. storyLayout turns the
 * canvas size into one scale and offset, and from then on all positions are in units of a screen
 * 1179 wide. The order of drawing counts: black ground, clipped picture, shade and header, then
 * the bands outside the clip.
 */
import { clamp } from "@ground/basics";
import { canSeeThrough, type SlotPicture } from "../draw/paint";
import { isPlaceholderImage } from "../draw/placeholders";
import type { Context2D } from "../draw/shadow";
import type { MockupParams } from "../families/mockup01/params";
import type { Stored } from "../registry/settings";
import {
  AVATAR_KEYS,
  clipRounded,
  drawAvatar,
  drawPicture,
  type FindPicture,
  fitText,
  setFont,
} from "./brush";
import { type StoryProgress, socialSlideCount } from "./slides";
import { drawStatusBar } from "./status-bar";
import { textOf } from "./texts";

/** A full-screen story, laid out on a phone 1179 wide: the bar, a picture of 9 to 16, and the row to answer in. */
const REF_W = 1179;
const CONTENT_Y = 177;
const CONTENT_H = 2096;
const CHIN_H = 283;

const HEADER = { side: 28, gap: 8, top: 207, height: 6, idle: 0.35, filled: 0.95 };
const AVATAR = { x: 40, y: 244, size: 96 };
const TEXT = { x: 160, y: 306, size: 39, gap: 20, room: 780 };
const SCRIM = { height: 420, opacity: 0.45 };

type StoryPart = "storyStatusBar" | "storyReplyBar" | "storyHomeIndicator";

/** Which parts of the screen show: all unless they are off, and without a frame only those that are on. */
export function storyChromeFlags(params: Stored<"storyFrame" | StoryPart>) {
  // A setting that is missing counts as on with a frame and as off without one.
  const isOn = (key: StoryPart) =>
    params.storyFrame === "none" ? params[key] === true : params[key] !== false;
  return {
    showStatusBar: isOn("storyStatusBar"),
    showReplyBar: isOn("storyReplyBar"),
    showHomeIndicator: isOn("storyHomeIndicator"),
  };
}

/** Whether there is a band above the picture, and one below it. */
function storyBands(params: MockupParams): { top: boolean; chin: boolean } {
  const { showStatusBar, showReplyBar, showHomeIndicator } = storyChromeFlags(params);
  return { top: showStatusBar, chin: showReplyBar || showHomeIndicator };
}

/** The height of a story that shows whole, for a width of 1. */
export function storyHeight(params: MockupParams): number {
  const { top, chin } = storyBands(params);
  // With both bands this is 2556 / 1179, about 2.17; with neither it is 16 / 9.
  return (CONTENT_H + (top ? CONTENT_Y : 0) + (chin ? CHIN_H : 0)) / REF_W;
}

function storyLayout(width: number, height: number, hasTop: boolean, hasChin: boolean) {
  // Without bands, a canvas no taller than 9 to 16 is filled across its width from the picture's
  // top, and what is too long falls off below. The half pixel absorbs rounded heights.
  if (!hasTop && !hasChin && height <= (width * 16) / 9 + 0.5) {
    const scale = width / REF_W;
    return { scale, ox: 0, oy: -CONTENT_Y * scale };
  }
  const boxWidth = Math.min(width, (height * 9) / 16);
  const scale = boxWidth / REF_W;
  const spare = height - (boxWidth * 16) / 9;
  const isBare = !hasTop && !hasChin;
  // The spare height is shared in proportion to the bands. At 1179 by 2556 with both, 460 are
  // spare, 177 go above, and oy comes to 0. A bare story uses both shares too, which keeps the
  // divisor from being zero.
  const [top, bottom] = [hasTop || isBare ? CONTENT_Y : 0, hasChin || isBare ? CHIN_H : 0];
  return { scale, ox: (width - boxWidth) / 2, oy: (spare * top) / (top + bottom) - CONTENT_Y * scale };
}

/** The shade behind the names, which fades downwards. */
function buildScrimAlpha(context: Context2D, top: number, bottom: number): CanvasGradient {
  const scrim = context.createLinearGradient(0, top, 0, bottom);
  for (const [at, share] of [
    [0, 1],
    [0.35, 0.72],
    [0.7, 0.22],
    [1, 0],
  ]) {
    scrim.addColorStop(at, `rgba(0, 0, 0, ${SCRIM.opacity * share})`);
  }
  return scrim;
}

export function drawStory(
  context: Context2D,
  width: number,
  height: number,
  picture: SlotPicture | null,
  slide: StoryProgress,
  params: MockupParams,
  find: FindPicture,
): void {
  const flags = storyChromeFlags(params);
  const { top, chin } = storyBands(params);
  const { scale, ox, oy } = storyLayout(width, height, top, chin);
  // True only when the picture's box reaches every edge of the canvas, so that no ground can show
  // beside it.
  const isCovered = !top && !chin && ox === 0 && height <= CONTENT_H * scale + 0.5;
  context.save();
  // Under a picture it would show as a dark line at round corners.
  if (!isCovered || (picture && !isPlaceholderImage(picture) && canSeeThrough(picture))) {
    context.fillStyle = "#000000";
    context.fillRect(0, 0, width, height);
  }
  // The ground above was filled in canvas pixels; everything below is in layout units.
  context.translate(ox, oy);
  context.scale(scale, scale);

  const content = { x: 0, y: CONTENT_Y, width: REF_W, height: CONTENT_H };
  const corner = top || chin ? 42 : 0;
  context.save();
  clipRounded(context, content, [0, 0, corner, corner]);
  drawPicture(context, picture, content);
  // A percentage of the picture's height, held to 0 to 30; what is no number counts as 0. At 10
  // the header moves down by 209.6, and the shade grows by as much to stay behind it.
  const padding = (clamp(Number(params.storyTopPad) || 0, 0, 30) / 100) * CONTENT_H;
  const shaded = SCRIM.height + padding;
  context.fillStyle = buildScrimAlpha(context, CONTENT_Y, CONTENT_Y + shaded);
  context.fillRect(0, CONTENT_Y, REF_W, shaded);
  context.translate(0, padding);
  drawHeader(context, slide, params, find);
  // Ends the clip and the header's shift together: the bands lie outside the picture and must not
  // move with the padding.
  context.restore();

  if (top) drawStatusBar(context, REF_W, "#ffffff");
  if (chin) drawChin(context, flags);
  context.restore();
}

/** The bars above a story, one for each slide. */
function storySegments(count: number): { x: number; width: number }[] {
  const { side, gap } = HEADER;
  // Three slides leave 1179 - 56 - 16 = 1107, so each bar is 369 wide, and the last ends at 1151,
  // 28 from the edge.
  const width = (REF_W - 2 * side - (count - 1) * gap) / count;
  return Array.from({ length: count }, (_, index) => ({ x: side + index * (width + gap), width }));
}

function drawHeader(context: Context2D, slide: StoryProgress, params: MockupParams, find: FindPicture): void {
  const { top, height, idle, filled } = HEADER;
  const bar = (x: number, length: number, opacity: number) => {
    context.fillStyle = `rgba(255, 255, 255, ${opacity})`;
    context.beginPath();
    context.roundRect(x, top, length, height, height / 2);
    context.fill();
  };
  for (const [index, { x, width }] of storySegments(socialSlideCount(params, "story")).entries()) {
    bar(x, width, idle);
    if (index < slide.index) bar(x, width, filled);
    else if (index === slide.index && slide.progress > 0) {
      // A bar that has just begun is at least as long as it is high, so its round ends keep their
      // shape.
      bar(x, Math.max(height, width * slide.progress), filled);
    }
  }

  drawAvatar(context, AVATAR_KEYS, params, find, AVATAR.x, AVATAR.y, AVATAR.size, "#e0e0e0");
  const name = textOf(params, "storyName");
  const time = textOf(params, "storyTimestamp");
  context.textBaseline = "alphabetic";
  context.textAlign = "left";
  // Set before anything is measured, since the widths below have to include it.
  context.letterSpacing = `${-0.01 * TEXT.size}px`;
  // Neither runs into the signs on the right.
  setFont(context, 400, TEXT.size);
  // The time is fitted first, into half the room at most, and the name gets what it leaves: a time
  // 60 wide leaves 720. Each is measured in the weight it is drawn in, so the font changes back
  // and forth.
  const shownTime = fitText(context, time, TEXT.room / 2);
  const left = TEXT.room - context.measureText(shownTime).width;
  setFont(context, 600, TEXT.size);
  const shownName = fitText(context, name, left);
  context.fillStyle = "#ffffff";
  context.fillText(shownName, TEXT.x, TEXT.y);
  const nameWidth = shownName ? context.measureText(shownName).width : 0;
  setFont(context, 400, TEXT.size);
  context.fillStyle = "rgba(255, 255, 255, 0.7)";
  context.fillText(shownTime, TEXT.x + nameWidth + TEXT.gap, TEXT.y);
  context.letterSpacing = "0px";

  context.fillStyle = "#ffffff";
  context.beginPath();
  // The dots and the cross are centred on 292, the middle of the avatar (244 + 48).
  for (const x of [988, 1010, 1032]) context.roundRect(x - 4.5, 292 - 4.5, 9, 9, 4.5);
  context.fill();
  context.strokeStyle = "#ffffff";
  context.lineWidth = 5.5;
  context.lineCap = "round";
  context.beginPath();
  for (const [fromX, toX] of [
    [1095, 1137],
    [1137, 1095],
  ]) {
    context.moveTo(fromX, 271);
    context.lineTo(toX, 313);
  }
  context.stroke();
}

/** A heart and a paper plane, on a square of 24. */
export const STORY_ICON_PATHS = {
  heart:
    "M12 20.6C9.2 18.3 3 13.6 3 8.7A4.9 4.9 0 0 1 12 6.1 4.9 4.9 0 0 1 21 8.7C21 13.6 14.8 18.3 12 20.6Z",
  send: "M21.2 3.2 2.6 8.6 10.4 12.9 15 20.9ZM10.4 12.9 21.2 3.2",
};

/** Where they lie in the row to answer in, and the length of their sides. */
const STORY_ICON_BOXES = { heart: { x: 931, y: 2325, size: 78 }, send: { x: 1058, y: 2326, size: 76 } };

/**
 * Strokes a path drawn on a square of 24 in the caller's stroke colour.
 */
export function strokeGlyph(
  context: Context2D,
  path: string,
  x: number,
  y: number,
  size: number,
  line: number,
) {
  context.save();
  context.translate(x, y);
  context.scale(size / 24, size / 24);
  // The scale would thicken the line too, so it is divided out: for a size of 78 and a line of 6
  // this is about 1.85, which 3.25 brings back to 6.
  context.lineWidth = (line * 24) / size;
  context.lineCap = context.lineJoin = "round";
  context.stroke(new Path2D(path));
  context.restore();
}

/**
 * Both parts have fixed places, so hiding one does not move the other.
 */
function drawChin(
  context: Context2D,
  { showReplyBar, showHomeIndicator }: ReturnType<typeof storyChromeFlags>,
) {
  if (showReplyBar) {
    context.strokeStyle = "#666666";
    context.lineWidth = 3;
    context.beginPath();
    context.roundRect(49.5, 2299.5, 828, 129, 64.5);
    context.stroke();
    setFont(context, 400, 45);
    // The stroke colour changes only after the grey outline is drawn; the icons take it from here.
    context.fillStyle = context.strokeStyle = "#ffffff";
    context.textAlign = "left";
    context.textBaseline = "alphabetic";
    context.fillText("Send message", 113.5, 2379);
    for (const icon of ["heart", "send"] as const) {
      const { x, y, size } = STORY_ICON_BOXES[icon];
      strokeGlyph(context, STORY_ICON_PATHS[icon], x, y, size, 6);
    }
  }
  if (!showHomeIndicator) return;
  context.fillStyle = "#ffffff";
  context.beginPath();
  context.roundRect(380, 2517, 417, 15, 7.5);
  context.fill();
}
