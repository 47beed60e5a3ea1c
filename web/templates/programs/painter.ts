import type { PaintHost } from "@engine/render/paint";
import { layerLocalFrame } from "@engine/world/animation";
import type { EditorWorld } from "@engine/world/core";
import type { TemplateParams } from "@engine/world/templates";
import type { Card } from "../draw/cards";
import { paintCards, type SlotPicture, sizeOfSlotPicture } from "../draw/paint";
import { type Context2D, contextPixelScale } from "../draw/shadow";
import { paramsAt } from "../draw/tracks";
import type { FamilyContents } from "../registry/family";
import { visibleSlotImages } from "../slots/edits";
import { applySlotEdits } from "../slots/pictures";
import { placeholdersOf } from "../slots/placeholders";
import { videoSourceTime } from "../slots/timing";
import { slotMediaOf } from "./slot-media";
import type { StoredTemplate } from "./text";

const DEFAULT_RATE = 30;
/** Times that fall a hair short of a frame belong to it. */
const TOLERANCE = 1e-4;

/** A template's own frames: it may show fewer a second than the film that it is in. */
function snapToFrame(seconds: number, { previewFps }: TemplateParams): number {
  const rate = Number(previewFps);
  const fps = Number.isFinite(rate) && rate > 0 ? rate : DEFAULT_RATE;
  return Math.floor(seconds * fps + TOLERANCE) / fps;
}

/** Draws one frame of a template and answers where its cards lie. Without pictures numbered cards stand in. */
export function drawTemplateFrame(
  context: Context2D,
  family: FamilyContents,
  pictures: readonly (SlotPicture | null)[],
  params: TemplateParams,
  seconds: number,
  width: number,
  height: number,
): Card[] {
  const time = snapToFrame(seconds, params);
  const now = paramsAt(params, time, family.controls);
  const shown = pictures.length ? pictures : placeholdersOf(now);
  const slots = shown.map((picture) => picture && sizeOfSlotPicture(picture));
  const cards = family.place({ params: now, slots, time, width, height });
  paintCards(context, shown, cards);
  return cards;
}

/** The pictures that once came with the application: numbered cards took their place. */
const isSampleCard = (image: string) => image.includes("/velk/cards/");

/** Shows a stored template in the surface of a layer, at the layer's time. */
export function createTemplatePainter(
  world: EditorWorld,
  layer: number,
  { params, images }: StoredTemplate,
  family: FamilyContents,
): PaintHost {
  const visible = visibleSlotImages(images, params);
  const slots = visible.every(isSampleCard) ? [] : visible.map((image) => slotMediaOf(world, image));
  const secondsNow = () => layerLocalFrame(world, layer) / world.frameRate;
  return {
    seek() {
      const time = snapToFrame(secondsNow(), params);
      const waits = slots.flatMap(
        ({ current }, slot) => current?.seek(videoSourceTime(params, slot, time, time)) ?? [],
      );
      return waits.length ? Promise.all(waits) : null;
    },
    draw(context, width, height) {
      const pixels = width * height * contextPixelScale(context) ** 2;
      const pictures = slots.map(({ current }) => current?.picture(pixels) ?? null);
      const edited = applySlotEdits(pictures, params);
      drawTemplateFrame(context, family, edited, params, secondsNow(), width, height);
    },
    release() {
      for (const slot of slots) slot.close();
    },
  };
}
