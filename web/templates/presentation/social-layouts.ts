/*
 * Holds the fixed table of post and story layouts and works out how one of them looks once
 * pictures and wishes are known. Callers find a layout by its slug and pass it with their options
 * through velkResolveLayout, which answers a changed copy. Card building, carousel parameters,
 * loop length and drawing then read that copy, so resolving has to come first. The table entries
 * are shared by all callers and must stay unchanged.
 */
import { parseColorValue } from "@document/world/colour";
import { type BezierEasing, EASE_IN_OUT_STRONG, EASE_LINEAR, EASE_SNAP } from "../draw/easing";

/** Frames that show posts or stories: side by side, or going past. */

export type Phone = "black" | "silver";

/**
 * The part of a kind before the dash matters: isPost reads it to tell posts from stories, so a new
 * kind of post has to begin with "post".
 */
export interface SocialCard {
  kind:
    | "post-card"
    | "post-light"
    | "post-dark"
    | "post-phone"
    | "story-bare"
    | "story-rounded"
    | "story-phone";
  /** In pixels of the frame. */
  height: number;
  /** Of a post's pictures, as long as there are none. */
  aspect?: number;
  /** The aspect holds for all pictures. */
  isFixed?: boolean;
  /** The radius of its corners, as a part of its width. */
  corner?: number;
  /** It stands in a phone. */
  phone?: Phone;
}

interface CarouselMotion {
  /** For one card. */
  seconds: number;
  easing: Readonly<BezierEasing>;
  offsetX?: number;
  /** Between cards without phones. */
  gap?: number;
}

/**
 * A gap given here replaces the layout's own for cards without phones; a missing offsetX counts as
 * 0. The time for a whole loop grows with the number of cards, as the seconds are those of a
 * single card.
 */
export const VELK_CAROUSEL_MOTIONS = {
  linear: { seconds: 2.6, easing: EASE_LINEAR, offsetX: -15 },
  "ease-out": { seconds: 2, easing: EASE_SNAP },
  "ease-in-out": { seconds: 2, easing: EASE_IN_OUT_STRONG, gap: 60 },
} as const satisfies Record<string, CarouselMotion>;

export type CarouselMotionId = keyof typeof VELK_CAROUSEL_MOTIONS;
export const carouselMotion = (id: CarouselMotionId): CarouselMotion => VELK_CAROUSEL_MOTIONS[id];

export interface SocialLayout {
  slug: string;
  name: string;
  width: number;
  height: number;
  ground: string;
  /**
   * For a row this is the most cards it shows. For a carousel it is the number used while there
   * are fewer than three pictures.
   */
  count: number;
  gap: number;
  card: SocialCard;
  /** One card that shows all pictures one after another, or only the first. */
  single?: "all" | "first";
  /**
   * Only a wish: velkResolveLayout drops it for cards in phones and on dark grounds.
   */
  shadow?: boolean;
  /** A carousel's; without one the cards stand in a row. */
  motion?: CarouselMotionId;
}

type Rest = Partial<Pick<SocialLayout, "single" | "shadow" | "motion">>;

const GROUND = "#000000";
/**
 * The rest is spread last, so a layout can replace the "all" set here, as the second single post
 * does with "first".
 */
const one = (slug: string, name: string, card: SocialCard, rest: Rest = {}): SocialLayout => ({
  ...{ slug, name, width: 1080, height: 1440, ground: GROUND },
  ...{ count: 1, gap: 0, card, single: "all" as const, ...rest },
});
/**
 * These layouts leave out single, which is how the preview knows to make one picture per card
 * instead of several slides for one card.
 */
const more = (
  slug: string,
  name: string,
  [count, gap]: readonly [number, number],
  card: SocialCard,
  rest: Rest = {},
): SocialLayout => ({
  ...{ slug, name, width: 1440, height: 1080, ground: GROUND },
  ...{ count, gap, card, ...rest },
});

const UPRIGHT = 3 / 4;
const CORNER = 0.0272;

export const POST_LAYOUTS: readonly SocialLayout[] = [
  one("ig-single-post-01", "Instagram Post 05", { kind: "post-card", height: 948, aspect: UPRIGHT }),
  one(
    "ig-single-post-02",
    "Instagram Post 06",
    { kind: "post-light", height: 1111, aspect: UPRIGHT },
    { single: "first", shadow: true },
  ),
  one(
    "ig-single-post-03",
    "Instagram Post 07",
    { kind: "post-dark", height: 908, aspect: UPRIGHT },
    { shadow: true },
  ),
  one("ig-single-post-04", "Instagram Post 08", { kind: "post-phone", height: 1060, corner: 0.0458 }),
  more(
    "ig-three-posts-01",
    "Instagram Post 09",
    [3, 48],
    { kind: "post-card", height: 614, aspect: UPRIGHT },
    { shadow: true },
  ),
  more("ig-three-posts-02", "Instagram Post 10", [3, 46], {
    kind: "post-dark",
    height: 575,
    aspect: UPRIGHT,
  }),
  more("ig-three-phones-01", "Instagram Post 11", [3, 80], {
    kind: "post-phone",
    height: 760,
    phone: "black",
  }),
  more("ig-three-phones-02", "Instagram Post 12", [3, 80], {
    kind: "post-phone",
    height: 760,
    phone: "silver",
    aspect: UPRIGHT,
  }),
  more(
    "ig-post-carousel",
    "Instagram Post 13",
    [5, 46],
    { kind: "post-card", height: 700, aspect: UPRIGHT },
    { motion: "linear" },
  ),
  more(
    "ig-post-phone-carousel",
    "Instagram Post 14",
    [5, 70],
    { kind: "post-phone", height: 700, phone: "silver", aspect: UPRIGHT },
    { motion: "ease-in-out" },
  ),
];

