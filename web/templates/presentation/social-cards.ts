/*
 * Turns a social layout and the options of its user into placed cards with complete mockup
 * settings. Settings are layered: family defaults, then the kind of card, then the layout, then
 * the card's own texts and pictures, and a later layer wins. Sizes come last, since a card's
 * height depends on its final settings. Positions follow once all heights are known.
 */
import type { TemplateParams } from "@document/world/templates";
import { mockupHeightForWidth } from "../chrome/screen-height";
import { MAX_SLIDES } from "../chrome/slides";
import { POST_TEXTS, STORY_TEXTS } from "../chrome/texts";
import { mockup01 } from "../families/mockup01/family";
import { isPost, type SocialCard, type SocialLayout, type SocialOptions } from "./social-layouts";

/** The settings and places of the cards in a social layout. */

const FLAT = { cardMaterial: "flat", statusBar: "off" };
const POST = {
  ...FLAT,
  device: "post",
  duration: 9,
  postCount: 1,
  postStartAt: 0,
  postTheme: "light",
  ...POST_TEXTS,
};
/**
 * The base of three kinds, which then change only the theme, the likes line or the screen.
 */
const WHOLE_POST = { ...POST, postLikedBy: false, postCaption: true, postCounts: true, postLiked: true };
const STORY = {
  ...FLAT,
  device: "story",
  duration: 5,
  ...STORY_TEXTS,
  storyStartAt: 0,
  storyHomeIndicator: false,
};

/**
 * The slug names the template that a card stands for; the params are laid over the mockup defaults
 * in cardBaseParams.
 */
const KINDS: Record<SocialCard["kind"], { slug: string; params: TemplateParams }> = {
  "post-card": {
    slug: "instagram-post-01",
    params: { ...POST, postLikedBy: false, postCaption: false, postCounts: false, postLiked: false },
  },
  "post-light": { slug: "instagram-post-02", params: WHOLE_POST },
  "post-dark": {
    slug: "instagram-post-03",
    params: { ...WHOLE_POST, postTheme: "dark", postLikedBy: true },
  },
  "post-phone": { slug: "instagram-post-04", params: { ...WHOLE_POST, postScreen: true } },
  "story-bare": {
    slug: "instagram-story-01",
    params: {
      ...STORY,
      duration: 9,
      cardCorner: 1.5,
      storyCount: 3,
      storyTopPad: 2,
      storyStatusBar: false,
      storyReplyBar: false,
    },
  },
  "story-rounded": {
    slug: "instagram-story-03",
    params: { ...STORY, cardCorner: 4, storyCount: 5, storyTopPad: 2, storyStatusBar: false },
  },
  "story-phone": {
    slug: "instagram-story-04",
    params: {
      ...STORY,
      cardCorner: 4,
      storyCount: 3,
      slideLength: "video",
      slideSeconds: [3, 3, 3],
      imageHold: 3,
    },
  },
};

export const slugOfCard = ({ kind }: SocialCard): string => KINDS[kind].slug;

/** What all cards of a layout have in common. */
export function cardBaseParams(card: SocialCard): TemplateParams {
  const { kind, phone, aspect, isFixed, corner } = card;
  // Order matters: each spread replaces what the ones before it set, and a condition that fails
  // spreads nothing. The story corner turns from a share of the width into a percentage with one
  // decimal: 0.052 becomes 5.2.
  return {
    ...mockup01.defaults,
    ...KINDS[kind].params,
    // They lie on the ground of their frame.
    fadeBg: "",
    ...(kind === "post-phone" && phone && { postTheme: "dark" }),
    ...(phone && { flatPhone: phone === "silver" ? "iphone18pro-silver" : "iphone18pro" }),
    ...(isPost(card) && aspect && { postEmptyAspect: aspect }),
    ...(isPost(card) && aspect && isFixed && { postAspect: aspect }),
    ...(!isPost(card) && corner && { cardCorner: Math.round(corner * 1000) / 10 }),
  };
}

const SECONDS_PER_STORY = 3;

