/*
 * Shows drawn screens in two ways: openChrome makes a painter that draws straight into a
 * template's frame, and createHostedScreen draws onto a canvas of its own for a device to show.
 * Both end in drawScreen, which picks the drawing function for the kind of screen. Whether the
 * typeface is there is known to the whole module, while the dock's gap, the devices being waited
 * for and the last canvas belong to one painter or one hosted screen. Offline, prepare waits for
 * typeface and bezel before drawing; in realtime they lead to a repaint when they arrive.
 */
import { untilOnline } from "@ground/page";
import type { SlotPlacement, TemplateFrame } from "../draw/cards";
import type { SlotPicture } from "../draw/paint";
import type { HeldPart, OpenPainter, Placed, TemplatePainter } from "../draw/painter";
import { isLightTheme, isPlaceholderImage } from "../draw/placeholders";
import type { Context2D } from "../draw/shadow";
import { noteStill } from "../draw/slot-pictures";
import type { MockupParams } from "../families/mockup01/params";
import { mockupRigOf, type ScreenChrome } from "../scenes/rigs/rigs";
import { clipRounded, ensureStoryFonts, type FindPicture } from "./brush";
import { type DockGap, drawDock } from "./dock";
import {
  drawFlatScreen,
  type FlatVariant,
  flatVariantOf,
  hasFlatPhoneVariant,
  loadFlatDeviceBezel,
  paintFlatDevice,
} from "./flat-device";
import { HOME_SCREEN_HEIGHT, HOME_SCREEN_WIDTH } from "./home-layout";
import { drawHome } from "./home-screen";
import { drawPost } from "./post";
import { drawnScreenOf, homeAnimOf, screenAssets } from "./screens";
import { slideAtTime, wrapIndex } from "./slides";
import { drawStory } from "./story";

type Pictures = readonly (SlotPicture | null)[];
/**
 * Empty slots fall out here, so indexes into the result are not slot numbers.
 */
const given = (pictures: Pictures) => pictures.filter((picture) => picture !== null);

/** The device that a drawn screen is shown on, seen from the front. */
const flatDeviceOf = (chrome: ScreenChrome, params: MockupParams): FlatVariant | null => {
  // A story or post gets a device only if a flat phone is chosen, and "flat" has one in any case.
  // Docks and home screens fall through to null.
  const isInDevice =
    chrome === "flat" || ((chrome === "story" || chrome === "post") && hasFlatPhoneVariant(params));
  return isInDevice ? flatVariantOf(params.flatPhone) : null;
};

/** The slot whose picture shows most. */
function shownSlot(chrome: ScreenChrome, { params, time }: TemplateFrame, pictures: Pictures): number {
  if (chrome !== "story" && chrome !== "post") return 0;
  return Math.max(0, wrapIndex(slideAtTime(params, chrome, time).index, pictures.length));
}

function drawScreen(
  context: Context2D,
  chrome: ScreenChrome,
  { params, time, width, height }: TemplateFrame,
  pictures: Pictures,
  { find, held, gap }: { find: FindPicture; held: HeldPart | null; gap: DockGap },
): { icons: readonly Placed[]; isMoving: boolean } {
  // The dock replaces this answer as a whole, a home screen fills in its icons, and the other
  // screens leave it as it is.
  let drawn = { icons: [] as readonly Placed[], isMoving: false };
  const shown = given(pictures);
  // A numbered card is no icon, and no application.
  const first = shown.find((picture) => !isPlaceholderImage(picture)) ?? null;
  if (chrome === "story") {
    const slide = slideAtTime(params, "story", time);
    const picture = shown[wrapIndex(slide.index, shown.length)] ?? null;
    drawStory(context, width, height, picture, slide, params, find);
  } else if (chrome === "post") {
    drawPost(
      context,
      width,
      height,
      shown,
      time,
      params,
      find,
      hasFlatPhoneVariant(params) || params.postScreen === true,
    );
  } else if (chrome === "home") {
    drawn.icons = drawHome(context, width, height, first, params, time, find, held);
  } else if (chrome === "flat") drawFlatScreen(context, width, height, shown, params, time);
  else drawn = drawDock(context, { width, height }, { params, time, find, first, held, gap });
  return drawn;
}

/** Waits for the typeface, once for all. */
let fonts: Promise<unknown> | undefined;
/**
 * Separate from the promise because drawing cannot wait: it is read at once, and as part of a
 * hosted screen's key it makes that screen redraw when the typeface arrives.
 */
let hasFonts = false;
const loadFonts = () => (fonts ??= ensureStoryFonts().then(() => (hasFonts = true)));

