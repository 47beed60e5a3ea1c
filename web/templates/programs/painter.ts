/*
 * Plays a stored template on a layer. Seeking opens the media and brings each film to the moment
 * that its slot needs; drawing takes the settings as they stand at that moment, tints and crops
 * the pictures and hands them to the family's painter. Both work out settings and quantized time
 * in the same way, so that what was sought is what gets drawn. They also share the pixel count of
 * the last drawing, by which the editor chooses how fine its pictures must be. Releasing closes
 * the media and lets loading ahead run again.
 */
import { getEntityPixelSize } from "@document/commands";
import { readMatrix } from "@document/transforms";
import { layerLocalFrame } from "@document/world/animation";
import { type EditorWorld, notePictureChange } from "@document/world/core";
import type { TemplateParams } from "@document/world/templates";
import type { PaintHost } from "@picture/paint";
import type { PictureSize } from "../draw/cards";
import { createKeptDrawing } from "../draw/kept-drawing";
import { type SlotPicture, sizeOfSlotPicture } from "../draw/paint";
import { cardPainter, type PainterHost, type TemplatePainter } from "../draw/painter";
import { isLightTheme, placeholderCount, placeholderSlotImages } from "../draw/placeholders";
import type { Context2D } from "../draw/shadow";
import {
  applySlotCrops,
  applySlotTints,
  editedSizes,
  isStill,
  notePictureVersion,
  preparePictures,
} from "../draw/slot-pictures";
import { applyFamilyParamTracks } from "../draw/tracks";
import { FAMILIES } from "../families/index";
import type { FamilyContents } from "../registry/family";
import { velkVideoSourceTime } from "../slots/timing";
import { amongCards, layersAmongCards } from "./among-cards";
import { waitForBackdrop, withBackdrop } from "./backdrop";
import { withClips } from "./clips";
import { createHeardFilm } from "./heard-film";
import { withKeyframes } from "./keyed-params";
import { liveParams } from "./live-params";
import { forgetShownCards, heldPartOf, registerTemplateCardHits } from "./shown-cards";
import { findTemplateHost } from "./surfaces";
import { presetOf } from "./surroundings";
import { createTemplateMedia } from "./template-media";
import type { TemplateSettings } from "./text";

/** Times that fall a hair short of a frame belong to it. */
const TOLERANCE = 1e-4;

/** A template may show fewer frames a second than the film that it is in; else it runs with the film. */
function quantizeTimeToRate(seconds: number, { previewFps }: TemplateParams): number {
  // A missing or unreadable rate becomes NaN here and, like zero or less, leaves the time as it
  // is.
  const rate = Number(previewFps);
  if (!(Number.isFinite(rate) && rate > 0)) return seconds;
  // At a rate of 12, 0.3 s is 3.6 frames and so falls back to frame 3, which is 0.25 s. A time of
  // 0.24999999 s comes to 2.9999999 frames, and the tolerance lifts it to frame 3 as well.
  return Math.floor(seconds * rate + TOLERANCE) / rate;
}

export const openFamily = (family: FamilyContents, host: PainterHost): TemplatePainter =>
  "open" in family ? family.open(host) : cardPainter(family.place);

interface DrawnFamily {
  family: FamilyContents;
  painter: TemplatePainter;
  pictureVersion?: string;
}

/**
 * Draws one frame of a template and answers where its pictures lie. Without any, numbered cards stand in. `sizes` tells
 * those of the files, where smaller copies of them are shown.
 */
export function drawTemplateFrame(
  context: Context2D,
  { family, painter, pictureVersion }: DrawnFamily,
  pictures: readonly (SlotPicture | null)[],
  params: TemplateParams,
  seconds: number,
  width: number,
  height: number,
  sizes?: readonly (PictureSize | null)[],
): ReturnType<TemplatePainter["draw"]> {
  // The time is quantized before the tracks are applied, so that keyed settings step together with
  // the films and do not glide between two shown frames.
  const time = quantizeTimeToRate(seconds, params);
  const now = applyFamilyParamTracks(params, time, family.controls);
  // The count comes from the settings after their tracks, so a keyed count also changes how many
  // numbered cards stand in.
  const shown = pictures.length
    ? pictures
    : placeholderSlotImages(placeholderCount(now, family.placeholders));
  const slots = shown.map(
    (picture, slot) => picture && ((pictures.length && sizes?.[slot]) || sizeOfSlotPicture(picture)),
  );
  return painter.draw(context, { params: now, slots, time, width, height, pictureVersion }, shown);
}

