/*
 * Finds a guide by topic and returns its text. A guide from the taste service goes before the one
 * bundled with the app, which is read only when the service has none.
 */
import {
  findGuideTopic,
  GUIDE_TOPICS,
  type GuideTopic,
  OPEN_GUIDE_TOPICS,
} from "../../../guides/guide-topics";
import { readGuide } from "../../../guides/guides";
import { getTasteGuide } from "../../../taste/service";
import { optionalStringArg, quoted } from "../protocol/arguments";
import { objectSchema, type Tool, toolTextResult } from "../protocol/tool";

/** The guide that ends with what assistants should look for. */
const WITH_CHECKS: GuideTopic = "style";

const TOPICS = GUIDE_TOPICS.join(", ");

export const getGuideTool: Tool = {
  name: "get_guide",
  kind: "reads",
  description: `A short guide in the app's own words. Read the matching one BEFORE a task of that kind, and for "how do I…" questions. Topics: ${TOPICS}.`,
  inputSchema: objectSchema({ topic: { type: "string", enum: GUIDE_TOPICS } }, ["topic"]),
  async run(_world, args, { isFromChat }) {
    const asked = optionalStringArg(args.topic);
    // Callers from outside the chat choose from the open topics, and the error lists the same
    // ones, so it never names a topic they can't read.
    const topics = isFromChat ? GUIDE_TOPICS : OPEN_GUIDE_TOPICS;
    const topic = findGuideTopic(asked, topics);
    if (!topic) throw new Error(`No guide ${quoted(asked)}. Topics: ${topics.join(", ")}.`);
    const written = await getTasteGuide(topic);
    const guide = written?.guide ?? (await readGuide(topic));
    // Checks are added for this one topic, and blank ones count as none.
    const checks = topic === WITH_CHECKS && written?.checks.trim();
    return toolTextResult(
      checks ? `${guide.trimEnd()}\n\nLook for these in your own work:\n${checks}\n` : guide,
    );
  },
};
