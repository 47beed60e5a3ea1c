/** Settles once there is a connection. */
export const untilOnline = (): Promise<unknown> =>
  navigator.onLine
    ? Promise.resolve()
    : new Promise((online) => addEventListener("online", online, { once: true }));

/** Without a connection, what the browser kept of a file is good enough. */
export const fetchOrKept = (address: string | URL, signal?: AbortSignal): Promise<Response> =>
  fetch(address, { signal }).catch((error) => {
    if (signal?.aborted) throw error;
    return fetch(address, { signal, cache: "force-cache" });
  });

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