/** A template's settings as the film around it changes them at the present moment. */
function paramsInFilm(
  world: EditorWorld,
  layer: number,
  host: number,
  template: TemplateSettings,
): TemplateParams {
  // Each step works on the result of the one before: keyframes first, then clips, the backdrop
  // and, last, the live changes.
  const keyed = withClips(world, host, template, withKeyframes(world, layer, template));
  return liveParams(world, host, withBackdrop(world, host, keyed));
}

/** As many pixels as a template was laid out for. */
function laidOutPixels(world: EditorWorld, layer: number, closeness = 1): number {
  const { width, height } = getEntityPixelSize(world, layer);
  const { a, b, c, d } = readMatrix(world.components.WorldTransform, layer);
  // The determinant is the factor by which the layer's matrix scales areas; one of zero counts as
  // 1. A layer of 1080 by 1920 at half scale has 2,073,600 × 0.25 = 518,400 pixels, and at a
  // resolution of 2 four times as many.
  return width * height * (Math.abs(a * d - b * c) || 1) * (world.resolution * closeness) ** 2;
}

/** Shows a stored template in the surface of a layer, at the layer's time. */
export function createTemplatePainter(
  world: EditorWorld,
  layer: number,
  current: () => TemplateSettings | null,
  family: FamilyContents,
): PaintHost {
  const media = createTemplateMedia(world, current, family);
  const { shown, openOthers, finenessOf, others } = media;
  // Set by each drawing and read by seek, hasPictures and the painter's own requests for pictures;
  // 0 until something was drawn.
  let shownPixels = 0;
  const hostOf = () => findTemplateHost(world, layer) ?? layer;
  const paramsNow = () => {
    const template = shown();
    return template && paramsInFilm(world, layer, hostOf(), template);
  };
  const secondsNow = () => layerLocalFrame(world, layer) / world.frameRate;
  let isLoadedAhead = false;
  let repaints = 0;
  const painter = openFamily(family, {
    mode: world.mode === "realtime" ? "realtime" : "offline",
    frameRate: world.velkStill ? undefined : (world.filmRate ?? world.frameRate),
    isDraft: world.isDraft,
    // The count is part of the state that draw compares, so a painter that asks for a repaint gets
    // one even if settings, time and pictures are the same.
    repaint() {
      repaints++;
      notePictureChange();
    },
    preset() {
      const template = current();
      return (template && presetOf(template)) ?? null;
    },
    amongCards: amongCards(world, layer),
    held: () => (world.mode === "realtime" ? heldPartOf(layer) : null),
    picture: (image) => others.get(image)?.current?.picture(shownPixels) ?? null,
  });
  const prepared = preparePictures();
  const drawing = createKeptDrawing();
  return {
    loadAhead() {
      if (isLoadedAhead) return;
      isLoadedAhead = true;
      const params = shown()?.params;
      if (!params) return;
      // To ask for it opens it.
      for (const slot of media.slots) void slot.media.current;
      painter.loadAhead?.(params);
    },
    seek() {
      const params = paramsNow();
      if (!params) return null;
      // This must come before the loop over `others` below, which seeks just those that are open
      // by then.
      openOthers(params);
      const time = quantizeTimeToRate(secondsNow(), params);
      // The editor goes by what it has drawn last.
      const pixels =
        world.mode === "realtime"
          ? shownPixels
          : Math.max(shownPixels, laidOutPixels(world, layer, family.closeness?.(params, time)));
      const fineness = finenessOf(params);
      const velkSurfaceSlotTime = (slot: number) =>
        family.slotTime?.(params, slot, time, media.slots.length) ?? time;
      // Each film is sought to its own source time, which follows from the slot's time and its
      // trims, and at a fineness of its own.
      const waits = media.slots.map(
        (held, slot) =>
          held.media.current?.seek(
            velkVideoSourceTime(params, slot, velkSurfaceSlotTime(slot), time),
            pixels * (fineness[slot] ?? 1),
          ) ?? null,
      );
      for (const { current } of others.values()) waits.push(current?.seek(time, pixels) ?? null);
      waits.push(painter.prepare?.(params, time) ?? null, waitForBackdrop(world, hostOf()));
      // Null says that there is nothing to wait for, so a caller need not go through a promise.
      return waits.some(Boolean) ? Promise.all(waits) : null;
    },
    // A slot without media or with a failed file counts as ready; otherwise one broken file would
    // hold up the whole template.
    hasPictures: () =>
      media.slots.every(
        ({ media: { current } }) => !current || current.hasFailed || current.picture(shownPixels) !== null,
      ),
    sound: createHeardFilm(world, layer, media, family),
    draw(context, width, height) {
      const params = paramsNow();
      const template = shown();
      if (!params || !template) return;
      openOthers(params);
      const space = context.getTransform();
      const time = quantizeTimeToRate(secondsNow(), params);
      const closeness = family.closeness?.(params, time) ?? 1;
      // The area on the canvas: 400 by 300 under a scale of 2 with a closeness of 1.5 gives
      // 120,000 × 4 × 2.25 = 1,080,000 pixels.
      const pixels = width * height * Math.abs(space.a * space.d - space.b * space.c) * closeness ** 2;
      shownPixels = pixels;
      const { slots } = media;
      const held = media.all();
      const fineness = finenessOf(params);
      const all = held.map(({ current }, slot) => current?.picture(pixels * (fineness[slot] ?? 1)) ?? null);
      // The entries beyond the slots are not placed as cards, but they still count in the versions
      // and in the state.
      const pictures = all.slice(0, slots.length);
      const versions = held.map(({ current }) => current?.version ?? 0);
      const paint = (target: Context2D) => {
        for (const [slot, picture] of pictures.entries()) {
          if (picture && !isStill(picture)) notePictureVersion(picture, versions[slot]);
        }
        const { slotShape } = FAMILIES.get(template.template) ?? {};
        const shapeOf = (slot: number) => slotShape?.(params, slot);
        // The person may have put a photo in the place of a coloured logo.
        const isTintable = (slot: number) => slots[slot]?.media.current?.isTintable === true;
        // Tints come before crops, which take the tinted pictures as their input. The sizes
        // further down start from the files instead, so that a smaller copy does not change the
        // layout.
        const coloured = applySlotTints(pictures, params, prepared, isTintable);
        const edited = applySlotCrops(coloured, params, prepared, shapeOf);
        const sizes = editedSizes(
          slots.map(({ media }) => media.current?.size ?? null),
          params,
          shapeOf,
        );
        const by = { family, painter, pictureVersion: versions.join() };
        const placed = drawTemplateFrame(target, by, edited, params, secondsNow(), width, height, sizes);
        // Numbered cards stand for no picture.
        const known = (all: typeof placed) =>
          slots.length ? all : all.filter(({ part }) => part !== undefined);
        if (world.mode === "realtime")
          registerTemplateCardHits(world, layer, template, known(placed), { width, height });
      };
      // Whatever can change the drawing has to be listed here, or a kept one would go stale.
      // Versions stand beside the pictures because a film may hand out the same object with new
      // content.
      const state = [
        template,
        params,
        time,
        repaints,
        isLightTheme(),
        heldPartOf(layer),
        ...all,
        ...versions,
      ];
      // Layers among the cards are not part of the state above, so with them, as with overlays and
      // outside the editor, each frame is painted directly.
      const isKept =
        world.mode === "realtime" && !layersAmongCards(world, layer).length && !painter.isOverlay?.(params);
      if (isKept) drawing.draw(context, space, { width, height }, state, paint);
      else paint(context);
    },
    get isOverlay() {
      const template = shown();
      return template !== null && (painter.isOverlay?.(template.params) ?? false);
    },
    release() {
      // The media are closed below, so the next loadAhead has to open them again.
      isLoadedAhead = false;
      forgetShownCards(world, layer);
      drawing.forget();
      media.close();
      painter.release?.();
    },
  };
}
