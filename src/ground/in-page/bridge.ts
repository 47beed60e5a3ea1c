import type { Capture } from "./capture";
import { type KeyPress, keyboard } from "./keyboard";
import type { Crossing, ToBridge, ToPage } from "./page";

/** What a bridge script works with. Byte arrays pass through it as tickets. */
export interface BridgeGround {
  platform: string;
  /** The extra start arguments that the page view was opened with. */
  args: readonly string[];
  send(wire: string, data?: unknown): void;
  on(wire: string, hear: (data: unknown) => void): () => void;
  /** Gives the page an object of plain values and functions under a global name. */
  expose(name: string, members: Record<string, unknown>): void;
  /** The view's own window goes with the pointer until the person lets go. */
  drag(): void;
  /** The path of a file that was chosen in this document; "" when unknown. */
  pathOf(file: File): string;
}

/** What the process tells a document. */
export type ToDocument =
  | { wire: string; data?: unknown }
  | { road: string }
  | { mayPick: true }
  | { capture: Capture }
  | { screenGone: true }
  /** Where the filmed part begins from now on; null while there is nothing to film. */
  | { filmAt: { x: number; y: number } | null }
  | { mayClose: boolean }
  | { files: { key: string; path: string }[] }
  | { keys: KeyPress[] };

/** What a document tells the process. */
export type FromDocument =
  | { wire: string; data?: unknown }
  | { want: "road" }
  | { picking: boolean }
  | { capturing: boolean }
  | { drag: true }
  | { key: KeyPress }
  | { focus: boolean }
  | { failed: string };

/** In the isolated world of every document, before anything else. */
function bridgeRuntime(
  { toBridge, toPage, windowed }: Crossing,
  start: { platform: string; args: readonly string[] },
  script: ((ground: BridgeGround) => void) | null,
  watchKeyboard: typeof keyboard,
) {
  const world = globalThis as unknown as {
    __ground?: (text: string) => void;
    __fromProcess(text: string): void;
  };
  const call = world.__ground!;
  delete world.__ground;
  const tell = (message: FromDocument) => call(JSON.stringify(message));
  const say = (detail: ToPage) => dispatchEvent(new CustomEvent(toPage, { detail }));

  const heard = new Map<string, Set<(data: unknown) => void>>();
  const paths = new Map<string, string>();
  let claim = (_: readonly KeyPress[]) => {};
  // The window's own close is held back until the application has asked its pages.
  let mayClose = !windowed;

  world.__fromProcess = (text) => {
    const told: ToDocument = JSON.parse(text);
    if ("wire" in told) for (const hear of [...(heard.get(told.wire) ?? [])]) hear(told.data);
    else if ("road" in told || "mayPick" in told || "capture" in told) say(told);
    else if ("screenGone" in told || "filmAt" in told) say(told);
    else if ("keys" in told) claim(told.keys);
    else if ("mayClose" in told) mayClose = told.mayClose;
    else {
      for (const { key, path } of told.files) {
        // Two files that look the same: better no path than the wrong one.
        paths.set(key, (paths.get(key) ?? path) === path ? path : "");
      }
    }
  };

  const functions = new Map<number, (...args: unknown[]) => unknown>();
  const wrap = (value: unknown) => {
    if (typeof value !== "function") return value;
    functions.set(functions.size + 1, value as () => unknown);
    return { $fn: functions.size };
  };
  const exposed: ToPage[] = [];
  addEventListener(
    toBridge,
    (event) => {
      event.stopImmediatePropagation();
      const asked = (event as CustomEvent<ToBridge>).detail;
      if ("hello" in asked) {
        for (const entry of exposed) say(entry);
        return;
      }
      if ("road" in asked) {
        tell({ want: "road" });
        return;
      }
      if ("picking" in asked || "capturing" in asked) {
        tell(asked);
        return;
      }
      const args = asked.args.map((argument) => {
        const run = (argument as { $callback?: number } | null)?.$callback;
        return typeof run === "number" ? (...given: unknown[]) => say({ run, args: given }) : argument;
      });
      try {
        say({ result: wrap(functions.get(asked.fn)?.(...args)) });
      } catch (error) {
        say({ error: String((error as Error)?.message ?? error) });
      }
    },
    true,
  );

  if (top === window) {
    addEventListener("beforeunload", (event) => !mayClose && event.preventDefault());
    claim = watchKeyboard(tell);
  }

  try {
    script?.({
      ...start,
      send: (wire, data) => tell({ wire, data }),
      on(wire, hear) {
        const listeners = heard.get(wire) ?? new Set();
        heard.set(wire, listeners.add(hear));
        return () => listeners.delete(hear);
      },
      expose(name, members) {
        const entry: ToPage = {
          expose: name,
          members: Object.fromEntries(Object.entries(members).map(([key, member]) => [key, wrap(member)])),
        };
        exposed.push(entry);
        say(entry);
      },
      drag: () => tell({ drag: true }),
      pathOf: (file) => paths.get(`${file.name}|${file.size}|${file.lastModified}`) ?? "",
    });
  } catch (error) {
    tell({ failed: String((error as Error)?.message ?? error) });
  }
}

/** The script for the bridge's world; `script` is the text of a function that takes a `BridgeGround`. */
export function bridgeScript(crossing: Crossing, args: readonly string[], script = "null"): string {
  const start = { platform: process.platform, args };
  return `(${bridgeRuntime})(${JSON.stringify(crossing)}, ${JSON.stringify(start)}, ${script}, ${keyboard})`;
}
