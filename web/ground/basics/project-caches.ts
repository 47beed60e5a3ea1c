import { createRoot, createSignal, type Setter, type Signal, type SignalOptions, untrack } from "solid-js";

const resets = new Set<() => void>();

/** For modules that keep something per project: `callback` runs whenever a project opens or closes. */
export const registerProjectCacheReset = (callback: () => void): void => void resets.add(callback);

export function clearProjectCaches(): void {
  for (const reset of resets) {
    try {
      reset();
    } catch (error) {
      console.warn("[velk] project cache clear failed", error);
    }
  }
}

/**
 * What a module keeps for the open project: `make` is asked the first time, and all ends with the project, also the
 * effects and `onCleanup` in it. Whatever outlives a project and shows this turns to the next one's by itself.
 *
 *     const chat = perProject(() => {
 *       const [draft, setDraft] = createSignal("");
 *       return { draft, setDraft };
 *     });
 *     chat().setDraft("Make it louder");
 */
export function perProject<T>(make: () => T): () => T {
  let kept: { value: T; end: () => void } | null = null;
  const [followEnd, tellEnd] = createSignal(undefined, { equals: false });
  registerProjectCacheReset(() => {
    const ended = kept;
    if (!ended) return;
    kept = null;
    ended.end();
    tellEnd();
  });
  return () => {
    followEnd();
    kept ??= createRoot((end) => ({ value: make(), end }), null);
    return kept.value;
  };
}

/** A signal of a module that begins anew with each project. */
export function projectSignal<T>(first: T, options?: SignalOptions<T>): Signal<T> {
  const signal = perProject(() => createSignal(first, options));
  return [() => signal()[0](), ((next: never) => untrack(signal)[1](next)) as Setter<T>];
}
