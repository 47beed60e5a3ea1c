// Sets our work beside a peer's, in turns in one run, and prints the median ratio.
// `npm run bench` runs all of `bench/*.bench.ts`, `npm run bench history` one.
import { readdirSync } from "node:fs";
import { createServer } from "vite";
import solid from "vite-plugin-solid";
import { isolationHeaders, roomAliases } from "../vite.shared.mjs";
import { browserArguments, findChromium } from "./chromium.mjs";
import { madeAssets } from "./made-assets.mjs";
import { preparePackages } from "./prepare.mjs";
import { projectFolder } from "./run.mjs";

await preparePackages();
const wanted = process.argv.slice(2);
const names = readdirSync(`${projectFolder}bench`)
  .filter((file) => file.endsWith(".bench.ts"))
  .map((file) => file.slice(0, -".bench.ts".length))
  .filter((name) => wanted.length === 0 || wanted.includes(name));
if (names.length === 0) throw new Error(`No measurement is called ${wanted.join(", ")}.`);

const server = await createServer({
  plugins: [solid(), madeAssets()],
  root: projectFolder,
  configFile: false,
  logLevel: "error",
  cacheDir: `${projectFolder}node_modules/.cache/bench`,
  resolve: { alias: roomAliases },
  // The services run in this process, which doesn't know all of the language yet.
  oxc: { target: "node20" },
  server: { port: 0, host: "127.0.0.1", headers: isolationHeaders, hmr: false, watch: null },
});
await server.listen();
const address = server.httpServer?.address();
const origin = `http://127.0.0.1:${typeof address === "object" && address ? address.port : 0}`;

/** @param {number[]} values */
const median = (values) => [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;

/** Runs one side and gives the milliseconds it reports, else those that passed. @param {() => unknown} side */
async function time(side) {
  const from = performance.now();
  const told = await side();
  return typeof told === "number" ? told : performance.now() - from;
}

const { chromium } = await import("playwright-core");
const browser = await chromium.launch({ executablePath: findChromium(), args: browserArguments });
let failed = false;
for (const name of names) {
  /** @type {import("../bench/comparison").Comparison} */
  const comparison = (await server.ssrLoadModule(`/bench/${name}.bench.ts`)).default;
  try {
    /** @type {Record<"ours" | "peer", () => unknown>} */
    let sides;
    const page =
      comparison.where === "page" ? await browser.newPage({ viewport: { width: 1280, height: 800 } }) : null;
    if (page) {
      await page.goto(`${origin}/bench/page.html`);
      /** @param {"ours" | "peer"} side */
      const inPage = (side) => () =>
        page.evaluate(
          async ([path, side]) => {
            const { default: work } = await import(/* @vite-ignore */ path);
            const from = performance.now();
            const told = await work[side]();
            return typeof told === "number" ? told : performance.now() - from;
          },
          [`/bench/${name}.bench.ts`, side],
        );
      sides = { ours: inPage("ours"), peer: inPage("peer") };
    } else sides = comparison;
    const rounds = comparison.rounds ?? 7;
    /** @type {Record<"ours" | "peer", number[]>} */
    const times = { ours: [], peer: [] };
    // The first round warms both sides up.
    for (let round = 0; round <= rounds; round++) {
      /** @type {("ours" | "peer")[]} */
      const order = round % 2 ? ["ours", "peer"] : ["peer", "ours"];
      for (const side of order) {
        const taken = await time(sides[side]);
        if (round > 0) times[side].push(taken);
      }
    }
    await page?.close();
    await comparison.end?.();
    const ratio = median(times.ours.map((ours, round) => ours / times.peer[round]));
    console.log(
      `${name.padEnd(12)} ${ratio.toFixed(2)} × ${comparison.peerName}` +
        `  (${median(times.ours).toFixed(1)} ms against ${median(times.peer).toFixed(1)} ms; at most ${comparison.atMost})`,
    );
    if (!(ratio <= comparison.atMost)) failed = true;
  } catch (error) {
    failed = true;
    console.log(`${name.padEnd(12)} ${error instanceof Error ? error.message : error}`);
  }
}
await browser.close();
await server.close();
process.exitCode = failed ? 1 : 0;
