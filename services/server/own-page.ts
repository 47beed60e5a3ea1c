import { readdir } from "node:fs/promises";
import type { ServerResponse } from "node:http";
import { join } from "node:path";
import type { Settings } from "./settings";

export const escapeHtml = (text: string): string =>
  text.replace(/[&<>"']/g, (letter) => `&#${letter.charCodeAt(0)};`);

/** The interface's font, whose name the bundler makes. */
async function findFont({ pagesFolder }: Settings): Promise<string> {
  const files = await readdir(join(pagesFolder, "assets")).catch(() => []);
  const file = files.find((name) => /^inter-latin-wght-normal.*\.woff2$/.test(name));
  return file ? `@font-face { font-family: Inter; font-weight: 100 900; src: url("/assets/${file}") }` : "";
}

/**
 * Sends a small page of the service itself, which looks like those before the application. It runs no scripts; foreign
 * texts in it must be escaped.
 */
export async function sendOwnPage(
  { settings, response }: { settings: Settings; response: ServerResponse },
  title: string,
  content: string,
): Promise<void> {
  const font = await findFont(settings);
  response.writeHead(200, {
    "Content-Type": "text/html; charset=utf-8",
    "Content-Security-Policy":
      "default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src 'self'; form-action 'self'; frame-ancestors 'none'; base-uri 'none'",
    // A form's origin is told to this service only.
    "Referrer-Policy": "same-origin",
    "Cache-Control": "no-store",
  });
  response.end(`<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${escapeHtml(title)}</title><style>${font}
    :root { color-scheme: light dark; --text: light-dark(#1a1a1a, #ededed); --muted: light-dark(#5c5c5c, #a0a0a0) }
    body { width: min(280px, 100vw - 80px); margin: min(144px, 10vh) auto 48px; padding: 24px; border-radius: 12px; font: 12px/16px Inter, system-ui, sans-serif;
      background: light-dark(#f4f4f4, #1a1a1a); color: var(--text) }
    html { background: light-dark(#fafafa, #121212) }
    body:has(article) { width: min(480px, 100vw - 80px) }
    h1 { font-weight: 500; font-size: 20px; line-height: 28px; letter-spacing: -.015em; margin: 0 }
    h2 { margin: 0; font-size: 13px; font-weight: 600 }
    p { margin: 4px 0; color: var(--muted) } p[role=alert] { color: light-dark(#b7191c, #fb817a) }
    article { border-top: 1px solid light-dark(#e0e0e0, #2a2a2a); margin-top: 16px; padding: 16px 0 0 }
    pre { white-space: pre-wrap; overflow-wrap: anywhere } img { width: 100% }
    a { color: var(--text); overflow-wrap: anywhere } label { display: block; margin: 12px 0; font-size: 11px; color: var(--muted) }
    input, button { display: block; width: 100%; height: 32px; margin: 4px 0 12px; padding: 0 8px; box-sizing: border-box;
      border: 0; border-radius: 6px; font: 12px Inter, system-ui, sans-serif; color: var(--text); background: light-dark(#ececec, #242424) }
    button { background: #0173d9; color: #fff; font-weight: 500 } button:hover { background: #0169cd }
    :focus-visible { outline: 1px solid light-dark(#0173d9, #008cff); outline-offset: 1px }
  </style><h1>${escapeHtml(title)}</h1>${content}</html>`);
}
