// Bundles the page tests as the application is built. From their sources each of them asks the test server for hundreds
// of modules, which takes longer than most of the tests.
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { pathToFileURL } from "node:url";
import tailwindcss from "@tailwindcss/vite";
import { build } from "vite";
import solid from "vite-plugin-solid";
import { isolationHeaders, roomAliases } from "../vite.shared.mjs";
import { projectFolder } from "./run.mjs";

/** Where the bundled tests lie, each at its own path. */
export const BUNDLED_TESTS = "out/page-tests";

/** Pictures of failures lie in folders that are called after their tests. */
const files = () =>
  readdirSync(`${projectFolder}web`, { recursive: true, encoding: "utf8" })
    .filter((path) => /\.page\.test\.tsx?$/.test(path) && !path.includes("__screenshots__"))
    .map((path) => `web/${path}`);

/**
 * A module that asks for styles adds them to the page by itself, as in development: no other test sees them.
 * @type {import("vite").Plugin}
 */
const ownStyles = {
  name: "own-styles",
  enforce: "pre",
  async resolveId(source, importer) {
    if (!source.endsWith(".css") || !importer || !/\.tsx?$/.test(importer)) return null;
    const found = await this.resolve(source, importer, { skipSelf: true });
    return found && `\0${found.id}.js`;
  },
  load(id) {
    if (!id.startsWith("\0") || !id.endsWith(".css.js")) return null;
    return `import text from ${JSON.stringify(`${id.slice(1, -3)}?inline`)};
      document.head.append(Object.assign(document.createElement("style"), { textContent: text }));`;
  },
};

/**
 * Pages read their settings where a test can change them. Workers have no test around them and keep those of the build.
 * @type {import("vite").Plugin}
 */
const changeableSettings = {
  name: "changeable-settings",
  enforce: "pre",
  transform(code, id) {
    if (!id.startsWith(projectFolder) || id.includes("/node_modules/") || !code.includes("import.meta.env"))
      return null;
    return {
      code: code.replace(/\bimport\.meta\.env\b/g, "globalThis.__vitest_worker__.metaEnv"),
      map: null,
    };
  },
};

/**
 * Hands out what was bundled as it is, workers included. Only what asks for the test library goes through the test
 * server, which knows where that lies.
 * @type {import("vite").Plugin}
 */
export const bundledTests = {
  name: "bundled-tests",
  configureServer({ environments, middlewares }) {
    middlewares.use(async (request, response, next) => {
      const path = (request.url ?? "").split("?")[0] ?? "";
      const file = `${projectFolder}${path.slice(1)}`;
      if (!path.startsWith(`/${BUNDLED_TESTS}/`) || !path.endsWith(".js") || !existsSync(file)) return next();
      const code = readFileSync(file, "utf8");
      if (/ from "@?vitest/.test(code)) return next();
      // Where errors come from is looked up here: the last line names the file that tells.
      const module = await environments.client.moduleGraph.ensureEntryFromUrl(path);
      module.transformResult ??= { code: code.slice(code.lastIndexOf("\n")), map: null };
      for (const [name, value] of Object.entries(isolationHeaders)) response.setHeader(name, value);
      response.setHeader("Cache-Control", "max-age=3600");
      response.setHeader("Content-Type", "text/javascript").end(code);
    });
  },
};

export async function bundlePageTests() {
  await build({
    configFile: false,
    root: projectFolder,
    mode: "test",
    base: `/${BUNDLED_TESTS}/`,
    publicDir: false,
    logLevel: "warn",
    resolve: { alias: roomAliases },
    plugins: [ownStyles, changeableSettings, solid(), tailwindcss()],
    worker: { format: "es" },
    build: {
      outDir: BUNDLED_TESTS,
      emptyOutDir: true,
      minify: false,
      sourcemap: true,
      target: "esnext",
      assetsInlineLimit: 0,
      modulePreload: false,
      chunkSizeWarningLimit: Number.POSITIVE_INFINITY,
      rolldownOptions: {
        input: Object.fromEntries(files().map((file) => [file.replace(/\.tsx?$/, ""), file])),
        external: [/^vitest/, /^@vitest/],
        preserveEntrySignatures: "strict",
        output: { entryFileNames: "[name].js", chunkFileNames: "chunks/[name]-[hash].js" },
      },
    },
  });
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) await bundlePageTests();
