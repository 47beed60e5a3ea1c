/*
 * Draws one frame of a screen recording from template parameters. The parameters become an edit
 * and a layout, the background is painted first, and the screen with its pointer goes on top. Two
 * clocks are in play: the pointer follows the time within the source, while zooms follow the time
 * that is shown. The result tells the caller where the slot's picture lies.
 */
import type { Box } from "@ground/basics";
import { canSeeThrough, drawCovering, type SlotPicture, sizeOfSlotPicture } from "../../draw/paint";
import type { OpenPainter, TemplatePainter } from "../../draw/painter";
import { type Context2D, contextPixelScale } from "../../draw/shadow";
import { readSlotTrims } from "../../slots/edits";
import { trimmedSourceTime } from "../../slots/timing";
import { paintBackground } from "./background";
import { takeFrameLayout } from "./layout";
import { drawTakeFrame } from "./paint";
import { resolveScreenrecBackground, screenrecEditFromParams } from "./params";
import { screenrecShadows } from "./shadows";
import type { Part } from "./zoom";
import { shownZooms } from "./zooms";

/**
 * Draws the given part of the picture, in shares of its sides, so that it fills the box. Without a
 * picture of known size only the black ground is left.
 */
function paintPart(context: Context2D, picture: SlotPicture | null, part: Part, box: Box): void {
  const size = picture && sizeOfSlotPicture(picture);
  const isPlaceholder = picture !== null && "placeholder" in picture;
  if (!size || isPlaceholder || canSeeThrough(picture)) {
    // Under other pictures it would darken the smooth edge of round corners.
    context.fillStyle = "#000000";
    context.fillRect(box.x, box.y, box.width, box.height);
  }
  if (!size) return;
  // A placeholder covers the box whole and ignores the part, so zooms don't show on it.
  if (isPlaceholder) {
    drawCovering(context, picture, box);
    return;
  }
  const { width, height } = size;
  // Only a picture that is made smaller needs it, and it takes its time.
  const isSmaller = box.width * contextPixelScale(context) < part.width * width;
  context.imageSmoothingQuality = isSmaller ? "medium" : "low";
  const seen = [part.x * width, part.y * height, part.width * width, part.height * height] as const;
  context.drawImage(picture, ...seen, box.x, box.y, box.width, box.height);
}

const drawScreenrec01: TemplatePainter["draw"] = (context, { params, time, width, height }, pictures) => {
  const size = { width, height };
  const background = resolveScreenrecBackground(params);
  if (background) paintBackground(context, background, size);
  const [trim] = readSlotTrims(params, 1);
  // The trim maps the shown time to a place in the source, in seconds; the layout wants
  // milliseconds.
  const sourceMs = trimmedSourceTime(time, trim, time) * 1000;
  const zooms = params.zoomsOn === false ? [] : shownZooms(params);
  // The shadows come after the spread because they have to replace the standard ones that the
  // layout brings along.
  const layout = {
    ...takeFrameLayout(screenrecEditFromParams(params), sourceMs, size, { zooms, timeMs: time * 1000 }),
    shadows: screenrecShadows(params, size),
  };
  // Painting the screen changes smoothing and fill settings, which must not leak to the caller.
  context.save();
  drawTakeFrame(context, layout, (target, part, box) => paintPart(target, pictures[0], part, box));
  context.restore();
  if (!pictures[0]) return [];
  // This is the flat screen, even in a frame where a tilt draws it elsewhere.
  const { x, y, width: across, height: down } = layout.screen;
  return [{ slot: 0, cx: x + across / 2, cy: y + down / 2, width: across, height: down }];
};

export const openRecording: OpenPainter = () => ({ draw: drawScreenrec01 });
