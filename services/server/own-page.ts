import type { ServerResponse } from "node:http";

export const escapeHtml = (text: string): string =>
  text.replace(/[&<>"']/g, (letter) => `&#${letter.charCodeAt(0)};`);

/** Sends a small page of the service itself. It runs no scripts; foreign texts in it must be escaped. */
export function sendOwnPage(response: ServerResponse, title: string, content: string): void {
  response.writeHead(200, {
    "Content-Type": "text/html; charset=utf-8",
    "Content-Security-Policy":
      "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'; base-uri 'none'",
    // A form's origin is told to this service only.
    "Referrer-Policy": "same-origin",
    "Cache-Control": "no-store",
  });
  response.end(`<!doctype html><html lang="en"><meta charset="utf-8"><title>${escapeHtml(title)}</title><style>
    :root { color-scheme: light dark; --text: light-dark(#1a1a1a, #ededed); --muted: light-dark(#5c5c5c, #a0a0a0) }
    body { max-width: 480px; margin: 144px auto 48px; padding: 0 24px; font: 12px/18px Inter, system-ui, sans-serif;
      background: light-dark(#fafafa, #121212); color: var(--text) }
    h1 { font: 600 20px/28px Inter, system-ui, sans-serif; margin: 0 } h2 { margin: 0; font-size: 13px; font-weight: 600 }
    p { margin: 4px 0; color: var(--muted) } p[role=alert] { color: light-dark(#b7191c, #fb817a) }
    article { border-top: 1px solid light-dark(#e0e0e0, #2a2a2a); margin-top: 16px; padding: 16px 0 0 }
    a { color: var(--text); overflow-wrap: anywhere } label { display: block; margin: 16px 0; color: var(--muted) }
    input, button { display: block; width: 100%; height: 32px; margin-top: 4px; padding: 0 8px; box-sizing: border-box;
      border: 0; border-radius: 6px; font: inherit; color: var(--text); background: light-dark(#ececec, #242424) }
    button { background: #0173d9; color: #fff } button:hover { background: #0169cd }
    :focus-visible { outline: 1px solid light-dark(#0173d9, #008cff); outline-offset: 1px }
  </style><h1>${escapeHtml(title)}</h1>${content}</html>`);
}
