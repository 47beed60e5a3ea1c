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
  "film",
  "brand",
  "style",
] as const;

export type GuideTopic = (typeof GUIDE_TOPICS)[number];

/** They go with the taste library, which only the chat has. */
const CHAT_ONLY_GUIDES: ReadonlySet<GuideTopic> = new Set(["brand", "style"]);

export const OPEN_GUIDE_TOPICS: readonly GuideTopic[] = GUIDE_TOPICS.filter(
  (topic) => !CHAT_ONLY_GUIDES.has(topic),
);

/** The topic that a model means: the first that begins with its text, or with which the text begins. */
export function findGuideTopic(
  text: string | null | undefined,
  topics: readonly GuideTopic[] = GUIDE_TOPICS,
): GuideTopic | null {
  const asked = (text ?? "").toLowerCase().trim();
  if (!asked) return null;
  return (
    topics.find((topic) => topic === asked) ??
    topics.find((topic) => topic.startsWith(asked)) ??
    topics.find((topic) => asked.startsWith(topic)) ??
    null
  );
}
