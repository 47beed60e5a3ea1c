import { watchForRefresh } from "@ground/page";
import { givePreferencesTo, onPreferencesChanged } from "@ground/settings";
import { currentUser, mayReachService, onAuthEvent } from "@service/session";

const LOCK = "velk-preferences";
const PUSH_AFTER_MS = 1500;

/** Brings the preferences on this device and in the account of the person who is signed in into step. */
export async function pullPreferences(): Promise<void> {
  if (!currentUser() || !mayReachService()) return;
  try {
    const { bringInStep } = await import("./sync");
    // The tabs share what isn't sent yet.
    await navigator.locks.request(LOCK, async () => {
      const userId = currentUser()?.id;
      if (userId) await bringInStep(userId);
    });
  } catch (error) {
    console.warn("[velk/cloud] preferences wait on this device", error);
  }
}

let timer: ReturnType<typeof setTimeout> | undefined;

export function schedulePreferencePush(delayMs = PUSH_AFTER_MS): void {
  clearTimeout(timer);
  timer = setTimeout(pullPreferences, delayMs);
}

/** Keeps what people set and save for all their projects the same on every device of their account. */
export function installPreferenceSync(): void {
  givePreferencesTo(currentUser()?.id ?? null);
  onAuthEvent((_, session) => givePreferencesTo(session?.user.id ?? null));
  if (!navigator.locks) return;
  onPreferencesChanged((isNew) => schedulePreferencePush(isNew ? 0 : undefined));
  onAuthEvent((event) => event === "SIGNED_IN" && schedulePreferencePush(0));
  watchForRefresh(pullPreferences, () => currentUser() !== null, { isOnline: mayReachService });
  schedulePreferencePush(0);
}
