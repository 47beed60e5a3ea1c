import { readPreferences, savePreferences } from "@contracts/preferences";
import { listPreferences, type Preference, type PreferenceChange } from "@ground/settings";
import { ask } from "@service/studio/ask";
import { StudioApiError } from "@service/studio/studio-api";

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

/** A preference with what was changed of it here and the account hasn't heard of yet. */
interface Unsent {
  preference: Preference;
  changes: readonly PreferenceChange[];
}

/** Lays what was changed here over the account's record; without a change it stays as it is. */
async function pushPreferences(record: Kept, unsent: readonly Unsent[]): Promise<Kept> {
  const sent = unsent.filter(({ changes }) => changes.length > 0);
  if (!sent.length) return record;
  const { userId, version } = record;
  const prefs = { ...record.prefs };
  for (const { preference, changes } of sent) {
    prefs[preference.key] = preference.merge(prefs[preference.key], changes);
  }
  const answer = await ask(savePreferences, {
    query: { version },
    body: prefs,
    ownerId: userId,
    signal: AbortSignal.timeout(TIMEOUT_MS),
  });
  return { userId, version: answer.version, prefs };
}

/** Has the account and this device know of each other's changes. */
export async function bringInStep(userId: string): Promise<void> {
  for (let tries = 1; ; tries++) {
    kept = await fetchRecord(userId);
    const unsent = listPreferences().map((preference) => ({
      preference,
      changes: preference.unsent(userId),
    }));
    try {
      kept = await pushPreferences(kept, unsent);
    } catch (error) {
      const isOvertaken = error instanceof StudioApiError && error.kind === "conflict";
      if (isOvertaken && tries < MOST_TRIES) continue;
      throw error;
    }
    const { prefs } = kept;
    for (const { preference, changes } of unsent) preference.adopt(userId, prefs[preference.key], changes);
    return;
  }
}