/** What is a card's own: its place among `count` cards, and the pictures and texts that it shows. */
export function cardParams(
  card: SocialCard,
  index: number,
  count: number,
  pictures: number,
  { theme, account = {}, caption, counts }: SocialOptions,
): TemplateParams {
  const { name, avatar } = account;
  // The avatar goes under the story keys for posts as well.
  const face = avatar ? { storyAvatar: avatar, storyAvatarMode: "image" } : {};
  const slides = Math.min(MAX_SLIDES, pictures);
  if (!isPost(card)) {
    // For a single story with several pictures: each gets the same time, so 2 slides last 6
    // seconds.
    const shown = {
      storyCount: slides,
      storyStartAt: 0,
      duration: slides * SECONDS_PER_STORY,
      slideLength: "equal",
    };
    // Several story cards act as one sequence: the third of four gets storyCount 4 and
    // storyStartAt 3. With no more than one picture on a single card, the kind's own settings
    // stay.
    return {
      ...(count > 1 ? { storyCount: count, storyStartAt: index + 1 } : pictures > 1 && shown),
      ...(name && { storyName: name }),
      ...face,
    };
  }
  // A given name switches off the likes line, and the caption too unless one comes with it. Counts
  // are compared with undefined so that false can hide them.
  return {
    postHeader: true,
    ...(theme && { postTheme: theme }),
    ...(pictures > 1 && { postCount: slides }),
    ...(name && { postName: name, postLikedBy: false, ...(!caption && { postCaption: false }) }),
    ...(caption && { postText: caption }),
    ...(counts !== undefined && { postCounts: counts, postLiked: counts }),
    ...face,
  };
}

/** The pictures that a card shows. */
export function picturesForCard(
  { single }: SocialLayout,
  { images = [] }: SocialOptions,
  index: number,
): string[] {
  // In a row each card takes the entry at its own index; an entry may be one picture or a list, of
  // which the first counts. A missing entry gives an empty list.
  if (!single) return [images[index] ?? []].flat().slice(0, 1);
  // A single card draws on the pictures of all entries together.
  const all = images.flat();
  return single === "first" ? all.slice(0, 1) : all;
}

/** A single card that could show several pictures, and has none yet, shows how that looks. */
const singleCardDefaults = ({ single, card }: SocialLayout, pictures: number): TemplateParams => {
  if (single !== "all" || pictures) return {};
  return isPost(card)
    ? { postCount: 3 }
    : { storyCount: 3, storyStartAt: 0, duration: 9, slideLength: "equal" };
};

/**
 * Position and size are in the pixels of the frame; x and y are the top left corner.
 */
export interface PlacedCard {
  name: string;
  params: TemplateParams;
  images: string[];
  x: number;
  y: number;
  width: number;
  height: number;
  cornerRadius: number;
}

/**
 * The mockup gives height as a multiple of width; where it gives none, the card is square.
 */
const heightFor = (width: number, params: TemplateParams) =>
  Math.round(width * (mockupHeightForWidth(params, null) ?? 1));

const POST_CORNER = 1 / 30;

/**
 * Posts use a share of the width, stories a percentage: 4 on a width of 300 gives 12. A card in a
 * phone gets 0.
 */
function cornerOf({ card }: SocialLayout, width: number, { cardCorner }: TemplateParams): number {
  if (card.phone) return 0;
  return isPost(card) ? width * (card.corner ?? POST_CORNER) : (width * Number(cardCorner)) / 100;
}

/** The width of the cards of a layout at the height that it gives them. */
export const cardWidth = ({ card }: SocialLayout): number =>
  Math.round(card.height / (mockupHeightForWidth(cardBaseParams(card), null) ?? 1));

export const cardName = (card: SocialCard, index: number): string =>
  `${isPost(card) ? "Post" : "Story"} ${index + 1}`;

/** Cards beside each other in the middle of their frame. */
export function rowOfCards(layout: SocialLayout, options: SocialOptions): PlacedCard[] {
  const { card, count, gap, width: across, height: down } = layout;
  const gaps = (count - 1) * gap;
  // A row may take 90 percent of the frame. Three cards with gaps of 30 in 1080 get (972 - 60) / 3
  // = 304 each, and the row starts at x 54. Cards that are narrower anyway keep their width, and a
  // single card is never narrowed.
  const widest = (0.9 * across - gaps) / count;
  const natural = cardWidth(layout);
  const width = count > 1 && natural > widest ? Math.round(widest) : natural;
  const left = Math.round((across - count * width - gaps) / 2);
  const cards = Array.from({ length: count }, (_, index): Omit<PlacedCard, "y"> => {
    const images = picturesForCard(layout, options, index);
    // The sample slides come last, because they have to replace the count that the kind sets.
    const params = {
      ...cardBaseParams(card),
      ...cardParams(card, index, count, images.length, options),
      ...singleCardDefaults(layout, images.length),
    };
    return {
      name: cardName(card, index),
      params,
      images,
      x: left + index * (width + gap),
      width,
      height: heightFor(width, params),
      cornerRadius: Math.round(cornerOf(layout, width, params) * 10) / 10,
    };
  });
  // The tallest card is centred and the others share its top edge, so cards of different heights
  // still line up.
  const y = Math.round((down - Math.max(...cards.map(({ height }) => height))) / 2);
  return cards.map((placed) => ({ ...placed, y }));
}
