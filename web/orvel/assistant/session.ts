import { createSignal, type Signal } from "solid-js";
import type { OrganiseRelay } from "./relay";
import { createOrvelOrganiseTools, type OrvelOrganiseTools } from "./tools";

interface ChatSession {
  userId: string;
  tools: OrvelOrganiseTools;
  /** What the member has typed and not sent. */
  draft: Signal<string>;
}

/**
 * The chat may float, lie docked in the page, and go while the page reloads. What the assistant has been told, what it
 * suggested and what the member was typing outlast that: they last as long as the tab shows Orvel to this member.
 */
const sessions = new WeakMap<OrganiseRelay, ChatSession>();

export function chatSessionOf(link: OrganiseRelay, userId: string): ChatSession {
  const known = sessions.get(link);
  if (known?.userId === userId) return known;
  const session = { userId, tools: createOrvelOrganiseTools(link.ask), draft: createSignal("") };
  sessions.set(link, session);
  return session;
}
