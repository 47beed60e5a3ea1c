/** How happy somebody is, from not at all. */
export const FEEDBACK_MOODS = [
  { mood: "awful", emoji: "😣", label: "Very unhappy" },
  { mood: "bad", emoji: "🙁", label: "Unhappy" },
  { mood: "okay", emoji: "😐", label: "So-so" },
  { mood: "good", emoji: "🙂", label: "Happy" },
  { mood: "great", emoji: "😍", label: "Very happy" },
] as const;
/**
 * Because the list is `as const`, this is the union "awful" | "bad" | "okay" | "good" | "great",
 * and a new entry above widens it by itself.
 */
export type FeedbackMood = (typeof FEEDBACK_MOODS)[number]["mood"];

/** What feedback can be about, with the pages that are part of it. */
export const FEEDBACK_PRODUCTS = [
  { id: "studio", label: "Studio", app: "studio", pages: /^\/(studio|projects|templates)/ },
  { id: "image", label: "Image", app: "image", pages: /^\/production(?!.*mode=video)/ },
  { id: "video", label: "Video", app: "video", pages: /^\/production.*mode=video/ },
  { id: "recorder", label: "Recorder", app: "recorder", pages: /^\/record/ },
  { id: "orvel", label: "Orvel", app: "orvel", pages: /^\/orvel/ },
  { id: "library", label: "Media library", app: "library", pages: /^\/library/ },
  { id: "stock", label: "Stock", app: "stock", pages: /^\/stock/ },
  { id: "general", label: "Something else", app: null, pages: null },
] as const;
/**
 * A union of the exact entries, in which only "general" has null for `app` and `pages`, so check
 * for null before testing a page. The image and video patterns need the query along with the path:
 * "/production?mode=video" is video, while a bare "/production" is image.
 */
export type FeedbackProduct = (typeof FEEDBACK_PRODUCTS)[number];

export const MAX_FEEDBACK_LETTERS = 2000;
