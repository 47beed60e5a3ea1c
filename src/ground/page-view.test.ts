import { expect, it } from "vitest";
import type { Session } from "./devtools";
import { PageView } from "./page-view";
import type { Store } from "./store";

/** A page whose engine says what the test has it say. */
async function setUp() {
  const listeners = new Map<string, (params: unknown) => void>();
  const session = {
    send: async () => ({ frameTree: { frame: { id: "main" } } }),
    on: (event: string, hear: (params: unknown) => void) => listeners.set(event, hear),
  };
  /** Screens that the page has asked for: each call lets it see one. */
  const asked: (() => void)[] = [];
  // Up when a request is granted, down when the view calls `done`: 0 means that none is still
  // held.
  let consents = 0;
  const store = {
    scheme: "system",
    capture: () =>
      new Promise((answer) =>
        asked.push(() => {
          consents++;
          answer({ how: { desktop: {} }, done: () => consents-- });
        }),
      ),
  };
  const view = new PageView(store as unknown as Store, {}, async (view) => {
    await view.prepare(session as unknown as Session);
    return { session: session as unknown as Session, targetId: "page" };
  });
  // Waits until the view is attached; the store has no `bringToFront`, so the call then fails,
  // which is ignored.
  await view.bringToFront().catch(() => {});
  const say = async (event: string, params: unknown) => {
    listeners.get(event)!(params);
    // Lets the view's promise callbacks run before the test looks at the count.
    await new Promise((later) => setImmediate(later));
  };
  const context = { id: 1, name: "velk-bridge", auxData: { frameId: "main" } };
  await say("Runtime.executionContextCreated", { context });
  const capture = (capturing: boolean) =>
    say("Runtime.bindingCalled", {
      executionContextId: 1,
      name: "__ground",
      payload: JSON.stringify({ capturing }),
    });
  const allow = async () => {
    asked.shift()!();
    await new Promise((later) => setImmediate(later));
  };
  return { view, say, capture, allow, consents: () => consents };
}

it("answers for the person only as long as a page waits for a screen", async () => {
  const page = await setUp();
  await page.capture(true);
  await page.capture(true);
  await page.allow();
  await page.allow();
  // Each end releases one consent, so two grants go from 2 to 1 to 0.
  await page.capture(false);
  expect(page.consents()).toBe(1);
  await page.capture(false);
  expect(page.consents()).toBe(0);

  // The page crashes, or goes before it has heard that it may.
  await page.capture(true);
  await page.allow();
  page.view.crash("crashed", 5);
  expect(page.consents()).toBe(0);
});

it("answers for nobody when the page has gone before it may see a screen", async () => {
  const page = await setUp();
  await page.capture(true);
  await page.say("Runtime.executionContextsCleared", {});
  // The grant comes too late: the view no longer has the document, so it calls `done` at once.
  await page.allow();
  expect(page.consents()).toBe(0);
});
