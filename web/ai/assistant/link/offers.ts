import type { AiLinkAttach, AiLinkCall, AiLinkReply } from "@contracts/ai-link";
import { MAIN_CHANNELS } from "@contracts/channels";
import { mainBridgeClient } from "@ground/desktop";

/** Something on this page that answers assistants: the open project, or the member's boards. */
export interface LinkOffer {
  projectId: string;
  /** The person has let nobody in from outside. */
  onlyChat(): boolean;
  /** Whatever it throws reaches the assistant as a sentence. */
  answer(method: string, params: Record<string, unknown>): Promise<unknown>;
}

/** Those of this page, the newest last. The desktop process knows of one a page. */
const offers: LinkOffer[] = [];
let isTold = true;

function tell(): void {
  isTold = true;
  const offer = offers.at(-1);
  void mainBridgeClient.call(MAIN_CHANNELS.AI_LINK_ATTACH, {
    on: offer !== undefined,
    projectId: offer?.projectId ?? "",
    onlyChat: offer?.onlyChat() ?? false,
  } satisfies AiLinkAttach);
}

/** A page hears calls in one place only, whoever answers them. */
async function hear({ id, method, params = {} }: AiLinkCall): Promise<void> {
  const offer = offers.findLast(({ projectId }) => projectId === params.project) ?? offers.at(-1);
  if (!offer) return;
  void mainBridgeClient.call(MAIN_CHANNELS.AI_LINK_REPLY, await replyFrom(offer, { id, method, params }));
}

export async function replyFrom(
  { answer }: Pick<LinkOffer, "answer">,
  { id, method, params }: AiLinkCall,
): Promise<AiLinkReply> {
  try {
    return { id, result: await answer(method, params ?? {}) };
  } catch (error) {
    return { id, error: (error as Error).message };
  }
}

/** Lets assistants in through the desktop process. Answers how to tell it anew, and how to take the offer back. */
export function offerToAssistants(offer: LinkOffer): { renew(): void; withdraw(): void } {
  mainBridgeClient.handle(MAIN_CHANNELS.AI_LINK_CALL, hear);
  offers.push(offer);
  tell();
  return {
    renew() {
      if (offers.at(-1) === offer) tell();
    },
    withdraw() {
      offers.splice(offers.indexOf(offer), 1);
      isTold = false;
      // A panel that only moves to another place offers the same again at once: what it is asked meanwhile goes on.
      queueMicrotask(() => isTold || tell());
    },
  };
}
