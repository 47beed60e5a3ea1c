import { PROFILE_FRAMES } from "@templates/presentation/profile-frames";
import { POST_LAYOUTS, STORY_LAYOUTS } from "@templates/presentation/social-layouts";
import { quoted } from "../protocol/arguments";

/** Pixels between what is presented and what stands on the canvas. */
export const GAP = 200;

/** The colour behind the cards, which has to be told in full. */
export function readGround(value: unknown): number | undefined {
  if (value === undefined || value === null || value === "") return undefined;
  const [, digits] = /^#?([\da-f]{6})$/i.exec(String(value).trim()) ?? [];
  if (!digits) throw new Error(`ground ${quoted(value)} — use hex like "#FFFFFF"`);
  return Number.parseInt(digits, 16);
}

/** What each layout is for, by its slug. */
const NOTES: Readonly<Record<string, string>> = {
  "instagram-profile-01": "account card (avatar, handle, bio) on a colour, the intro",
  "instagram-profile-02": "account card over a photo (images[0] is the photo)",
  "ig-single-post-01": "one clean flat post, light UI, 3:4",
  "ig-single-post-02": "one flat post with counts and caption, on a colour, soft shadow",
  "ig-single-post-03": "one flat post, dark UI, counts, liked by and caption",
  "ig-single-post-04": "one post as a full phone screen, no phone body",
  "ig-three-posts-01": "1–3 flat post cards, light UI, soft shadow",
  "ig-three-posts-02": "1–3 flat post cards, dark UI",
  "ig-three-phones-01": "1–3 posts in black iPhones",
  "ig-three-phones-02": "1–3 posts in silver iPhones",
  "ig-post-carousel": "moving carousel of flat post cards, linear at 60 fps",
  "ig-post-phone-carousel": "moving carousel of posts in silver iPhones, ease-in-out",
  "ig-single-story-01": "one flat bare story, rounded, soft shadow",
  "ig-single-story-03": "one flat story with the reply bar",
  "ig-single-story-phone-01": "one story in a black iPhone",
  "ig-single-story-phone-02": "one story in a silver iPhone",
  "ig-three-stories": "1–3 flat stories",
  "ig-four-stories": "1–4 flat stories, soft shadow",
  "ig-story-phones": "1–3 stories in black iPhones",
  "ig-story-carousel": "moving carousel of flat stories",
  "ig-phone-carousel": "moving carousel of stories in silver iPhones",
};

/** All that can present an account, posts or stories. */
export const PRESENTATION_LAYOUT_LIST: readonly { slug: string; name: string }[] = [
  ...PROFILE_FRAMES,
  ...POST_LAYOUTS,
  ...STORY_LAYOUTS,
];

export const describedLayouts = PRESENTATION_LAYOUT_LIST.map(
  ({ slug, name }) => `"${name}" (${NOTES[slug]})`,
).join("; ");

const normalised = (name: string): string =>
  name
    .toLowerCase()
    .replace(/^instagram\s+|^ig[-\s]/, "")
    .replace(/[^a-z0-9]/g, "");

/** The layout that a model means by a name such as "Story 9" or by a slug; null for none. */
export function matchLayoutName(text: string) {
  const asked = normalised(text).replace(/(\D)(\d)$/, "$10$2");
  if (!asked) return null;
  const named = (wanted: string) =>
    PRESENTATION_LAYOUT_LIST.find((layout) => normalised(layout.name) === wanted);
  const bySlug = PRESENTATION_LAYOUT_LIST.find(({ slug }) => normalised(slug) === normalised(text));
  return bySlug ?? named(asked) ?? named(`${asked}01`) ?? null;
}
