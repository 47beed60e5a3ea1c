/** What the desktop process's own requests to services have in common. */

/**
 * Does the work with a signal that ends with the given one, and after a while by itself. Node may forget signals that
 * `AbortSignal.any` has combined with a time-out, and then they never end.
 */
export async function within<T>(
  limitMs: number,
  signal: AbortSignal,
  work: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const ending = new AbortController();
  const end = () => ending.abort();
  signal.addEventListener("abort", end, { once: true });
  if (signal.aborted) end();
  const timer = setTimeout(end, limitMs);
  try {
    return await work(ending.signal);
  } finally {
    clearTimeout(timer);
    signal.removeEventListener("abort", end);
  }
}

/** The whole body, given up as soon as it turns out longer than it may be. */
export async function readAtMost(limit: number, { headers, body }: Response): Promise<Uint8Array> {
  if (!body) return new Uint8Array();
  const tooLong = new RangeError("The answer is too long.");
  if (Number(headers.get("content-length")) > limit) {
    await body.cancel();
    throw tooLong;
  }
  const chunks: Uint8Array[] = [];
  let length = 0;
  // Leaving the loop cancels what is still to come.
  for await (const chunk of body as unknown as AsyncIterable<Uint8Array>) {
    length += chunk.length;
    if (length > limit) throw tooLong;
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}
