import { fileURLToPath } from "node:url";

/** @param {string} path */
const folder = (path) => fileURLToPath(new URL(path, import.meta.url));

/** The rooms by the names that imports use; `tsconfig.json` lists the same for the type checker. */
export const roomAliases = {
  "@contracts": folder("./packages/integration/src/contracts"),
  "@ground": folder("./web/ground"),
  "@document": folder("./web/document"),
  "@picture": folder("./web/picture"),
  "@service": folder("./web/service"),
  "@canvas": folder("./web/canvas"),
  "@templates": folder("./web/templates"),
  "@ui": folder("./web/ui"),
  "@export": folder("./web/export"),
  "@recorder": folder("./web/recorder"),
  "@library": folder("./web/library"),
  "@ai": folder("./web/ai"),
  "@cloud": folder("./web/cloud"),
  "@editor": folder("./web/editor"),
  "@app": folder("./web/app"),
  "@orvel": folder("./web/orvel"),
};

/** Shared memory and precise timers need an isolated page; `credentialless` still admits foreign pictures. */
export const isolationHeaders = {
  "Cross-Origin-Opener-Policy": "same-origin",
  "Cross-Origin-Embedder-Policy": "credentialless",
};
