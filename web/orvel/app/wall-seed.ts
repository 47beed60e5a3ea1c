import { userScopedStorageKey } from "../lists/validate";

const PREFIX = "velk-orvel:wall-seed:v1:";

/** Whether the page stands at a place of Orvel where the person has been before, as after a reload. */
export const isOrvelReturn = (): boolean =>
  (history.state as { orvelImageSlice?: unknown } | null)?.orvelImageSlice === true;

/** The order in which a person who comes back to a place has seen the wall; null for a new one. */
export function readWallSeed(viewerId: string): number | null {
  if (!isOrvelReturn()) return null;
  try {
    const text = sessionStorage.getItem(userScopedStorageKey(PREFIX, viewerId));
    const seed = text ? Number(text) : Number.NaN;
    return seed >= 0 && seed < 1 ? seed : null;
  } catch {
    return null;
  }
}

export function rememberWallSeed(viewerId: string, seed: number | null): void {
  if (seed === null) return;
  try {
    sessionStorage.setItem(userScopedStorageKey(PREFIX, viewerId), String(seed));
  } catch {
    // After a reload the wall is a new one.
  }
}