export const STORY_LAYOUTS: readonly SocialLayout[] = [
  one(
    "ig-single-story-01",
    "Instagram Story 04",
    { kind: "story-bare", height: 1060, corner: CORNER },
    { shadow: true },
  ),
  one(
    "ig-single-story-03",
    "Instagram Story 05",
    { kind: "story-rounded", height: 1060, corner: CORNER },
    { shadow: true },
  ),
  one("ig-single-story-phone-01", "Instagram Story 06", {
    kind: "story-phone",
    height: 1060,
    phone: "black",
  }),
  one("ig-single-story-phone-02", "Instagram Story 07", {
    kind: "story-phone",
    height: 1060,
    phone: "silver",
  }),
  more("ig-three-stories", "Instagram Story 08", [3, 47], { kind: "story-bare", height: 691 }),
  more(
    "ig-four-stories",
    "Instagram Story 09",
    [4, 37],
    { kind: "story-bare", height: 511 },
    { shadow: true },
  ),
  more("ig-story-phones", "Instagram Story 10", [3, 80], {
    kind: "story-phone",
    height: 760,
    phone: "black",
  }),
  more(
    "ig-story-carousel",
    "Instagram Story 11",
    [5, 46],
    { kind: "story-bare", height: 811 },
    { motion: "linear" },
  ),
  more(
    "ig-phone-carousel",
    "Instagram Story 12",
    [5, 70],
    { kind: "story-phone", height: 700, phone: "silver" },
    { motion: "ease-in-out" },
  ),
];

export const VELK_PRESENTATION_LAYOUTS = [...POST_LAYOUTS, ...STORY_LAYOUTS];
/**
 * Slugs have to be unique across posts and stories, since a later layout with the same slug would
 * take the place of the earlier one here.
 */
const bySlug = new Map(VELK_PRESENTATION_LAYOUTS.map((layout) => [layout.slug, layout]));

export const presentationTemplateOf = (slug: string): SocialLayout | undefined => bySlug.get(slug);

export const isPost = ({ kind }: SocialCard): boolean => kind.startsWith("post");

/**
 * Used for rows and single cards. A carousel takes its count times the seconds per card instead:
 * five linear cards need 5 × 2.6 = 13 seconds.
 */
const STILL_SECONDS = 10;

/** How long a layout takes to look as it did at first. */
export const presentationLoopSeconds = ({ motion, count }: SocialLayout): number =>
  motion ? Math.round(count * carouselMotion(motion).seconds * 100) / 100 : STILL_SECONDS;

/**
 * Weighs the three channels by how bright they look and compares the sum, from 0 to 1, with a
 * fifth. Text that can't be read as a colour counts as not dark.
 */
export function isDarkColor(hex: string): boolean {
  const colour = parseColorValue(hex);
  if (colour === null) return false;
  // Red sits in the highest of the three bytes, so #FF8000 gives 1, about 0.5 and 0.
  const [red, green, blue] = [16, 8, 0].map((shift) => ((colour >> shift) & 255) / 255);
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue < 0.2;
}

/** What whoever places a layout decides. */
export interface SocialOptions {
  /** The pictures of each card. */
  images?: readonly (string | readonly string[])[];
  phone?: Phone;
  theme?: "light" | "dark";
  /** The aspect of a post's pictures. */
  postAspect?: number;
  ground?: string;
  /** The name of the frame. */
  name?: string;
  caption?: string;
  counts?: boolean;
  motion?: CarouselMotionId;
  account?: { name?: string; avatar?: string };
  /** Of the frame's top left corner. */
  position?: { x: number; y: number };
}

const MOST_IN_CAROUSEL = 12;
const LEAST_FOR_CAROUSEL = 3;

/** A layout as it is placed, with as many cards as there are pictures for. */
export function velkResolveLayout(layout: SocialLayout, options: SocialOptions): SocialLayout {
  const { phone, postAspect, ground = layout.ground, motion } = options;
  const pictures = options.images?.length ?? 0;
  // The copy keeps the assignments below from changing the card in the shared table, which would
  // show in each later placement.
  const card = { ...layout.card };
  // The option only changes the colour of a phone that is there; it never puts a bare card into
  // one.
  if (phone && card.phone) card.phone = phone;
  // A phone layout that names an aspect keeps it once there are pictures. One without an aspect,
  // such as the first with three phones, stays free here.
  if (card.kind === "post-phone" && card.aspect && pictures) card.isFixed = true;
  // Comes after the line above so that the caller's aspect wins over the layout's own. Stories
  // ignore it.
  if (postAspect && isPost(card)) Object.assign(card, { aspect: postAspect, isFixed: true });
  if (layout.motion) {
    // Below the least number the layout's own count stands, so two pictures still give five cards.
    // From three on there is one card per picture, up to the limit.
    const count = pictures >= LEAST_FOR_CAROUSEL ? Math.min(MOST_IN_CAROUSEL, pictures) : layout.count;
    // A motion in the options only swaps the one that a carousel has; a row never reaches this
    // line and stays a row.
    return { ...layout, card, ground, count, motion: motion ?? layout.motion };
  }
  // Naming a ground asks for shadows too, even where the layout doesn't. Whether they show is
  // settled below: white under bare cards gives true, the black default gives false.
  const isLit = options.ground !== undefined || layout.shadow === true;
  return {
    ...layout,
    ...{ card, ground },
    count: pictures ? Math.min(layout.count, pictures) : layout.count,
    shadow: isLit && !card.phone && !isDarkColor(ground),
  };
}
