/** What there are guides on, in the order in which assistants see them. */
export const GUIDE_TOPICS = [
  "basics",
  "interface",
  "text",
  "animation",
  "templates",
  "mockups",
  "social-presentation",
  "reels",
  "variants",
  "media",
  "effects",
  "troubleshooting",
  "brand",
  "style",
] as const;

export type GuideTopic = (typeof GUIDE_TOPICS)[number];

/** The topic that a model means: the first that begins with its text, or with which the text begins. */
export function findGuideTopic(text: string | null | undefined): GuideTopic | null {
  const asked = (text ?? "").toLowerCase().trim();
  if (!asked) return null;
  return (
    GUIDE_TOPICS.find((topic) => topic === asked) ??
    GUIDE_TOPICS.find((topic) => topic.startsWith(asked)) ??
    GUIDE_TOPICS.find((topic) => asked.startsWith(topic)) ??
    null
  );
}
