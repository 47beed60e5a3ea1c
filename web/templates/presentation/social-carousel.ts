import type { TemplateParams } from "@document/world/templates";
import { mockupHeightForWidth } from "../chrome/screen-height";
import { cardsBeforeMiddle, carousel01 } from "../families/carousel01/family";
import type { TemplatePreset } from "../registry/family";
import {
  cardBaseParams,
  cardName,
  cardParams,
  cardWidth,
  type PlacedCard,
  picturesForCard,
} from "./social-cards";
import {
  carouselMotion,
  isPost,
  presentationLoopSeconds,
  type SocialLayout,
  type SocialOptions,
  VELK_PRESENTATION_LAYOUTS,
} from "./social-layouts";

/** A card of a carousel, in a frame of its own. */
export type SourceCard = Pick<PlacedCard, "name" | "params" | "images" | "width" | "height">;

/** They are drawn anew at the size at which the carousel shows them. */
const SOURCE_WIDTH = 540;

const tenths = (value: number) => Math.round(value * 10) / 10;

function carouselParams(layout: SocialLayout): TemplateParams {
  const { card, count, gap, ground, motion = "linear" } = layout;
  const { seconds, easing, offsetX = 0, gap: own = gap } = carouselMotion(motion);
  const planeSize = cardWidth(layout);
  const params: TemplateParams = {
    ...carousel01.defaults,
    ...{ count, planeSize, direction: "left", duration: seconds, stagger: 0, centerScale: 1, offsetX },
    gap: card.phone ? gap : own,
    cornerRadius: card.phone ? 0 : tenths(planeSize / (isPost(card) ? 30 : 37.5)),
    bezier: easing,
    fadeBg: ground,
    ...(motion === "linear" && { previewFps: 60 }),
  };
  return { ...params, cardsBefore: cardsBeforeMiddle(params, layout) };
}

/** A carousel with the frames that it shows. `fps` is the rate of its film, where that isn't the usual one. */
export function carouselOf(
  layout: SocialLayout,
  options: SocialOptions,
): { params: TemplateParams; fps: number | null; cards: SourceCard[] } {
  const { card, count, ground, motion } = layout;
  const duration = presentationLoopSeconds(layout);
  const cards = Array.from({ length: count }, (_, index): SourceCard => {
    const images = picturesForCard(layout, options, index);
    const params = {
      ...cardBaseParams(card),
      ...cardParams(card, index, count, images.length, options),
      ...{ duration, fadeBg: ground },
      ...(!isPost(card) && { slideLength: "equal", ...(!card.phone && { cardCorner: 0 }) }),
    };
    const height = Math.round(SOURCE_WIDTH * (mockupHeightForWidth(params, null) ?? 1));
    return { name: cardName(card, index), params, images, width: SOURCE_WIDTH, height };
  });
  return { params: carouselParams(layout), fps: motion === "linear" ? 60 : null, cards };
}

/** The carousels among the layouts, as presets of theirs. */
export const presentationCarousels = (): Pick<TemplatePreset, "slug" | "name" | "params">[] =>
  VELK_PRESENTATION_LAYOUTS.filter(({ motion }) => motion).map((layout) => ({
    slug: layout.slug,
    name: layout.name,
    params: carouselParams(layout),
  }));
