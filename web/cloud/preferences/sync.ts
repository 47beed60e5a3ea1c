import { readPreferences, savePreferences } from "@contracts/preferences";
import { ask } from "@engine/cloud/studio/ask";
import { StudioApiError } from "@engine/cloud/studio/studio-api";
import { listPreferences } from "@engine/settings";

const TIMEOUT_MS = 60_000;
/** Each is taken when another device was quicker. */
const MOST_TRIES = 5;

/** The account's record, with the preferences of parts that aren't loaded here and of newer versions. */
interface Kept {
  userId: string;
  version: number;
  prefs: Record<string, unknown>;
}
let kept: Kept | null = null;

async function fetchRecord(userId: string): Promise<Kept> {
  const known = kept?.userId === userId ? kept : null;
  const answer = await ask(readPreferences, {
    query: { known: known?.version ?? 0 },
    ownerId: userId,
    signal: AbortSignal.timeout(TIMEOUT_MS),
  });
  if (known && !answer.prefs) return known;
  return { userId, version: answer.version, prefs: answer.prefs ?? {} };
}

async function sendRecord({ userId, version, prefs }: Kept): Promise<Kept> {
  const answer = await ask(savePreferences, {
    query: { version },
    body: prefs,
    ownerId: userId,
    signal: AbortSignal.timeout(TIMEOUT_MS),
  });
  return { userId, version: answer.version, prefs };
}

/** Lays what was changed here over the account's record, and shows here what comes of it. */
export async function bringInStep(userId: string): Promise<void> {
  for (let tries = 1; ; tries++) {
    kept = await fetchRecord(userId);
    const prefs = { ...kept.prefs };
    const unsent = listPreferences().map((preference) => ({
      preference,
      changes: preference.unsent(userId),
    }));
    const sent = unsent.filter(({ changes }) => changes.length > 0);
    for (const { preference, changes } of sent) {
      prefs[preference.key] = preference.merge(prefs[preference.key], changes);
    }
    try {
      if (sent.length) kept = await sendRecord({ ...kept, prefs });
    } catch (error) {
      const isOvertaken = error instanceof StudioApiError && error.kind === "conflict";
      if (isOvertaken && tries < MOST_TRIES) continue;
      throw error;
    }
    for (const { preference, changes } of unsent) preference.adopt(userId, prefs[preference.key], changes);
    return;
  }
}
