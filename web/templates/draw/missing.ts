import { loadOnceOnline, notices } from "@ground/page";

/** What is missing on the canvas, and whose absence somebody was told. */
const missing = new Set<string>();

/** Says once that something can't be shown. Without a connection people know why. */
export function tellMissing(name: string): void {
  if (missing.has(name) || !navigator.onLine) return;
  missing.add(name);
  notices.error(`${name} couldn’t be loaded`, "It shows as soon as it can be.");
}

export const noteFound = (name: string): void => void missing.delete(name);

const FIRST_PAUSE_MS = 5000;
const LONGEST_PAUSE_MS = 120_000;

/** How long to wait before another try, after so many. */
export const pauseBeforeTry = (tries: number): number =>
  Math.min(FIRST_PAUSE_MS * 2 ** tries, LONGEST_PAUSE_MS);

/** Loads what templates can't be drawn without, however often that fails at first. */
export async function loadUntilThere<T>(name: string, load: () => Promise<T>): Promise<T> {
  for (let tries = 0; ; tries++) {
    try {
      const loaded = await loadOnceOnline(load);
      noteFound(name);
      return loaded;
    } catch (error) {
      console.error(`[velk] ${name} can't be loaded`, error);
      tellMissing(name);
      await new Promise((resolve) => setTimeout(resolve, pauseBeforeTry(tries)));
    }
  }
}
