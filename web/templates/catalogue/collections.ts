import { PROFILE_FRAMES } from "../presentation/profile-frames";
import type { ReadyFrame } from "../presentation/ready-frame";
import { POST_FRAMES, STORY_FRAMES } from "../presentation/social-frames";
import { TYPE_REEL_PRESETS } from "../reels";
import type { TemplateKind } from "./listing";

/**
 * Counts the releases that brought templates. Raise it with the first template of another one: those of the last are
 * marked as new.
 */
export const EDITION = 2;

export interface Collection {
  id: string;
  name: string;
  /** Other words that people search its templates by. */
  words?: string;
  /** Families, by their ids, in the order in which they are listed. */
  families: readonly string[];
  frames?: readonly ReadyFrame[];
  /** Single templates that people look for here and not with their family, by their slugs. */
  templates?: readonly string[];
  /** The template whose picture stands for it. */
  poster: string;
  /** What its templates are called as a kind. */
  kind?: TemplateKind;
  /** For a collection of many: its templates by the beginnings of their slugs. */
  parts?: readonly { name: string; words?: string; slugs: readonly string[] }[];
}

/** Where people look for a template. Each family is in one of them. */
export const COLLECTIONS: readonly Collection[] = [
  {
    id: "walls",
    name: "Picture walls",
    words: "photo gallery",
    families: [
      "marquee01",
      "frames01",
      "mosaic01",
      "proximity01",
      "grid01",
      "runway01",
      "field01",
      "tour01",
      "parallax01",
      "bento01",
      "bento03",
      "grid07",
    ],
    poster: "marquee-01",
  },
  {
    id: "cards",
    name: "Cards",
    words: "photo gallery",
    families: [
      "carousel01",
      "wheel01",
      "stack01",
      "stack3d01",
      "flip01",
      "cardflip01",
      "dynamic01",
      "stories01",
    ],
    poster: "carousel-04",
  },
  {
    id: "type",
    name: "Type",
    words: "text title",
    families: [],
    frames: TYPE_REEL_PRESETS,
    kind: "Typography",
    poster: "typography-make-good-work",
  },
  {
    id: "orbits",
    name: "Orbits",
    families: ["orbit01", "spiral01", "carousel3d01", "globe01", "ring3d01"],
    poster: "globe-01",
  },
  {
    id: "slides",
    name: "Slideshows",
    words: "photo",
    families: ["flicker01", "wipe01", "scaleup01", "spin01"],
    poster: "wipe-01",
  },
  {
    id: "paper",
    name: "Paper",
    families: ["pile01", "scrapbook01", "magazine01", "magazine03", "drop01"],
    poster: "scrapbook-01",
  },
  {
    id: "post",
    name: "Posts",
    families: [],
    templates: ["instagram-post-01"],
    frames: POST_FRAMES,
    poster: "instagram-post-01",
  },
  {
    id: "story",
    name: "Stories",
    families: [],
    templates: ["instagram-story-01", "instagram-story-03"],
    frames: STORY_FRAMES,
    poster: "instagram-story-01",
  },
  { id: "profile", name: "Profiles", families: [], frames: PROFILE_FRAMES, poster: "instagram-profile-01" },
  {
    id: "devices",
    name: "Devices",
    words: "mockup",
    families: ["mockup01"],
    kind: "Mockup",
    poster: "iphone-17-pro-03",
    parts: [
      { name: "iPhone 17 Pro", words: "phone", slugs: ["iphone-17", "iphone17"] },
      { name: "iPhone 18 Pro", words: "phone", slugs: ["iphone-18", "iphone-flat"] },
      { name: "iPhone Duo", words: "phone", slugs: ["iphone-duo", "iphoneduo"] },
      { name: "iPad Pro", words: "tablet", slugs: ["ipad"] },
      { name: "MacBook Pro", words: "laptop", slugs: ["macbook"] },
      { name: "Pro Display XDR", slugs: ["pro-display"] },
      { name: "A4 paper", slugs: ["print-a4"] },
      { name: "A5 booklet", slugs: ["print-booklet"] },
      { name: "Business card", slugs: ["print-business"] },
      { name: "Credit card", slugs: ["print-credit"] },
      { name: "A5 paperback", slugs: ["print-paperback"] },
      { name: "Home screens", slugs: ["app-icon", "dock"] },
      { name: "Plain cards", slugs: ["universal"] },
    ],
  },
  { id: "screens", name: "Screen recordings", families: ["screenrec01"], poster: "screen-recording" },
];
