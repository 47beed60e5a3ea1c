/*
 * Puts what can be recorded into a steady order, picks one to start with, and turns source names
 * and shortcuts into text for people. The functions share no state and leave the lists they are
 * given unchanged.
 */
import type { RecorderSource } from "@contracts/recorder";

const baseLetters = new Intl.Collator(undefined, { sensitivity: "base" });

export function orderCaptureSources(sources: readonly RecorderSource[]): {
  screens: RecorderSource[];
  windows: RecorderSource[];
} {
  const place = ({ bounds }: RecorderSource) => bounds ?? { x: 0, y: 0 };
  return {
    screens: sources
      .filter(({ kind }) => kind === "screen")
      .sort(
        (a, b) => place(a).x - place(b).x || place(a).y - place(b).y || baseLetters.compare(a.name, b.name),
      ),
    windows: sources
      .filter(({ kind }) => kind === "window")
      .sort((a, b) => baseLetters.compare(a.name, b.name) || (a.id < b.id ? -1 : 1)),
  };
}

/** The chosen source while it is there, else the first screen. */
export function defaultCaptureSource(
  sources: readonly RecorderSource[],
  current: string | null,
): string | null {
  if (current && sources.some(({ id }) => id === current)) return current;
  const { screens, windows } = orderCaptureSources(sources);
  return (screens[0] ?? windows[0])?.id ?? null;
}

/** Programs put their own name behind the document's. */
const SEPARATORS = /\s[—–|]\s/;

export function captureSourceLabel({ kind, name }: RecorderSource): string {
  const trimmed = name.trim();
  if (!trimmed) return kind === "screen" ? "Screen" : "Untitled window";
  // "Notes — Editor" becomes "Notes". A plain hyphen doesn't separate, so "a - b" stays whole.
  return kind === "window" ? trimmed.split(SEPARATORS, 1)[0]!.trim() || trimmed : trimmed;
}

const MAC_KEYS: Record<string, string> = {
  CommandOrControl: "⌘",
  Command: "⌘",
  Cmd: "⌘",
  Control: "⌃",
  Ctrl: "⌃",
  Shift: "⇧",
  Alt: "⌥",
  Option: "⌥",
};
const KEYS: Record<string, string> = {
  CommandOrControl: "Ctrl",
  Command: "Ctrl",
  Cmd: "Ctrl",
  Control: "Ctrl",
  Option: "Alt",
};

export function shortcutLabel(accelerator: string, platform: string): string {
  const isMac = platform === "darwin";
  const names = isMac ? MAC_KEYS : KEYS;
  // "CommandOrControl+Shift+R" gives "⌘⇧R" on a Mac and "Ctrl+Shift+R" elsewhere. Keys without an
  // entry stay as they are.
  return accelerator
    .split("+")
    .map((key) => names[key] ?? key)
    .join(isMac ? "" : "+");
}
