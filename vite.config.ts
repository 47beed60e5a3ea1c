import tailwindcss from "@tailwindcss/vite";
import { defineConfig } from "vite";
import solid from "vite-plugin-solid";
import { isolationHeaders, roomAliases } from "./vite.shared.mjs";

export default defineConfig({
  root: "web/app",
  publicDir: "public",
  resolve: { alias: roomAliases },
  plugins: [solid(), tailwindcss()],
  cacheDir: process.env.VELK_CACHE ?? "../../node_modules/.vite",
  server: { headers: isolationHeaders, fs: { allow: ["../.."] } },
  preview: { headers: isolationHeaders },
  build: { outDir: "../../dist/web", emptyOutDir: true, target: "es2023", chunkSizeWarningLimit: 2000 },
  worker: { format: "es" },
});
