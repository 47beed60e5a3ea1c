import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from "node:http";
import { basename, dirname, extname, resolve, sep } from "node:path";
import { pipeline } from "node:stream";

const TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".map": "application/json",
  ".webmanifest": "application/manifest+json",
  ".txt": "text/plain; charset=utf-8",
  ".md": "text/plain; charset=utf-8",
  ".xml": "application/xml",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".webp": "image/webp",
  ".avif": "image/avif",
  ".gif": "image/gif",
  ".ico": "image/x-icon",
  ".bmp": "image/bmp",
  ".heic": "image/heic",
  ".heif": "image/heif",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
  ".ttf": "font/ttf",
  ".otf": "font/otf",
  ".wasm": "application/wasm",
  ".jfif": "image/jpeg",
  ".apng": "image/apng",
  ".ts": "video/mp2t",
  ".3gp": "video/3gpp",
  ".mp4": "video/mp4",
  ".m4v": "video/mp4",
  ".mov": "video/quicktime",
  ".webm": "video/webm",
  ".mkv": "video/x-matroska",
  ".mp3": "audio/mpeg",
  ".m4a": "audio/mp4",
  ".wav": "audio/wav",
  ".ogg": "audio/ogg",
  ".opus": "audio/ogg",
  ".aac": "audio/aac",
  ".flac": "audio/flac",
  ".srt": "text/plain; charset=utf-8",
  ".vtt": "text/vtt; charset=utf-8",
  ".glb": "model/gltf-binary",
  ".gltf": "model/gltf+json",
  ".pdf": "application/pdf",
  ".zip": "application/zip",
};

/** Whether a file's name fits the `accept` of a page's file input, such as "image/*,.pdf". */
export function isFileOfType(name: string, accept: string): boolean {
  const type = TYPES[extname(name).toLowerCase()]?.split(";")[0] ?? "";
  const wanted = accept
    .toLowerCase()
    .split(",")
    .map((one) => one.trim())
    .filter(Boolean);
  const isWanted = (one: string) => {
    if (one.startsWith(".")) return name.toLowerCase().endsWith(one);
    return one.endsWith("/*") ? type.startsWith(one.slice(0, -1)) : type === one;
  };
  return wanted.length === 0 || wanted.some(isWanted);
}

/** The file that a request's path names inside `folder`, or null when it is malformed or leads out of it. */
export function fileInside(folder: string, requestPath: string): string | null {
  let path: string;
  try {
    path = decodeURIComponent(requestPath);
  } catch {
    return null;
  }
  if (path.includes("\0") || path.includes("\\")) return null;
  const root = resolve(folder);
  const file = resolve(root, `.${path}`);
  return file === root || file.startsWith(root + sep) ? file : null;
}

/** The wanted part of a file of `size` bytes; "all" without a usable range, null when nothing of it exists. */
function wantedRange(
  header: string | undefined,
  size: number,
): { start: number; end: number } | "all" | null {
  const match = /^bytes=(\d*)-(\d*)$/.exec(header ?? "");
  if (!match || (!match[1] && !match[2])) return "all";
  const start = match[1] ? Number(match[1]) : Math.max(0, size - Number(match[2]));
  const end = match[1] && match[2] ? Math.min(Number(match[2]), size - 1) : size - 1;
  return start <= end && start < size ? { start, end } : null;
}

/** The bundler names the files of this folder by their content. A kept script is also kept compiled. */
export const keeping = (file: string) => ({
  "Cache-Control": basename(dirname(file)) === "assets" ? "public, max-age=31536000, immutable" : "no-cache",
});

/** Answers with the file, or the part of it that the request's range names. False: there is no such file. */
export async function sendFile(
  request: IncomingMessage,
  response: ServerResponse,
  file: string,
  headers: OutgoingHttpHeaders = {},
): Promise<boolean> {
  const facts = await stat(file).catch(() => null);
  if (!facts?.isFile()) return false;
  const all: OutgoingHttpHeaders = {
    "Content-Type": TYPES[extname(file).toLowerCase()] ?? "application/octet-stream",
    "X-Content-Type-Options": "nosniff",
    "Accept-Ranges": "bytes",
    ...headers,
  };
  const range = wantedRange(request.headers.range, facts.size);
  if (range === null) {
    response.writeHead(416, { ...headers, "Content-Range": `bytes */${facts.size}` }).end();
    return true;
  }
  const part = range === "all" ? { start: 0, end: facts.size - 1 } : range;
  all["Content-Length"] = part.end - part.start + 1;
  if (range !== "all") all["Content-Range"] = `bytes ${part.start}-${part.end}/${facts.size}`;
  response.writeHead(range === "all" ? 200 : 206, all);
  if (request.method === "HEAD" || facts.size === 0) response.end();
  // A reader that leaves half-way, such as a seeking video, is no fault.
  else pipeline(createReadStream(file, part), response, () => {});
  return true;
}
