import { defineConfig } from "vite";
import { roomAliases } from "./vite.shared.mjs";

/** The desktop process and the service as plain files for Node: `npx vite build --config vite.desktop.config.ts`. */
export default defineConfig({
  resolve: { alias: roomAliases },
  cacheDir: process.env.VELK_CACHE ?? "node_modules/.vite",
  publicDir: false,
  build: {
    ssr: true,
    outDir: "dist/desktop",
    emptyOutDir: true,
    target: "node20",
    rollupOptions: {
      input: {
        main: "src/main/main.ts",
        serve: "src/main/serve.ts",
        service: "services/main.ts",
        aside: "services/aside/program.ts",
        cli: "cli/src/main.ts",
        "mcp/velk-mcp": "mcp/velk-mcp.ts",
      },
      output: { entryFileNames: "[name].js" },
    },
  },
});
