/** Settles once there is a connection. */
export const untilOnline = (): Promise<unknown> =>
  navigator.onLine
    ? Promise.resolve()
    : new Promise((online) => addEventListener("online", online, { once: true }));

/** What can't be loaded without a connection comes as soon as there is one. */
export async function loadOnceOnline<T>(load: () => Promise<T>): Promise<T> {
  for (;;) {
    try {
      return await load();
    } catch (error) {
      if (navigator.onLine) throw error;
      await untilOnline();
    }
  }
}
