/*
 * Drives the built desktop application through one project's life: created, named, closed and
 * opened again from the dashboard. Each step is a script evaluated in one of `ground.views`, and
 * `until` repeats it until the answer is truthy. The ground is started once before the test and
 * finished after it. The test takes the dashboard to be the first view.
 */
import { resolve } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { PageView } from "../src/ground";
import { evaluate, startTestGround, type TestGround, until } from "../src/ground/testing";
import { startDesktop } from "../src/main/start";

let ground: TestGround;

beforeAll(async () => {
  ground = await startTestGround({}, { appFolder: resolve("dist") });
  await startDesktop(ground);
});
afterAll(() => ground.finish());

/** Clicks what has this label or text, as soon as it is there. */
const press = (view: PageView, name: string) =>
  until(() =>
    evaluate(
      view,
      `(() => {
        const all = [...document.querySelectorAll("button, [role=menuitem]")];
        const found = all.find((one) => (one.ariaLabel ?? one.textContent).trim() === ${JSON.stringify(name)});
        found?.click();
        return !!found;
      })()`,
    ).catch(() => false),
  );
const tabs = (view: PageView) =>
  evaluate<string[]>(
    view,
    `[...document.querySelectorAll("[role=tab][id^=desktop-tab]")].map(({ textContent }) => textContent)`,
  );
/**
 * A script that fails counts as not there yet, so a view whose page is still loading is asked
 * again.
 */
const shows = (view: PageView, selector: string) =>
  until(() => evaluate(view, `!!document.querySelector(${JSON.stringify(selector)})`).catch(() => false));

it("opens projects in tabs that are called like them, and finds them again", async () => {
  const home = ground.views[0]!;
  await press(home, "Create a project");
  await until(() => ground.views.length === 2);
  const tab = ground.views[1]!;
  await shows(tab, "[aria-label='Create the first scene']");
  // The tab has come forward, so the dashboard behind it takes no input.
  expect(await evaluate(home, `document.getElementById("desktop-tab-content").inert`)).toBe(true);
  expect(await evaluate(tab, `document.getElementById("desktop-tab-content").inert`)).toBe(false);

  // Inserted text goes to whatever has the focus, so the name field must have it first.
  await evaluate(tab, `document.querySelector("[aria-label='Project name']").focus()`);
  await tab.protocol("Input.insertText", { text: "Harbour lights" });
  await press(tab, "Create the first scene");
  // A scripted click doesn't move the focus as a hand's would, so the field is left explicitly.
  await evaluate(tab, "document.activeElement.blur()");
  await until(async () => (await tabs(home))[0] === "Harbour lights");

  await press(tab, "Close Harbour lights tab");
  await until(() => tab.gone);
  await press(home, "Open Harbour lights");
  // The closed tab keeps its place in the list: dashboard 0, closed tab 1, reopened one 2.
  await until(() => ground.views.length === 3);
  const again = ground.views[2]!;
  await shows(again, "#engine-canvas");
  expect(await evaluate(again, `!!document.querySelector("[aria-label='Create the first scene']")`)).toBe(
    false,
  );
});
