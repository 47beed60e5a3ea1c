import { pageBytes } from "./bytes";
import { type Capture, pageCapture } from "./capture";
import { pageFilms } from "./films";
import { withoutBrowserCommands, withoutKeys } from "./keyboard";
import { pagePickers } from "./pickers";

/**
 * The functions in this folder run inside pages, as texts: they may use nothing but their own arguments and what every
 * page has.
 */

export interface Crossing {
  /** The secret names of the events by which the two worlds of a document speak. */
  toBridge: string;
  toPage: string;
  /**
   * The browser shows the page in a window of its own, which a person may close past the application. The page's
   * own file pickers show the system's dialogs there; else they answer as if canceled.
   */
  windowed: boolean;
}

export type ToBridge =
  | { hello: true }
  | { road: true }
  | { picking: boolean }
  | { capturing: boolean }
  | { fn: number; args: unknown[] };

export type ToPage =
  | { expose: string; members: Record<string, unknown> }
  | { run: number; args: unknown[] }
  | { road: string }
  | { mayPick: true }
  | { capture: Capture }
  | { screenGone: true }
  /** Where the filmed part begins from now on; null while there is nothing to film. */
  | { filmAt: { x: number; y: number } | null }
  | { result: unknown }
  | { error: string };

/** In the page's own world, before its scripts: builds what the bridge script exposes. */
function pageRuntime({ toBridge, toPage, windowed }: Crossing, parts: typeof PARTS) {
  // The page may replace any of these later.
  const { freeze, entries, fromEntries, defineProperty } = Object;
  const EventType = CustomEvent;
  const fire = dispatchEvent.bind(window);
  const say = (detail: ToBridge) => fire(new EventType(toBridge, { detail }));
  const { openRoad, pack, unpack } = parts.pageBytes(() => say({ road: true }));
  const mayPick = windowed ? parts.pagePickers(say, parts.withoutKeys) : () => {};
  const films = parts.pageFilms();
  const mayCapture = parts.pageCapture(say, parts.withoutKeys, films);

  const callbacks = new Map<number, (...args: unknown[]) => void>();
  let lastCallback = 0;
  let answer: ToPage | null = null;
  const stub =
    (fn: number) =>
    (...args: unknown[]): unknown => {
      answer = null;
      say({
        fn,
        args: args.map((argument) => {
          if (typeof argument !== "function") return pack(argument);
          callbacks.set(++lastCallback, argument as () => void);
          return { $callback: lastCallback };
        }),
      });
      // The other world has answered before the event's dispatch returns.
      const given = answer as ToPage | null;
      answer = null;
      if (given && "error" in given) throw new Error(given.error);
      return given && "result" in given ? real(given.result) : undefined;
    };
  const real = (value: unknown) => {
    const fn = (value as { $fn?: number } | null)?.$fn;
    return typeof fn === "number" ? stub(fn) : value;
  };

  addEventListener(
    toPage,
    (event) => {
      event.stopImmediatePropagation();
      const told = (event as CustomEvent<ToPage>).detail;
      if ("expose" in told) {
        if (told.expose in window) return;
        defineProperty(window, told.expose, {
          value: freeze(fromEntries(entries(told.members).map(([key, member]) => [key, real(member)]))),
          enumerable: true,
        });
      } else if ("run" in told) {
        const run = callbacks.get(told.run);
        const args = unpack(told.args);
        if (args instanceof Promise) args.then((filled) => run?.(...(filled as unknown[])));
        else run?.(...(args as unknown[]));
      } else if ("road" in told) openRoad(told.road);
      else if ("mayPick" in told) mayPick();
      else if ("capture" in told) mayCapture(told.capture);
      else if ("screenGone" in told) films.endAll();
      else if ("filmAt" in told) films.move(told.filmAt);
      else answer = told;
    },
    true,
  );
  say({ hello: true });
}

const PARTS = { pageBytes, pageCapture, pageFilms, pagePickers, withoutKeys };

/** The script for the page's own world. */
export function pageScript(crossing: Crossing): string {
  const parts = Object.entries(PARTS).map(([name, part]) => `${name}: ${part}`);
  return `(${pageRuntime})(${JSON.stringify(crossing)}, { ${parts} }); (${withoutBrowserCommands})()`;
}
