import { mkdirSync, readFileSync } from "node:fs";
import { basename } from "node:path";
import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Locator,
  type Page,
} from "playwright-core";
import { afterAll, expect, onTestFinished, test, type WorkerGlobalState } from "vitest";
import { browserArguments, findChromium } from "../scripts/chromium.mjs";
import { type PageServer, servePages } from "../src/main/serve";

const PICTURES = "out/e2e";
/** Only what never comes ends a road. */
export const PATIENCE_MS = 90_000;

const LATER_FILES = "/later.json";

/** A place on the page: a point in CSS pixels, or the middle of what a locator finds. */
export type Place = { x: number; y: number } | Locator;
export type Pixel = [red: number, green: number, blue: number, alpha: number];

/** A machine without a network shows font lists without their samples. */
const isFontOutOfReach = (text: string, url: string) =>
  text.includes("net::ERR_") && /^https:\/\/fonts\.(googleapis|gstatic)\.com\//.test(url);

/** Someone at the built application: what they do with hand and keys, and what they see. */
export class Person {
  /** Errors that the page wrote to its console or threw; a road ends with none. */
  readonly errors: string[] = [];

  constructor(
    readonly page: Page,
    readonly origin: string,
  ) {
    page.setDefaultTimeout(PATIENCE_MS);
    page.on("console", (message) => {
      // What couldn't be loaded is named by its place only.
      const { url } = message.location();
      if (message.type() === "error" && !isFontOutOfReach(message.text(), url))
        this.errors.push(`${message.text()} ${url}`);
    });
    page.on("pageerror", (error) => this.errors.push(error.stack || `${error.name}: ${error.message}`));
  }

  async open(path = "/") {
    await this.page.goto(this.origin + path);
  }

  async press(place: Place, options: { count?: number; button?: "left" | "right"; holding?: string[] } = {}) {
    const { x, y } = await this.find(place);
    for (const key of options.holding ?? []) await this.page.keyboard.down(key);
    await this.page.mouse.click(x, y, { clickCount: options.count ?? 1, button: options.button });
    for (const key of options.holding ?? []) await this.page.keyboard.up(key);
    // Gestures are handled once a frame; a hand is slower than that. The press may have led to another page.
    await this.frame().catch(() => {});
  }

  /** Presses at the first place, moves over the others in small steps and lets go at the last. */
  async drag(places: Place[], options: { steps?: number; holding?: string[] } = {}) {
    const points = await Promise.all(places.map((place) => this.find(place)));
    await this.page.mouse.move(points[0]!.x, points[0]!.y);
    for (const key of options.holding ?? []) await this.page.keyboard.down(key);
    await this.page.mouse.down();
    for (const { x, y } of points.slice(1)) {
      await this.page.mouse.move(x, y, { steps: options.steps ?? 8 });
      await this.frame();
    }
    await this.page.mouse.up();
    for (const key of options.holding ?? []) await this.page.keyboard.up(key);
    await this.frame();
  }

  async wheel(place: Place, dx: number, dy: number, holding: string[] = []) {
    const { x, y } = await this.find(place);
    await this.page.mouse.move(x, y);
    for (const key of holding) await this.page.keyboard.down(key);
    await this.page.mouse.wheel(dx, dy);
    for (const key of holding) await this.page.keyboard.up(key);
    await this.frame();
  }

  /**
   * A device that opens the project for the first time shows it as it was seen when it was saved. Where nobody had moved
   * the view, it brings the layers to the middle.
   */
  async scrollALittle() {
    await this.wheel({ x: 650, y: 280 }, 0, 1);
  }

  /** From the dashboard into a new, empty project. */
  async startProject() {
    const { page } = this;
    // Waits until no closing dialog lies above it.
    await page
      .getByRole("button", { name: /^(Create a|New) project$/ })
      .first()
      .click();
    await page.getByLabel("Canvas", { exact: true }).waitFor();
    await page.getByRole("status", { name: "Opening project" }).waitFor({ state: "hidden" });
  }

  /** Draws a light grey square and leaves it selected. */
  async drawSquare(x: number, y: number, size = 100) {
    await this.keys("r");
    await this.drag([
      { x, y },
      { x: x + size, y: y + size },
    ]);
  }

