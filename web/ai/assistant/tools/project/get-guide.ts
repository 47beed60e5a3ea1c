import { findGuideTopic, GUIDE_TOPICS } from "../guide-topics";
import { readGuide } from "../guides";
import { optionalStringArg, quoted } from "../protocol/arguments";
import { objectSchema, type Tool, toolTextResult } from "../protocol/tool";

const TOPICS = GUIDE_TOPICS.join(", ");

export const getGuideTool: Tool = {
  name: "get_guide",
  description: `A short guide in the app's own words. Read the matching one BEFORE a task of that kind, and for "how do I…" questions. Topics: ${TOPICS}.`,
  inputSchema: objectSchema({ topic: { type: "string", enum: GUIDE_TOPICS } }, ["topic"]),
  async run(_world, args) {
    const asked = optionalStringArg(args.topic);
    const topic = findGuideTopic(asked);
    if (!topic) return toolTextResult(`No guide ${quoted(asked)}. Topics: ${TOPICS}.`);
    return toolTextResult(await readGuide(topic));
  },
};
