/**
 * A fetch that reads no more than so many bytes in all its answers together. With `partialOnly` it refuses a server that
 * would send the whole file.
 */
export function createLimitedFetch(signal: AbortSignal, maxBytes: number, partialOnly = false): typeof fetch {
  let total = 0;
  return async (address, options = {}) => {
    const { signal: own } = options;
    const response = await fetch(address, {
      ...options,
      credentials: "omit",
      signal: own ? AbortSignal.any([signal, own]) : signal,
    });
    if (!response.ok || !response.body || (partialOnly && response.status !== 206)) {
      await response.body?.cancel();
      throw new Error("Thumbnail source is unavailable.");
    }
    const reader = response.body.getReader();
    const body = new ReadableStream<Uint8Array>({
      async pull(stream) {
        try {
          signal.throwIfAborted();
          const { done, value } = await reader.read();
          if (done) return stream.close();
          total += value.length;
          if (total > maxBytes) throw new Error("Thumbnail read limit reached.");
          stream.enqueue(value);
        } catch (error) {
          reader.cancel(error).catch(() => {});
          stream.error(error);
        }
      },
      cancel: (reason) => reader.cancel(reason),
    });
    return new Response(body, { status: response.status, headers: response.headers });
  };
}
