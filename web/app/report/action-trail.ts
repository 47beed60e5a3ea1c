/*
 * Keeps a short trail of what a person did on the page, for a problem report to quote.
 * installActionTrail puts listeners on the window that turn presses, drags, wheel turns and keys
 * into words through describeTarget and describeKey and hand them to recordAction. That fills one
 * list shared by the whole module, which actionTrailLines turns into lines with their age in
 * seconds. Plain letters stay out of it.
 */
import { tellablePath } from "@ground/page";

const MAX_ENTRIES = 60;
const DRAG_PX = 4;
const MAX_LABEL = 48;

const trail: { at: number; text: string; count: number }[] = [];

/** Notes what the person did. The same thing again only counts up. */
export function recordAction(text: string, at = Date.now()): void {
  const newest = trail.at(-1);
  // Only the newest entry is compared, so click, scroll, click stays three entries, while a run of
  // wheel events becomes one with a count.
  if (newest?.text === text) {
    newest.count++;
    newest.at = at;
    return;
  }
  trail.push({ at, text, count: 1 });
  if (trail.length > MAX_ENTRIES) trail.shift();
}

/** "- 3.2s click button "Play" ×2", oldest first. */
export const actionTrailLines = (now = Date.now()): string[] =>
  trail.map(({ at, text, count }) => {
    const times = count > 1 ? ` ×${count}` : "";
    return `- ${((now - at) / 1000).toFixed(1)}s ${text}${times}`;
  });

const ROLES = [
  "button",
  "tab",
  "menuitem",
  "menuitemcheckbox",
  "menuitemradio",
  "option",
  "switch",
  "slider",
];
/**
 * The array turns into text joined by commas, which simply continues the selector list.
 */
const CONTROLS = `button, a, input, select, textarea, label, canvas, ${ROLES.map((role) => `[role="${role}"]`)}`;
const FIELDS = new Set(["input", "select", "textarea"]);

/** 'button "Play"': what stands under the pointer, in words. Never what a field holds. */
export function describeTarget(target: EventTarget | null): string {
  const element = target instanceof Element ? target.closest(CONTROLS) : null;
  if (!element) return "empty area";
  const tag = element.tagName.toLowerCase();
  if (tag === "canvas") return "canvas";
  const isField = FIELDS.has(tag);
  const read = (name: string) => element.getAttribute(name);
  // A select's text would be its options and a textarea's its initial content, so fields go by
  // placeholder or name.
  const own = isField ? read("placeholder") || read("name") : element.textContent;
  const label = (read("aria-label") || read("title") || own || "").replace(/\s+/g, " ").trim();
  const kind = isField ? "field" : (read("role") ?? tag);
  return label ? `${kind} "${label.slice(0, MAX_LABEL)}"` : kind;
}

const MODIFIERS = new Set(["Control", "Alt", "Shift", "Meta"]);
const PLAIN_KEYS = new Set([
  ...["Escape", "Enter", "Tab", "Backspace", "Delete", "Home", "End", "PageUp", "PageDown"],
  ...["ArrowUp", "ArrowDown", "ArrowLeft", "ArrowRight"],
]);

type KeyLike = Pick<KeyboardEvent, "key" | "ctrlKey" | "altKey" | "shiftKey" | "metaKey">;

/** "⌘Z"; null for keys that only write text. */
export function describeKey({ key, ctrlKey, altKey, shiftKey, metaKey }: KeyLike): string | null {
  if (MODIFIERS.has(key)) return null;
  // Shift alone makes no shortcut: Shift+A is left out, while Shift+Enter gives "⇧Enter".
  if (!ctrlKey && !altKey && !metaKey && !PLAIN_KEYS.has(key)) return null;
  const held = [ctrlKey && "⌃", altKey && "⌥", shiftKey && "⇧", metaKey && "⌘"].filter(Boolean).join("");
  return held + (key.length === 1 ? key.toUpperCase() : key);
}

let isInstalled = false;

export function installActionTrail(): void {
  // A second set of listeners would count each action twice.
  if (isInstalled) return;
  isInstalled = true;
  let page = "";
  let press: { x: number; y: number; target: string } | null = null;
  const notePage = () => {
    const path = tellablePath(location.pathname + location.hash.split("?")[0]);
    if (path !== page) recordAction(`page ${path}`);
    page = path;
  };
  notePage();
  // Capturing on the window hears events even where a handler further in stops them; passive
  // listeners never hold up scrolling.
  const options = { capture: true, passive: true };
  addEventListener(
    "pointerdown",
    (event) => {
      notePage();
      const target = describeTarget(event.target);
      if (event.button === 2) recordAction(`right-click ${target}`);
      // The target is put into words now, since the page may have changed by the release.
      press = event.button === 0 ? { x: event.clientX, y: event.clientY, target } : null;
    },
    options,
  );
  addEventListener(
    "pointerup",
    ({ clientX, clientY }) => {
      if (!press) return;
      // 3 px across and 4 down make 5, a drag; 2 and 2 make about 2.8, a click.
      const isDrag = Math.hypot(clientX - press.x, clientY - press.y) >= DRAG_PX;
      recordAction(`${isDrag ? "drag" : "click"} ${press.target}`);
      press = null;
    },
    options,
  );
  addEventListener(
    "wheel",
    (event) => {
      const zooms = event.ctrlKey || event.metaKey || event.altKey;
      recordAction(`${zooms ? "zoom" : "scroll"} ${describeTarget(event.target)}`);
    },
    options,
  );
  addEventListener(
    "keydown",
    (event) => {
      const key = describeKey(event);
      if (key) recordAction(`key ${key}`);
    },
    options,
  );
}
