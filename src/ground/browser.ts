import { type ChildProcess, spawn } from "node:child_process";
import {
  accessSync,
  constants,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  writeFileSync,
} from "node:fs";
import { delimiter, dirname, join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { DevTools } from "./devtools";
import { hasFrame } from "./pane";

const NAMES = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome", "chrome"];

/** The first of some programs that stands on the path. */
export function findProgram(names: readonly string[], env: NodeJS.ProcessEnv = process.env) {
  for (const name of names) {
    for (const folder of (env.PATH ?? "").split(delimiter)) {
      try {
        accessSync(join(folder, name), constants.X_OK);
        return join(folder, name);
      } catch {
        // Not here; the next folder may have it.
      }
    }
  }
  return undefined;
}

/** The browser's path: the setting VELK_CHROMIUM, else the first Chromium on the path. */
export const findChromium = (env: NodeJS.ProcessEnv = process.env): string | undefined =>
  env.VELK_CHROMIUM || findProgram(NAMES, env);

const QUIET = [
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-component-update",
  "--disable-background-networking",
  "--disable-sync",
  "--disable-breakpad",
  "--disable-session-crashed-bubble",
  "--hide-crash-restore-bubble",
  "--noerrdialogs",
  "--password-store=basic",
  "--use-mock-keychain",
  "--autoplay-policy=no-user-gesture-required",
  // A page kept whole after leaving it would keep its bridge. The address bar, which nobody sees, would start
  // two pages of its own.
  "--disable-features=BackForwardCache,WebUIOmniboxPopup,WebUIOmniboxAimPopup",
];

/** WebGL2 and WebGPU for machines without a graphics card; pages are put together without the imitated one. */
const SOFTWARE_GRAPHICS = [
  "--disable-gpu-compositing",
  "--use-angle=swiftshader",
  "--enable-unsafe-swiftshader",
  "--enable-unsafe-webgpu",
  "--use-webgpu-adapter=swiftshader",
];

/** An application shows no parts of a browser: nothing asks to keep a password or an address, or to translate. */
const WITHOUT_BUBBLES = {
  credentials_enable_service: false,
  "profile.password_manager_enabled": false,
  "autofill.profile_enabled": false,
  "autofill.credit_card_enabled": false,
  "translate.enabled": false,
};

/** The engine reads these settings of a profile as it starts. */
function leaveOutBubbles(profileFolder: string): void {
  const file = join(profileFolder, "Default", "Preferences");
  type Settings = { [name: string]: Settings | boolean };
  let settings: Settings = {};
  try {
    settings = JSON.parse(readFileSync(file, "utf8"));
  } catch {
    // A new profile has none, and the engine replaces what it can't read.
  }
  const before = JSON.stringify(settings);
  try {
    for (const [path, value] of Object.entries(WITHOUT_BUBBLES)) {
      const names = path.split(".");
      const last = names.pop()!;
      let group = settings;
      for (const name of names) group = (group[name] ??= {}) as Settings;
      group[last] = value;
    }
    const after = JSON.stringify(settings);
    if (after === before) return;
    mkdirSync(dirname(file), { recursive: true });
    // Wholly or not at all: the profile's other settings stand there, too.
    writeFileSync(`${file}.new`, after);
    renameSync(`${file}.new`, file);
  } catch (error) {
    console.warn("[velk] The browser keeps its own bubbles.", error);
  }
}

const hasGraphicsCard = () => process.platform !== "linux" || existsSync("/dev/dri");

/** The engine heeds only the last switch of a name, so the lists of features are joined. */
function joinSwitches(switches: readonly string[]): string[] {
  const lists = new Map<string, string[]>();
  const others: string[] = [];
  for (const text of switches) {
    const match = /^(--(?:enable|disable)-(?:blink-)?features)=(.*)$/.exec(text);
    if (!match) others.push(text);
    else lists.set(match[1]!, [...(lists.get(match[1]!) ?? []), match[2]!]);
  }
  return [...others, ...[...lists].map(([name, features]) => `${name}=${features.join(",")}`)];
}

export interface BrowserLook {
  /** Holds everything that the pages store. Two browsers cannot share one. */
  profileFolder: string;
  /** A window on the person's display; else the pages are drawn unseen. */
  windowed: boolean;
  size: { width: number; height: number };
  /** Fills the window until the first page comes. */
  blankColour: string;
  switches: readonly string[];
}

export interface Browser {
  readonly processId: number;
  readonly devtools: DevTools;
  readonly exited: Promise<void>;
  /** Lets it write down what its pages have stored. */
  close(): Promise<void>;
}

export async function startBrowser({
  profileFolder,
  windowed,
  size,
  blankColour,
  switches,
}: BrowserLook): Promise<Browser> {
  const binary = findChromium();
  if (!binary) {
    throw new Error("No Chromium was found. Install it, or name its program in the setting VELK_CHROMIUM.");
  }
  const graphics = windowed && hasGraphicsCard() ? ["--enable-unsafe-swiftshader"] : SOFTWARE_GRAPHICS;
  const blank = `data:text/html,<body style="background:${encodeURIComponent(blankColour)}">`;
  const shape = windowed ? [...(hasFrame ? [] : ["--kiosk"]), blank] : ["--headless=new"];
  leaveOutBubbles(profileFolder);
  const child: ChildProcess = spawn(
    binary,
    [
      "--remote-debugging-pipe",
      `--user-data-dir=${profileFolder}`,
      `--window-size=${size.width},${size.height}`,
      "--window-position=0,0",
      // The engine refuses to sandbox its pages when root runs it.
      ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
      ...joinSwitches([...QUIET, ...graphics, ...switches]),
      ...shape,
    ],
    { stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"] },
  );
  let complaint = "";
  let closing = false;
  child.stderr!.on("data", (text) => (complaint = (complaint + text).slice(-2000)));
  const devtools = new DevTools(child.stdio[3] as Writable, child.stdio[4] as Readable);
  const exited = new Promise<void>((done) => {
    const end = (reason: string) => {
      devtools.end(reason);
      done();
    };
    child.once("error", (error) => end(`Chromium could not be started: ${error.message}`));
    child.once("exit", (code, signal) => {
      // The application goes with it, and nobody would know why.
      if (!closing && (code || signal)) {
        console.error(`[ground] Chromium has ended by itself (${signal ?? code}).\n${complaint}`);
      }
      end("the browser has ended");
    });
  });
  try {
    await devtools.browser.send("Browser.getVersion");
  } catch (error) {
    throw new Error(`${(error as Error).message}\n${complaint}`.trim());
  }
  const close = async () => {
    closing = true;
    devtools.browser.send("Browser.close").catch(() => {});
    // Without a window it may overhear that, but not the end of its pipe.
    const steps = [
      setTimeout(() => child.stdio[3]?.destroy(), 300),
      setTimeout(() => child.kill("SIGKILL"), 5000),
    ];
    await exited;
    for (const step of steps) clearTimeout(step);
  };
  return { processId: child.pid!, devtools, exited, close };
}