  /** Loses the connection, after the browser has fetched all programs of the page, as it does in its first minute. */
  async goOffline() {
    await this.page.evaluate(async (list) => {
      // Whatever the profile, this asks for the list itself.
      const files: string[] = await (await fetch(new Request(list))).json();
      const programs = files.filter((file) => file.endsWith(".js"));
      await Promise.all(
        programs.map(async (file) => (await fetch(file, { cache: "force-cache" })).arrayBuffer()),
      );
    }, LATER_FILES);
    await this.page.context().setOffline(true);
  }

  /** Leaves the project and opens it again, which waits until all of it is saved. */
  async comeBack() {
    await this.page.getByRole("button", { name: "Open Studio menu" }).click();
    await this.page.getByRole("menuitem", { name: "Go to dashboard" }).click();
    await this.page
      .getByRole("main")
      .getByRole("button", { name: /^Open (?!account menu)/ })
      .first()
      .click();
  }

  type(text: string) {
    return this.page.keyboard.type(text);
  }

  /** Presses one combination after the other: `keys("Control+z", "Delete")`. */
  async keys(...combinations: string[]) {
    for (const combination of combinations) await this.page.keyboard.press(combination);
    await this.frame();
  }

  /** Drops files from outside the browser. */
  async dropFiles(place: Place, paths: string[], types: Record<string, string> = {}) {
    const { x, y } = await this.find(place);
    const files = paths.map((path) => ({
      name: basename(path),
      type: types[basename(path)] ?? "",
      bytes: readFileSync(path).toString("base64"),
    }));
    await this.page.evaluate(
      ([x, y, files]) => {
        const data = new DataTransfer();
        for (const { name, type, bytes } of files) {
          const content = Uint8Array.from(atob(bytes), (letter) => letter.charCodeAt(0));
          data.items.add(new File([content], name, { type }));
        }
        const target = document.elementFromPoint(x, y) ?? document.body;
        for (const kind of ["dragenter", "dragover", "drop"]) {
          const options = { bubbles: true, cancelable: true, clientX: x, clientY: y, dataTransfer: data };
          target.dispatchEvent(new DragEvent(kind, options));
        }
      },
      [x, y, files] as const,
    );
  }

  /** The next frame has been drawn. */
  async frame() {
    await this.page.evaluate(
      () => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))),
    );
  }

  /** What the canvas shows at a point of the page. */
  async pixel(x: number, y: number): Promise<Pixel> {
    return (await this.region(x, y, 1, 1)).slice(0, 4) as Pixel;
  }

  /** The canvas's bytes, four a backing pixel, in a rectangle of the page given in CSS pixels. */
  region(x: number, y: number, width: number, height: number): Promise<number[]> {
    return this.page.evaluate(
      ([x, y, width, height]) => {
        const canvas = document.elementsFromPoint(x, y).find((element) => element.tagName === "CANVAS");
        if (!canvas) throw new Error(`No canvas at ${x}, ${y}`);
        const box = canvas.getBoundingClientRect();
        const scale = (canvas as HTMLCanvasElement).width / box.width;
        const context = (canvas as HTMLCanvasElement).getContext("2d") as CanvasRenderingContext2D;
        const left = Math.round((x - box.left) * scale);
        const top = Math.round((y - box.top) * scale);
        const columns = Math.max(1, Math.round(width * scale));
        return [...context.getImageData(left, top, columns, Math.max(1, Math.round(height * scale))).data];
      },
      [x, y, width, height] as const,
    );
  }

  /** Saves what the page looks like under `out/e2e` and gives the file's path. */
  async screenshot(name: string) {
    mkdirSync(PICTURES, { recursive: true });
    const path = `${PICTURES}/${name.replace(/[^\w-]+/g, "-")}.png`;
    await this.page.screenshot({ path });
    return path;
  }

  private async find(place: Place): Promise<{ x: number; y: number }> {
    if ("x" in place) return place;
    // A hand goes for what stands still.
    for (let before = ""; ; await this.frame()) {
      const box = await place.boundingBox();
      if (!box) throw new Error(`Not on the page: ${place}`);
      const now = JSON.stringify(box);
      if (now === before) return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
      before = now;
    }
  }
}

