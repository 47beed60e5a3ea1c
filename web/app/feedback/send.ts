import * as reports from "@contracts/reports";
import { ask, type StudioApiError } from "@service/studio";

/** Why feedback didn't arrive, in words for the person. */
export class FeedbackError extends Error {}

const UNUSUAL: Record<number, string> = {
  401: "Please sign in again to send feedback.",
  429: "That’s plenty for now — thank you! Try again in a bit.",
  503: "Nobody reads feedback here yet.",
};

/** Hands feedback to the people who look after the service. */
export async function sendFeedback(body: reports.Feedback): Promise<void> {
  try {
    await ask(reports.sendFeedback, { body });
  } catch (error) {
    const { kind, status = 0 } = error as StudioApiError;
    throw new FeedbackError(
      UNUSUAL[kind === "unauthenticated" ? 401 : status] ?? "Couldn’t send right now. Please try again.",
    );
  }
}
