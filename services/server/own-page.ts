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
    :root { color-scheme: light dark }
    body { max-width: 36rem; margin: 3rem auto; padding: 0 1rem; font: 15px/1.5 system-ui }
    h1 { font-size: 1.4rem } h2 { margin: 0; font-size: 1rem }
    article { border-top: 1px solid #8884; padding: 1rem 0 } a { overflow-wrap: anywhere }
    label { display: block; margin: 1rem 0 } input { display: block; width: 100%; box-sizing: border-box }
    input, button { font: inherit; padding: 0.5rem }
  </style><h1>${escapeHtml(title)}</h1>${content}</html>`);
}
