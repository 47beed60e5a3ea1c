import { fileURLToPath } from "node:url";
import { PAGES_PORT, servePages } from "./serve";

const pages = await servePages(
  fileURLToPath(new URL("../web", import.meta.url)),
  Number(process.env.VELK_PORT) || PAGES_PORT,
);
console.log(`Velk is ready. Open ${pages.origin} in a Chromium-based browser; Ctrl+C ends it.`);
