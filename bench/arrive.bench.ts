/*
 * Measures how long a project of many layers takes to open in a real browser, from the change of
 * address to its first picture. The service, the account, the saved project and the browser are
 * made once and shared through `prepared`. Our side takes a new browser context each round, which
 * starts with empty storage, while the peer opens the project again in the context kept in
 * `device`. `open` relies on `prepared`, so `takeNewDevice` has to have run before it.
 */
import { resolve } from "node:path";
import { gzipSync } from "node:zlib";
import { parseProjectDocument, snapshotProjectDocument } from "@document/store";
import { type BrowserContext, chromium } from "playwright-core";
import { build } from "../scripts/build.mjs";
import { browserArguments, findChromium } from "../scripts/chromium.mjs";
import { startTestService } from "../services/testing";
import type { Comparison } from "./comparison";

const PROJECT = "arrive".padEnd(21, "_");
const LAYERS = 5000;
/** Whoever opens a project has looked at the list of them before. */
const LOOK_MS = 2000;

function listRows() {
  const rowOf = (eid: number, fields: object) => ({
    id: `${eid}`,
    eid,
    velkEntityId: `${eid}`.padStart(21, "0"),
    ...fields,
  });
  // Each layer gives two rows, the shape with an odd number and its fill with the next even one:
  // layer 0 has 1 and 2, layer 4999 has 9999 and 10000.
  return Array.from({ length: LAYERS }, (_, at) => {
    // A grid of 100 columns: layer 250 lies at x 1500, y 60.
    const Position = { x: (at % 100) * 30, y: Math.floor(at / 100) * 30 };
    const shape = {
      Geometry: 0,
      Name: `Layer ${at}`,
      Position,
      Size: { width: 100, height: 100 },
      ItemIndex: at,
    };
    // `ChildOf` has to be the `eid` of the shape in the same pair. The mask keeps the product
    // within 24 bits, as a colour needs.
    const fill = { Paint: 0, ItemIndex: 0, ChildOf: 2 * at + 1, Color: (at * 7919) & 0xffffff };
    return [rowOf(2 * at + 1, shape), rowOf(2 * at + 2, fill)];
  }).flat();
}

/** Somebody's account with the project in it, and a browser for their devices. */
async function prepare() {
  await build();
  const velk = await startTestService({ VELK_PAGES: resolve("dist/web") });
  const { session, token } = await velk.signUp("ines@example.com");
  const world = { camera: { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 }, background: 0 };
  const lists = { entities: listRows(), folders: [], fonts: [], assets: [] };
  const document = { format: 1, projectId: PROJECT, idbVersion: 8, world, ...lists };
  // The hash in the query and the zipped bytes both come from this one snapshot, so they belong
  // together.
  const { json, sha256 } = await snapshotProjectDocument(
    await parseProjectDocument(JSON.stringify(document)),
  );
  const query = new URLSearchParams({ id: PROJECT, baseVersion: "0", sha256, format: "3", name: "Film" });
  const saved = await velk.ask(`POST /v1/studio/save?${query}`, { token, bytes: gzipSync(json) });
  if (!saved.ok) throw new Error(`Saving got ${saved.status}`);
  const browser = await chromium.launch({ executablePath: findChromium(), args: browserArguments });
  return { velk, session, browser };
}
let prepared: ReturnType<typeof prepare> | undefined;
let device: BrowserContext | undefined;

async function takeNewDevice(): Promise<BrowserContext> {
  const { browser, session } = await (prepared ??= prepare());
  // Closing the context drops all it has stored; only the latest device stays open.
  await device?.close();
  device = await browser.newContext({ viewport: { width: 1280, height: 800 } });
  const { access_token: accessToken, refresh_token: refreshToken, ...rest } = session;
  // Init scripts run before the page's own, so the app finds the session on its first load.
  await device.addInitScript(
    (stored) => localStorage.setItem("velk.session", stored),
    JSON.stringify({ accessToken, refreshToken, ...rest }),
  );
  return device;
}

/** From the dashboard into the project, up to its first picture. */
async function open(context: BrowserContext): Promise<number> {
  const { velk } = await prepared!;
  const page = await context.newPage();
  await page.goto(velk.origin);
  await page.waitForTimeout(LOOK_MS);
  const from = performance.now();
  await page.evaluate((address) => {
    // `pushState` changes the address without loading the page and fires no event itself, hence
    // the `popstate` sent by hand.
    history.pushState(null, "", address);
    dispatchEvent(new PopStateEvent("popstate"));
  }, `/studio?project=${PROJECT}`);
  await page.getByLabel("Canvas", { exact: true }).waitFor();
  // A status that isn't there counts as hidden too, so this alone could pass too early; the canvas
  // is awaited first.
  await page.getByRole("status", { name: "Opening project" }).waitFor({ state: "hidden" });
  // The second callback runs one frame after the first, when the frame between them has been
  // through rendering.
  await page.evaluate(
    () => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))),
  );
  const taken = performance.now() - from;
  await page.close();
  return taken;
}

/** Opens a project of 5,000 layers on a device that has never had it. */
export default {
  peerName: "the second time there",
  atMost: 2,
  where: "node",
  rounds: 5,
  ours: async () => open(await takeNewDevice()),
  async peer() {
    // Without an earlier round of ours, one opening that isn't counted fills the device first.
    if (!device) await open(await takeNewDevice());
    return open(device!);
  },
  async end() {
    const { browser, velk } = await prepared!;
    await browser.close();
    await velk.close();
  },
} satisfies Comparison;
