import { join } from "node:path";
import tailwindcss from "@tailwindcss/vite";
import { defineConfig } from "vite";
import solid from "vite-plugin-solid";
import { SERVICE_PATH } from "./packages/integration/src/contracts/service";
import { contentPolicy } from "./scripts/content-policy.mjs";
import { madeAssets } from "./scripts/made-assets.mjs";
import { isolationHeaders, roomAliases } from "./vite.shared.mjs";

const PURE_MODULES = /\/web\/ui\/(kit|icons|controls)\/.*\.tsx?$|\/node_modules\/(@kobalte|@corvu)\//;

export default defineConfig({
  root: "web/app",
  publicDir: "public",
  resolve: { alias: roomAliases },
  plugins: [solid(), tailwindcss(), contentPolicy(), madeAssets()],
  cacheDir: process.env.VELK_CACHE ?? "../../node_modules/.vite",
  server: {
    // The performance panel names the functions that take most time.
    headers: { ...isolationHeaders, "Document-Policy": "js-profiling" },
    fs: { allow: ["../.."] },
    // A Velk that runs beside it lends its service.
    proxy: {
      // Orvel takes changes from its own pages only, so it has to know where they stand.
      "^/orvel/api/": { target: "http://localhost:4870" },
      [SERVICE_PATH.source]: { target: "http://localhost:4870", changeOrigin: true, ws: true },
    },
  },
  preview: { headers: isolationHeaders },
  build: {
    outDir: "../../dist/web",
    emptyOutDir: true,
    target: "es2023",
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      // The second one stands in a frame of the desktop application. Whole paths, by which the development server finds
      // the packages that they use before it is asked for them.
      input: ["index.html", "orvel-desktop.html"].map((page) => join(import.meta.dirname, "web/app", page)),
      // Pages load only the parts of the kit that they use.
      treeshake: { moduleSideEffects: [{ test: PURE_MODULES, external: false, sideEffects: false }] },
    },
  },
  worker: { format: "es" },
});
