/** Listens from now on; answers the function that stops it. */
export type Signal<T = void> = (listener: (value: T) => void) => () => void;

export interface SignalSource<T> {
  readonly on: Signal<T>;
  tell(value: T): void;
}

/** One listener's failure keeps nothing from the others. */
export function signalSource<T = void>(): SignalSource<T> {
  const listeners = new Set<{ hear(value: T): void }>();
  return {
    on(hear) {
      const entry = { hear };
      listeners.add(entry);
      return () => listeners.delete(entry);
    },
    tell(value) {
      for (const entry of [...listeners]) {
        try {
          if (listeners.has(entry)) entry.hear(value);
        } catch (error) {
          console.error("[ground] a listener failed", error);
        }
      }
    },
  };
}
