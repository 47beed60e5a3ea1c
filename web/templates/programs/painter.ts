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
  current: () => StoredTemplate | null,
  family: FamilyContents,
): PaintHost {
  type SlotMediaHolder = ReturnType<typeof slotMediaOf>;
  let slots: { image: string; media: SlotMediaHolder }[] = [];
  let read: StoredTemplate | null = null;
  /** What is shown now, with its slots: those that keep their picture keep it open. */
  const shown = () => {
    const template = current();
    if (!template || template === read) return template;
    read = template;
    const visible = visibleSlotImages(template.images, template.params);
    const left = [...slots];
    slots = (visible.every(isSampleCard) ? [] : visible).map((image) => {
      const at = left.findIndex((slot) => slot.image === image);
      return at < 0 ? { image, media: slotMediaOf(world, image) } : left.splice(at, 1)[0];
    });
    for (const { media } of left) media.close();
    return template;
  };
  const secondsNow = () => layerLocalFrame(world, layer) / world.frameRate;
  return {
    seek() {
      const params = shown()?.params;
      if (!params) return null;
      const time = snapToFrame(secondsNow(), params);
      const waits = slots.flatMap(
        ({ media }, slot) => media.current?.seek(videoSourceTime(params, slot, time, time)) ?? [],
      );
      return waits.length ? Promise.all(waits) : null;
    },
    draw(context, width, height) {
      const params = shown()?.params;
      if (!params) return;
      const pixels = width * height * contextPixelScale(context) ** 2;
      const pictures = slots.map(({ media }) => media.current?.picture(pixels) ?? null);
      const edited = applySlotEdits(pictures, params);
      drawTemplateFrame(context, family, edited, params, secondsNow(), width, height);
    },
    release() {
      for (const { media } of slots) media.close();
    },
  };
}
