import { availableParallelism } from "node:os";
import { fileURLToPath } from "node:url";
import tailwindcss from "@tailwindcss/vite";
import { playwright } from "@vitest/browser-playwright";
import type { Plugin } from "vite";
import solid from "vite-plugin-solid";
import { defineConfig } from "vitest/config";
import { BaseSequencer, type TestSpecification } from "vitest/node";
import { fixtureAddress } from "./e2e/fixtures.mjs";
import { listen } from "./e2e/listener.mjs";
import { serviceAddress } from "./e2e/service.mjs";
import { browserArguments, findChromium } from "./scripts/chromium.mjs";
import { madeAssets } from "./scripts/made-assets.mjs";
import { BUNDLED_TESTS, bundledTests } from "./scripts/page-tests.mjs";
import { isolationHeaders, roomAliases } from "./vite.shared.mjs";

const shared = {
  resolve: { alias: roomAliases },
  server: { headers: isolationHeaders },
  // Runs that go on side by side in one checkout each take a cache of their own.
  cacheDir: process.env.VELK_CACHE ?? "node_modules/.vite",
};
/**
 * Each file of page tests opens a page of its own, which would ask for every module again. While nobody edits them, the
 * browser may keep what it has.
 */
const keptModules: Plugin = {
  name: "kept-modules",
  configureServer({ config, middlewares }) {
    if (config.server.watch !== null) return;
    middlewares.use((_request, response, next) => {
      const setHeader = response.setHeader.bind(response);
      response.setHeader = (name, value) =>
        setHeader(name, name === "Cache-Control" && value === "no-cache" ? "max-age=3600" : value);
      next();
    });
  },
};

/** The full run bundles the page tests first. Whoever works on one of them runs it from its sources. */
const isBundled = process.env.VELK_PAGE_TESTS === "bundled";
/** What comes late on a busy machine is no fault. Whoever works on a test wants to hear sooner of what never comes. */
const patienceMs = isBundled ? 60_000 : 15_000;
const patience = { testTimeout: 180_000, hookTimeout: 120_000, expect: { poll: { timeout: 60_000 } } };
/**
 * A process for each file costs more than the tests themselves. Those that only load modules share some in the full run,
 * where each has its modules loaded anew. Others start programs and servers, too, and stay apart.
 */
const TOGETHER = isBundled ? ["web/**/*.test.ts", "packages/**/*.test.ts"] : [];
/** Without hundreds of modules to wait for they end sooner, though not on a small machine. */
const pagePatience = isBundled ? Math.min(180_000, 600_000 / availableParallelism()) : 180_000;

const nodeTests = {
  ...shared,
  // The plugin has packages resolved as for browsers, where this one has no servers.
  resolve: { alias: { ...roomAliases, ws: fileURLToPath(import.meta.resolve("ws")) } },
  plugins: [solid({ ssr: false })],
};
// Some start a browser, and the whole suite builds beside them.
const nodePatience = { testTimeout: 180_000, hookTimeout: 120_000 };
/** It replaces modules that others have loaded. */
const APART = "services/orvel/uploads/import.test.ts";
const rooms = ["web", "packages", "src", "cli", "scripts"];

/** They take longest, and a checkout that has run no test yet doesn't know that. */
const LONG = [
  "e2e/second-film",
  "e2e/whole",
  "e2e/team",
  "e2e/orvel.",
  "e2e/template-presets",
  "e2e/account",
  "e2e/live",
  "e2e/preferences",
  "e2e/command-line",
  "e2e/first-film",
  "e2e/templates",
  "web/export/offline/random-scenes",
  "web/editor/inspector/inspector",
  "web/templates/scenes/devices/devices",
  "web/recorder/recorder",
  "web/library/view/library-view",
  "web/ai/generation/edits",
  "web/templates/programs/programs",
  "web/editor/paints/paints",
  "web/editor/animation/animation",
];

/** Has no long file begin when all others have ended. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const rank = ({ moduleId }: TestSpecification) => {
      const place = LONG.findIndex((name) => moduleId.includes(`/${name}`));
      return place < 0 ? LONG.length : place;
    };
    return (await super.sort(files)).sort((one, other) => rank(one) - rank(other));
  }
}

/**
 * Four kinds of test, told apart by their names and places: `x.test.ts` runs in plain Node, where those of the service
 * share what they have loaded, `x.page.test.ts(x)` inside a real Chromium page, and `e2e/` drives the built application
 * as a person would.
 */
export default defineConfig({
  test: {
    sequence: { sequencer: LongestFirst },
    projects: [
      {
        ...nodeTests,
        test: {
          name: "unit",
          environment: "node",
          include: [...rooms.map((room) => `${room}/**/*.test.ts`), APART],
          exclude: ["**/node_modules/**", "**/*.page.test.*", ...TOGETHER],
          ...nodePatience,
        },
      },
      {
        ...nodeTests,
        test: {
          name: "together",
          environment: "node",
          include: TOGETHER,
          exclude: ["**/node_modules/**", "**/*.page.test.*"],
          setupFiles: "scripts/fresh-modules.ts",
          isolate: false,
          ...nodePatience,
        },
      },
      {
        ...nodeTests,
        test: {
          name: "service",
          environment: "node",
          include: ["services/**/*.test.ts"],
          exclude: ["**/node_modules/**", APART],
          // Each file would load the whole service again.
          isolate: false,
          ...nodePatience,
        },
      },
      {
        ...shared,
        plugins: [madeAssets(), keptModules, ...(isBundled ? [bundledTests] : [solid(), tailwindcss()])],
        // Found only when something first loads them: finding one late reloads the page.
        optimizeDeps: {
          include: isBundled
            ? []
            : [
                "libheif-js/wasm-bundle",
                "mediabunny",
                "zod",
                "zod/mini",
                "bidi-js",
                "@paper-design/shaders",
                "solid-js/universal",
                "matter-js",
                "hls.js/light",
                "poly-decomp-es",
              ],
        },
        test: {
          name: "page",
          // None of them mocks modules: the browser would then hold every request until all workers have answered, and
          // one that is just ending never does.
          include: isBundled
            ? [`${BUNDLED_TESTS}/**/*.page.test.js`]
            : rooms.map((room) => `${room}/**/*.page.test.{ts,tsx}`),
          setupFiles: "scripts/patience.ts",
          provide: { patienceMs },
          ...patience,
          expect: { poll: { timeout: patienceMs } },
          testTimeout: pagePatience,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: true,
            // Give page tests the address of a small media file and of a service, made when first asked for, and what is
            // said in a sound file.
            commands: { fixtureAddress, serviceAddress, listen },
            provider: playwright({
              // A whole run has all the time that a test has.
              actionTimeout: isBundled ? 0 : patienceMs,
              launchOptions: { executablePath: findChromium(), args: browserArguments },
            }),
            instances: [{ browser: "chromium", viewport: { width: 1280, height: 800 } }],
          },
        },
      },
      {
        ...shared,
        test: {
          name: "e2e",
          environment: "node",
          include: ["e2e/**/*.test.ts"],
          // They share a process and its browser, each with modules and profiles of its own.
          setupFiles: "scripts/fresh-modules.ts",
          isolate: false,
          ...patience,
          testTimeout: 900_000,
        },
      },
    ],
  },
});
