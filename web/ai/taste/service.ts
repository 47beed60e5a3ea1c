import { readTasteGuides } from "@contracts/taste";
import { currentUser } from "@service/session";
import { ask } from "@service/studio/ask";

/** Whoever waits for a guide goes on with the application's own. */
const GUIDE_MS = 5000;

/** The guide on a topic that administrators have written, and what they want looked for; null without any. */
export async function getTasteGuide(topic: string): Promise<{ guide: string | null; checks: string } | null> {
  if (!currentUser()) return null;
  try {
    const { topics, checks } = await ask(readTasteGuides, { signal: AbortSignal.timeout(GUIDE_MS) });
    const written = topics[topic];
    return { guide: written ? `# ${written.title}\n\n${written.body}` : null, checks };
  } catch {
    return null;
  }
}
