import type { FeedbackMood, FeedbackProduct } from "@contracts/feedback";
import { freshSession, serviceOrigin } from "@engine/cloud";
import type { FeedbackSource } from "./open";

export interface FeedbackRecord {
  mood: FeedbackMood;
  product: FeedbackProduct["id"];
  message: string;
  /** Where it was written. */
  pathname: string;
  source: FeedbackSource;
}

/** Why feedback didn't arrive, in words for the person. */
export class FeedbackError extends Error {}

const UNUSUAL: Record<number, string> = {
  401: "Please sign in again to send feedback.",
  429: "That’s plenty for now — thank you! Try again in a bit.",
  503: "Nobody reads feedback here yet.",
};

/** Hands feedback to the people who look after the service. */
export async function sendFeedback(record: FeedbackRecord): Promise<void> {
  const { data: session } = await freshSession();
  if (!session) throw new FeedbackError(UNUSUAL[401]);
  const answer = await fetch(`${serviceOrigin()}/analytics/feedback`, {
    method: "POST",
    headers: { "content-type": "application/json", Authorization: `Bearer ${session.accessToken}` },
    body: JSON.stringify({ ...record, message: record.message.trim() }),
    credentials: "omit",
  }).catch(() => null);
  if (answer?.ok) return;
  throw new FeedbackError(UNUSUAL[answer?.status ?? 0] ?? "Couldn’t send right now. Please try again.");
}
