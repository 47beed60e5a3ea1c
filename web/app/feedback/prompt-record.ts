import { currentUser, updateUser } from "@service/session";
import { mergePromptTimes, notePromptTime, type PromptTimes } from "./prompt-times";

export const knownPromptTimes = (): PromptTimes => mergePromptTimes(currentUser()?.user_metadata);

/** Notes it on this device and in the account. */
export function recordPromptTime(name: keyof PromptTimes): void {
  try {
    void updateUser({ data: notePromptTime(name) });
  } catch {
    // Then the question may come again.
  }
}
