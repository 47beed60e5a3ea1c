import { readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { test } from "vitest";
import type { Desk, Ground, PageView, ScreenFacts } from "../src/ground";
import { evaluate, startTestGround, until } from "../src/ground/testing";
import { startDesktop } from "../src/main/start";
import { lookAround, notePresses, PATIENCE_MS, Person } from "./driver";

/** Someone at the desktop application. Each tab is a page, so going to another one makes another person. */
export interface DesktopPerson {
  home: Person;
  desk: Desk;
  /** The tab that a press opens. */
  openTab(press: () => Promise<void>): Promise<Person>;
  /** Closes the tab by a press, which shows the dashboard. */
  closeTab(tab: Person, press: () => Promise<void>): Promise<void>;
}

/** Presses a control of the window over the recorded screen, once it is there and it is time. */
export async function pressOverScreen(ground: Ground, control: string, isTime = "true"): Promise<void> {
  const look = `document.getElementById("${control}")?.disabled === false && ${isTime}`;
  let bar: PageView | undefined;
  await until(async () => {
    for (const { view } of ground.floating) if (await evaluate(view, look).catch(() => false)) bar = view;
    return bar;
  }, 2 * PATIENCE_MS);
  await evaluate(bar!, `document.getElementById("${control}").click(); 0`);
}

/** A road through the desktop application; it fails on any error in any tab's console. */
export function desktopRoad(
  name: string,
  walk: (person: DesktopPerson) => Promise<void>,
  prepare: (ground: Ground) => void = () => {},
  screens?: ScreenFacts[],
) {
  test(name, async () => {
    const appFolder = resolve("dist");
    const ground = await startTestGround(
      {},
      { appFolder, command: [process.execPath, join(appFolder, "desktop/main.js")] },
      { ...(screens && { screens }) },
    );
    // Pages ask whether there are accounts.
    ground.disk.beyond = {
      connect: () => false,
      answer(path, _, response) {
        const isAsked = path === "/backend/status";
        if (isAsked) response.setHeader("Content-Type", "application/json").end('{"configured":false}');
        return isAsked;
      },
    };
    prepare(ground);
    // A second way into the engine, for the hands; the application keeps its own.
    ground.engineSwitches.push("--remote-debugging-port=0");
    let browser: Browser | undefined;
    try {
      await startDesktop(ground);
      const port = () => {
        const file = join(ground.facts.dataFolder, "stores", "main", "DevToolsActivePort");
        return readFileSync(file, "utf8").split("\n")[0];
      };
      await until(() => {
        try {
          return port();
        } catch {
          return false;
        }
      });
      browser = await chromium.connectOverCDP(`http://127.0.0.1:${port()}`, { timeout: PATIENCE_MS });
      const [context] = browser.contexts();
      context!.setDefaultTimeout(PATIENCE_MS);
      await notePresses(context!);
      const isApplication = (page: Page) => page.url().includes("/web/index.html");
      await until(() => context!.pages().some(isApplication));
      const people = [new Person(context!.pages().find(isApplication)!, "")];
      // Without a window the engine draws other pages than the one in front only now and then.
      await people[0]!.page.bringToFront();
      await lookAround(people, () =>
        walk({
          home: people[0]!,
          desk: ground.desk,
          async openTab(press) {
            // The application may open small windows besides.
            const isTab = (page: Page) =>
              page
                .waitForURL((address) => address.pathname.endsWith("/web/index.html"))
                .then(
                  () => true,
                  () => false,
                );
            const tab = context!.waitForEvent("page", { predicate: isTab, timeout: 0 });
            await press();
            people.push(new Person(await tab, ""));
            await people.at(-1)!.page.bringToFront();
            return people.at(-1)!;
          },
          async closeTab(tab, press) {
            const closed = tab.page.waitForEvent("close");
            await press();
            await closed;
            const home = people[0]!.page;
            await home.bringToFront();
            // The hands keep each page awake, so that it can't see itself come back.
            await home.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));
          },
        }),
      );
    } finally {
      await browser?.close();
      await ground.finish();
    }
  });
}