/** Draws screens that a mockup makes itself: stories, posts, docks, home screens, and devices seen from the front. */
export const openChrome: OpenPainter = ({ mode, repaint, picture, held }): TemplatePainter => {
  const find: FindPicture = (asset) => (typeof asset === "string" ? (picture?.(asset) ?? null) : null);
  // One object for the painter's whole life, so that the dock finds the same gap again in the next
  // frame.
  const gap: DockGap = { width: 0, at: 0 };
  // Devices whose loading already has a repaint attached; without it, every frame drawn meanwhile
  // would attach another.
  const asked = new Set<FlatVariant>();
  if (mode === "realtime") void loadFonts().then(repaint);
  return {
    isOverlay: (params) => mockupRigOf(params).chrome === "dock",
    prepare(params) {
      const chrome = drawnScreenOf(params);
      const device = chrome && flatDeviceOf(chrome, params);
      const frame = device && loadFlatDeviceBezel(device);
      // Asking starts the loading in both modes, but only offline does the caller get a promise to
      // wait for. null means that drawing can begin at once.
      const waits = [hasFonts ? null : loadFonts(), frame && !frame.image ? frame.loaded : null];
      return mode === "offline" && waits.some(Boolean) ? Promise.all(waits) : null;
    },
    draw(context, frame, pictures) {
      const chrome = mockupRigOf(frame.params).chrome!;
      const slot = shownSlot(chrome, frame, pictures);
      const whole: SlotPlacement = {
        slot,
        cx: frame.width / 2,
        cy: frame.height / 2,
        width: frame.width,
        height: frame.height,
      };
      const device = flatDeviceOf(chrome, frame.params);
      if (!device) {
        // Only stories have corners here, given in percent of the width: 10 on a frame 1000 wide
        // is a radius of 100.
        const corner = chrome === "story" ? Number(frame.params.cardCorner) || 0 : 0;
        context.save();
        if (corner > 0) {
          const { width, height } = frame;
          clipRounded(context, { x: 0, y: 0, width, height }, (corner / 100) * width);
        }
        const { icons, isMoving } = drawScreen(context, chrome, frame, pictures, {
          find,
          held: held?.() ?? null,
          gap,
        });
        context.restore();
        if (isMoving) repaint();
        // Docks and home screens answer with their single icons, which can be dragged; the others
        // count as one slot that fills the frame.
        return chrome === "dock" || chrome === "home" ? icons : [whole];
      }
      const { image, loaded } = loadFlatDeviceBezel(device);
      if (!image && !asked.has(device)) {
        asked.add(device);
        // A failure while online is final, as the device stays in the set. Offline, the device is
        // taken out once the connection is back, and the repaint then asks for it again.
        loaded.then(repaint, async () => {
          if (navigator.onLine) return;
          await untilOnline();
          asked.delete(device);
          repaint();
        });
      }
      // The device is painted even while its image is still missing. The screen inside is drawn
      // with the size that the callback receives, not with the frame's.
      const place = paintFlatDevice(
        context,
        frame.width,
        frame.height,
        device,
        image,
        (inside, width, height) =>
          drawScreen(inside, chrome, { ...frame, width, height }, pictures, { find, held: null, gap }),
      );
      return [{ slot, ...place }];
    },
  };
};

/** Three pixels to a point, as phones have them. */
const HOME_SCREEN_PIXEL_SCALE = 3;
/**
 * Settings that merely turn or light the device, told by how their names begin. A setting that
 * changes the screen must not begin like this, or the hosted screen would keep its old picture.
 */
const isOfPose = (key: string) => /^(tilt|pos|cam|light|env|studio|fov|lid|paramTracks)/.test(key);

/** Draws the screen that a device shows instead of a picture. Whoever turns the device only sees the same one. */
export function createHostedScreen(find: (asset: string) => SlotPicture | null) {
  let canvas: OffscreenCanvas | null = null;
  // What the last drawing was made from, compared entry by entry with the present values.
  let known: readonly unknown[] = [];
  // After a still, the next drawing starts a new canvas, so that the one already handed out stays
  // as it was.
  let wasStill = false;
  const findAll: FindPicture = (asset) => (typeof asset === "string" ? find(asset) : null);
  return (frame: TemplateFrame, pictures: Pictures): OffscreenCanvas | null => {
    const { params, time } = frame;
    const chrome = drawnScreenOf(params);
    if (!chrome) return null;
    const isStill = chrome === "home" && homeAnimOf(params) === "still";
    const settings = Object.entries(params).filter(([key]) => !isOfPose(key));
    const others = screenAssets(params).map(findAll);
    // Numbered cards are described anew for each frame, and films bring their frames late and on the same canvas.
    const shown = pictures.map((picture) =>
      picture && isPlaceholderImage(picture) ? `${picture.placeholder} ${isLightTheme()}` : picture,
    );
    // A still takes the time as 0, so that the passing of time alone does not redraw it.
    const moment = [isStill ? 0 : time, frame.pictureVersion];
    const now = [JSON.stringify(settings), hasFonts, ...moment, ...shown, ...others];
    // The lengths are compared first: a shorter list that agrees as far as it goes would else pass
    // as equal.
    if (canvas && now.length === known.length && now.every((value, at) => value === known[at])) return canvas;
    known = now;
    const size = {
      width: HOME_SCREEN_WIDTH * HOME_SCREEN_PIXEL_SCALE,
      height: HOME_SCREEN_HEIGHT * HOME_SCREEN_PIXEL_SCALE,
    };
    // A device reads a still only once.
    if (!canvas || isStill || wasStill) canvas = new OffscreenCanvas(size.width, size.height);
    if (isStill) noteStill(canvas);
    wasStill = isStill;
    const context = canvas.getContext("2d");
    if (!context) return null;
    // A canvas in use again still holds its last picture and drawing state.
    context.reset();
    drawScreen(context, chrome, { ...frame, ...size }, pictures, {
      find: findAll,
      held: null,
      gap: { width: 0, at: 0 },
    });
    // Moving screens come back on the same canvas with new contents, so a caller that wants to
    // keep a frame has to copy it.
    return canvas;
  };
}

export const whenScreensReady = (): Promise<unknown> | null => (hasFonts ? null : loadFonts());
