import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { type Ground, type GroundOptions, startGround } from "./ground";
import type { PageView } from "./page-view";

export interface TestGround extends Ground {
  /** Removed with everything in it at the end. */
  readonly folder: string;
  /** "/index.html" in the application's web folder. */
  page(path: string): string;
  /** How often the application has asked to exit, and with what. */
  readonly exits: number[];
  /** Every page that the application has opened, in order. */
  readonly views: readonly PageView[];
  finish(): Promise<void>;
}

/** A ground without a display, in a folder of its own, whose application consists of these pages. */
export async function startTestGround(
  pages: Record<string, string>,
  facts: Partial<GroundOptions["facts"]> = {},
  more: Pick<GroundOptions, "screens"> = {},
): Promise<TestGround> {
  const folder = mkdtempSync(join(tmpdir(), "velk-ground-"));
  const web = join(folder, "app", "web");
  for (const [name, text] of Object.entries(pages)) {
    mkdirSync(join(web, name, ".."), { recursive: true });
    writeFileSync(join(web, name), text);
  }
  const exits: number[] = [];
  const ground = await startGround({
    ...more,
    windowed: false,
    facts: {
      name: "Velk",
      version: "0.0.0",
      packaged: true,
      platform: "linux",
      arch: "x64",
      command: [],
      appFolder: join(folder, "app"),
      appDataFolder: join(folder, "data"),
      homeFolder: join(folder, "home"),
      downloadsFolder: join(folder, "downloads"),
      args: [],
      ...facts,
    },
    exit: (status) => exits.push(status),
  });
  ground.disk.open.add(web);
  const views: PageView[] = [];
  const store = ground.store();
  const openView = store.openView.bind(store);
  store.openView = (look) => {
    const view = openView(look);
    views.push(view);
    return view;
  };
  return Object.assign(ground, {
    folder,
    exits,
    views,
    page: (path: string) => `${pathToFileURL(web).href}/${path}`,
    async finish() {
      await ground.end();
      await removeFolder(folder);
    },
  });
}

/** The value of an expression in a view's page, as if a person had just touched it. */
export async function evaluate<T>(view: Pick<PageView, "protocol">, expression: string): Promise<T> {
  const { result, exceptionDetails } = (await view.protocol("Runtime.evaluate", {
    expression,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  })) as {
    result: { value: T };
    exceptionDetails?: { text: string; exception?: { description?: string } };
  };
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return result.value;
}

/** Resolves once the test holds. */
export async function until(test: () => unknown, limitMs = 60_000): Promise<void> {
  const end = Date.now() + limitMs;
  while (!(await test())) {
    if (Date.now() > end) throw new Error(`Waited in vain for ${test}`);
    await new Promise((later) => setTimeout(later, 10));
  }
}

/** Removes a folder into which a program that has just been ended goes on writing for a moment. */
export const removeFolder = (folder: string): Promise<void> =>
  until(() => {
    try {
      rmSync(folder, { recursive: true, force: true });
      return true;
    } catch {
      return false;
    }
  });
