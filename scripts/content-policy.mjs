import { createHash } from "node:crypto";
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const INLINE_SCRIPT = /<script(?:\s+id="[^"]*")?>([\s\S]*?)<\/script>/g;

/**
 * Lets a page run its own scripts only. Blobs are the page's own, too: sound is recorded and archives are packed by
 * workers made from them.
 * @param {string} html
 */
function withContentPolicy(html) {
  const known = [...html.matchAll(INLINE_SCRIPT)].map(
    ([, text]) =>
      `'sha256-${createHash("sha256")
        .update(/** @type {string} */ (text))
        .digest("base64")}'`,
  );
  const policy = [
    ["script-src 'self' blob: 'wasm-unsafe-eval'", ...known].join(" "),
    "worker-src 'self' blob:",
    "object-src 'none'",
    "base-uri 'none'",
  ].join("; ");
  return html.replace(
    /<meta charset="utf-8" ?\/?>/,
    (charset) => `${charset}\n    <meta http-equiv="Content-Security-Policy" content="${policy}" />`,
  );
}

/**
 * Adds the policy to every built page, the copied ones included.
 * @returns {import("vite").Plugin}
 */
export const contentPolicy = () => ({
  name: "velk-content-policy",
  apply: "build",
  writeBundle({ dir }) {
    const folder = /** @type {string} */ (dir);
    for (const name of readdirSync(folder, { recursive: true, encoding: "utf8" })) {
      if (!name.endsWith(".html")) continue;
      const file = join(folder, name);
      writeFileSync(file, withContentPolicy(readFileSync(file, "utf8")));
    }
  },
});