export interface Profile extends BrowserContextOptions {
  /**
   * Once they have nothing else to do, pages of the editor fetch the 900 files that they may still need. Where a road
   * isn't about that, nobody has to wait for it.
   */
  fetchesAhead?: boolean;
}

/** Files that share a process load their modules anew. This stays. */
const kept = globalThis as unknown as {
  __vitest_worker__: Pick<WorkerGlobalState, "onCleanup">;
  browser?: Promise<Browser>;
};

/** One for all files that share a process: starting it costs as much as a short road. It ends with the process. */
function openBrowser(): Promise<Browser> {
  kept.browser ??= chromium
    .launch({ executablePath: findChromium(), args: browserArguments })
    .then((browser) => {
      browser.once("disconnected", () => {
        kept.browser = undefined;
      });
      kept.__vitest_worker__.onCleanup(() => browser.close());
      return browser;
    })
    .catch((error) => {
      kept.browser = undefined;
      throw error;
    });
  return kept.browser;
}

/** An empty profile, as at a new device. Its pages close with the test. */
export async function newProfile({ fetchesAhead, ...options }: Profile = {}) {
  const context = await (await openBrowser()).newContext({
    viewport: { width: 1280, height: 800 },
    colorScheme: "dark",
    ...options,
  });
  onTestFinished(() => context.close());
  await notePresses(context);
  if (fetchesAhead) return context;
  await context.addInitScript((list) => {
    const ask = window.fetch;
    window.fetch = (address, options) =>
      address === list ? Promise.resolve(Response.json([])) : ask(address, options);
  }, LATER_FILES);
  return context;
}

let server: Promise<PageServer> | undefined;

/** A fresh person with an empty profile. */
export async function meetPerson(profile?: Profile) {
  server ??= servePages("dist/web", 0);
  const context = await newProfile(profile);
  return new Person(await context.newPage(), (await server).origin);
}

type Noted = { pressed?: string[] };

/** Has pages keep what was pressed, and on what: something else may have come there just then. */
export async function notePresses(context: BrowserContext): Promise<void> {
  const begin = () => {
    const noted = globalThis as Noted;
    if (noted.pressed) return;
    const pressed: string[] = [];
    noted.pressed = pressed;
    const note = (event: Event) => {
      const { tagName, ariaLabel, textContent } = event.target as HTMLElement;
      const name = ariaLabel ?? (tagName === "BODY" ? "" : textContent?.slice(0, 60));
      pressed.push(`${event.type} ${(event as KeyboardEvent).key ?? ""} on ${tagName} ${name}`);
    };
    for (const type of ["pointerdown", "keydown"]) addEventListener(type, note, { capture: true });
  };
  await context.addInitScript(begin);
  // The desktop application's first page may have loaded before.
  await Promise.all(context.pages().map((page) => page.evaluate(begin).catch(() => {})));
}

let pictureCount = 0;

/** What somebody saw and pressed last, and what their page has written to its console. */
async function describeLast(person: Person): Promise<string> {
  const name = `failed ${expect.getState().currentTestName} ${++pictureCount}`;
  try {
    const picture = await person.screenshot(name);
    const pressed = await person.page.evaluate(() => (globalThis as Noted).pressed?.slice(-15) ?? []);
    return [`\nSeen last: ${picture}`, ...pressed, ...person.errors].join("\n  ");
  } catch {
    return ["\nSeen last: no picture", ...person.errors].join("\n  ");
  }
}

/** Walks; what went wrong, errors in any console included, then tells what everybody saw and did last. */
export async function lookAround(people: readonly Person[], walk: () => Promise<void>) {
  try {
    await walk();
    const errors = people.flatMap((person) => person.errors);
    if (errors.length > 0) throw new Error(`The console shows errors:\n${errors.join("\n")}`);
  } catch (error) {
    const seen = await Promise.all(people.map(describeLast));
    if (error instanceof Error) error.message += seen.join("");
    throw error;
  }
}

/** A test that walks one road through the application in a browser. */
export function road(name: string, walk: (person: Person) => Promise<void>, profile?: Profile) {
  test(name, async () => {
    const person = await meetPerson(profile);
    await lookAround([person], () => walk(person));
  });
}

afterAll(async () => {
  await (await server)?.close();
});
