/** What the desktop process asks of services, also for its pages. */

/**
 * Does the work with a signal that ends with the given one, and after a while by itself; then nobody waits for the work
 * any longer. Node may forget signals that `AbortSignal.any` has combined with a time-out, and they never end.
 */
export async function within<T>(
  limitMs: number,
  signal: AbortSignal | undefined,
  work: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const ending = new AbortController();
  const ended = new Promise<never>((_, fail) =>
    ending.signal.addEventListener("abort", () => fail(ending.signal.reason)),
  );
  const end = () => ending.abort();
  const timer = setTimeout(end, limitMs);
  signal?.addEventListener("abort", end);
  if (signal?.aborted) end();
  try {
    return await Promise.race([ended, work(ending.signal)]);
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener("abort", end);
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

/** Asks the service behind the pages, by a path. */
export type AskService = (path: string, init: RequestInit) => Promise<Response>;

export const REQUEST_MS = 30_000;

/** What a page may have the desktop process ask in its person's name. */
export interface PageRequest {
  method: "GET" | "POST";
  /** Where it leads, query included. */
  path: string;
  accessToken: string;
  body?: string;
}

/** With the person's token and nothing else that would tell who asks. */
export const passOn = (
  ask: AskService,
  { method, path, accessToken, body }: PageRequest,
  headers: Record<string, string>,
  signal: AbortSignal,
): Promise<Response> =>
  ask(path, {
    method,
    body,
    headers: {
      ...headers,
      Authorization: `Bearer ${accessToken}`,
      ...(body !== undefined && { "Content-Type": "application/json" }),
    },
    credentials: "omit",
    cache: "no-store",
    redirect: "error",
    signal,
  });

/** Stands for the service, whose own address counts for nothing here. */
const SERVICE = "http://service.invalid";

/** What a path means to the service; null when it leads elsewhere. */
export function readPath(path: string): URL | null {
  const url = URL.canParse(path, SERVICE) ? new URL(path, SERVICE) : null;
  return url?.origin === SERVICE ? url : null;
}
