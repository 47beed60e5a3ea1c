import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from "node:http";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";

export interface Part {
  start: number;
  /** Inclusive. */
  end: number;
}

/** The wanted part of `size` bytes; "all" without a usable range, null when nothing of it exists. */
function wantedPart(header: string | undefined, size: number): Part | "all" | null {
  const match = /^bytes=(\d*)-(\d*)$/.exec(header ?? "");
  if (!match || (!match[1] && !match[2])) return "all";
  const start = match[1] ? Number(match[1]) : Math.max(0, size - Number(match[2]));
  const end = match[1] && match[2] ? Math.min(Number(match[2]), size - 1) : size - 1;
  return start <= end && start < size ? { start, end } : null;
}

/** Answers with bytes, or with the part of them that the request's range names. */
export async function sendBytes(
  request: IncomingMessage,
  response: ServerResponse,
  size: number,
  read: (part: Part | null) => Promise<Readable> | Readable,
  headers: OutgoingHttpHeaders,
): Promise<void> {
  const wanted = wantedPart(request.headers.range, size);
  if (wanted === null) {
    response.writeHead(416, { "Content-Range": `bytes */${size}` }).end();
    return;
  }
  const part = wanted === "all" ? null : wanted;
  const length = part ? part.end - part.start + 1 : size;
  const bytes = request.method === "HEAD" || length === 0 ? null : await read(part);
  response.writeHead(part ? 206 : 200, {
    "Accept-Ranges": "bytes",
    ...headers,
    "Content-Length": length,
    ...(part && { "Content-Range": `bytes ${part.start}-${part.end}/${size}` }),
  });
  if (!bytes) response.end();
  // A reader that leaves half-way, such as a seeking video, is no fault.
  else await pipeline(bytes, response).catch(() => response.destroy());
}
