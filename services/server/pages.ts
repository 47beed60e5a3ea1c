import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { basename, dirname, extname, join, resolve, sep } from "node:path";
import { PAGE_HEADERS } from "@contracts/service";
import { sendBytes } from "./send";

const TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".webp": "image/webp",
  ".ico": "image/x-icon",
  ".gif": "image/gif",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
  ".wasm": "application/wasm",
  ".mp4": "video/mp4",
  ".webm": "video/webm",
  ".mp3": "audio/mpeg",
  ".txt": "text/plain; charset=utf-8",
};

/** The file that a path names inside `folder`, or null when it is malformed or leads out of it. */
function fileInside(folder: string, path: string): string | null {
  try {
    const root = resolve(folder);
    const file = resolve(root, `.${decodeURIComponent(path)}`);
    return !/[\0\\]/.test(file) && (file === root || file.startsWith(root + sep)) ? file : null;
  } catch {
    return null;
  }
}

/** Sends a built page or one of its files; the application's own routes name no file and get its one page. */
export async function sendPage(
  folder: string,
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
) {
  const file = fileInside(folder, path);
  const isRoute = extname(path) === "" && (request.headers.accept ?? "").includes("text/html");
  const candidates = [path.endsWith("/") && file ? join(file, "index.html") : file];
  if (isRoute) candidates.push(join(folder, "index.html"));
  for (const candidate of candidates) {
    const facts = candidate ? await stat(candidate).catch(() => null) : null;
    if (!candidate || !facts?.isFile()) continue;
    await sendBytes(request, response, facts.size, (part) => createReadStream(candidate, part ?? {}), {
      ...PAGE_HEADERS,
      "Content-Type": TYPES[extname(candidate)] ?? "application/octet-stream",
      // The bundler names these files by their content.
      "Cache-Control":
        basename(dirname(candidate)) === "assets" ? "public, max-age=31536000, immutable" : "no-cache",
    });
    return;
  }
  response.writeHead(404, PAGE_HEADERS).end();
}
