import { join } from "node:path";
import { MAIN_CHANNELS } from "@contracts/channels";
import type { OrvelDesktopView } from "@contracts/orvel-desktop";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import type { PageView } from "../../ground";
import { evaluate, startTestGround, type TestGround, until } from "../../ground/testing";
import { MainBridge } from "../../main/main-bridge";
import { TAB_BRIDGE_SCRIPT } from "../../preload/tab-bridge";
import { registerDesktopOrvel } from "./desktop";
import { orvelPages } from "./pages";

vi.setConfig({ testTimeout: 90_000, hookTimeout: 90_000 });

const ANN = "11111111-1111-4111-8111-111111111111";

/** The tab's half, as short as can be. */
const TAB = `<!doctype html><title>Tab</title><body><script>
  let last = 0;
  const waiting = new Map();
  const told = [];
  desktop.on("main:response", ({ id, ok, data, error }) => waiting.get(id)(ok ? data : { error }));
  desktop.on("main:event", (event) => told.push(event));
  const ask = (channel, data) => new Promise((done) => {
    const id = String(++last);
    waiting.set(id, done);
    desktop.send("main:request", { id, channel, data });
  });
  async function show(data) {
    const view = await ask("orvel-desktop:open", data);
    if (view.error) return view;
    const frame = document.createElement("iframe");
    frame.sandbox = "allow-scripts allow-same-origin allow-forms allow-downloads allow-modals allow-popups";
    frame.src = view.src;
    document.body.replaceChildren(frame);
    return view;
  }
</script>`;

let ground: TestGround;
let tab: PageView;
/** What the service answers to a sign-in. */
const status = 204;

beforeAll(async () => {
  ground = await startTestGround({
    "index.html": TAB,
    "orvel-desktop.html": "<!doctype html><title>Orvel</title><p>Pictures",
  });
  const bridge = new MainBridge(ground.store());
  ground.disk.beyond = {
    connect: () => false,
    answer(path, _, response) {
      if (path.startsWith("/orvel/api/")) response.writeHead(status).end();
      return path.startsWith("/orvel/api/");
    },
  };
  const web = join(ground.folder, "app", "web");
  const orvel = registerDesktopOrvel(bridge, {
    pages: orvelPages(web, () => ground.disk.beyond),
    openExternal: (address) => ground.desk.openOutside(address),
  });
  tab = ground.store().openView({ bridgeScript: TAB_BRIDGE_SCRIPT });
  orvel.attach(tab);
  await tab.open(ground.page("index.html"));
});
afterAll(() => ground.finish());

it("opens Orvel where it was left, signed in", async () => {
  const data = { userId: ANN, accessToken: "a", theme: "light", returnTo: "/orvel/boards" };
  const view = await evaluate<OrvelDesktopView>(tab, `show(${JSON.stringify(data)})`);
  expect(view.src).toBe(`http://${ANN}.orvel.velk.localhost/orvel-solid-desktop/boards`);
  await until(() => evaluate(tab, "told.length"));
  expect(await evaluate(tab, "told")).toEqual([
    { channel: MAIN_CHANNELS.ORVEL_DESKTOP_STATE, data: { id: view.id, phase: "ready" } },
  ]);
});
