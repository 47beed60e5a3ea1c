import { Refusal } from "../server/route";

/** What came of something that another process was asked for. */
export interface Answer {
  done?: unknown;
  refused?: { status: number; code: string; details: object };
  failed?: string;
}

export async function answerOf(work: () => unknown): Promise<Answer> {
  try {
    return { done: await work() };
  } catch (error) {
    if (!(error instanceof Refusal)) return { failed: String((error as Error)?.stack ?? error) };
    const { status, code, details } = error;
    return { refused: { status, code, details } };
  }
}

/** Gives what was done, or throws as it was thrown there. */
export function readAnswer({ done, refused, failed }: Answer): unknown {
  if (refused) throw new Refusal(refused.status, refused.code, refused.details);
  if (failed !== undefined) throw new Error(failed);
  return done;
}
