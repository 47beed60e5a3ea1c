import { colorIntToHex, parseCssColor } from "@engine/world/colour";
import { createSignal } from "solid-js";
import * as z from "zod/mini";

const GRADIENT = z.object({
  id: z.string().check(z.minLength(1)),
  type: z.enum(["linear", "radial", "angular"]),
  rotation: z.number(),
  stops: z
    .array(
      z.object({
        offset: z.number(),
        color: z.string().check(z.refine((color) => normalizeSavedColor(color) !== null)),
        opacity: z.number(),
      }),
    )
    .check(z.minLength(2)),
});
export type SavedGradient = z.infer<typeof GRADIENT>;

export type SavedPaints = { colors: string[]; gradients: SavedGradient[] };

/** One change that the account does not know of yet. */
export type SavedPaintOperation =
  | { kind: "color"; on: boolean; value: string }
  | { kind: "gradient"; on: true; value: SavedGradient }
  | { kind: "gradient"; on: false; value: string };

const STORAGE_KEY = "velk.savedPaints";
const MOST = 200;

/** "#RRGGBB" in upper case, or null for text that is no colour. */
function normalizeSavedColor(value: unknown): string | null {
  if (typeof value !== "string") return null;
  const color = parseCssColor(value.trim()) ?? parseCssColor(`#${value.trim()}`);
  return color === null ? null : colorIntToHex(color);
}

export const isSavedGradient = (value: unknown): value is SavedGradient => GRADIENT.safeParse(value).success;

const unique = (colors: (string | null)[]) => [
  ...new Set(colors.filter((color): color is string => color !== null)),
];

/** Lists from outside, cleaned of what is no paint. */
const readSavedPaints = (value: { colors?: unknown; gradients?: unknown }): SavedPaints => ({
  colors: (Array.isArray(value.colors) ? unique(value.colors.map(normalizeSavedColor)) : []).slice(0, MOST),
  gradients: (Array.isArray(value.gradients) ? value.gradients.filter(isSavedGradient) : []).slice(0, MOST),
});

const gradientKey = ({ type, rotation, stops }: Omit<SavedGradient, "id">) =>
  JSON.stringify([type, rotation, stops.map((stop) => [stop.offset, stop.color, stop.opacity])]);

function apply(paints: SavedPaints, change: SavedPaintOperation): SavedPaints {
  if (change.kind === "color") {
    const others = paints.colors.filter((color) => color !== change.value);
    return { ...paints, colors: (change.on ? [change.value, ...others] : others).slice(0, MOST) };
  }
  const id = change.on ? change.value.id : change.value;
  const others = paints.gradients.filter((gradient) => gradient.id !== id);
  return { ...paints, gradients: (change.on ? [change.value, ...others] : others).slice(0, MOST) };
}

type Stored = SavedPaints & { pending: SavedPaintOperation[] };

function load(): Stored {
  try {
    const stored = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? "{}") ?? {};
    return { ...readSavedPaints(stored), pending: Array.isArray(stored.pending) ? stored.pending : [] };
  } catch {
    return { colors: [], gradients: [], pending: [] };
  }
}

function createSavedPaintsStore() {
  const [state, setState] = createSignal(load());
  const listeners = new Set<() => void>();
  const store = (next: Stored) => {
    setState(next);
    try {
      localStorage.setItem(STORAGE_KEY, JSON.stringify(next));
    } catch (error) {
      console.warn("[velk] saved paints stay in this page only", error);
    }
  };
  const change = (operation: SavedPaintOperation) => {
    // Another tab may have written since.
    const now = load();
    const base = now.colors.length || now.gradients.length || now.pending.length ? now : state();
    store({ ...apply(base, operation), pending: [...base.pending, operation] });
    for (const listener of listeners) listener();
  };
  globalThis.window?.addEventListener("storage", (event) => {
    if (event.key === STORAGE_KEY || event.key === null) setState(load());
  });

  return {
    colors: () => state().colors,
    gradients: () => state().gradients,
    /** Answers whether the colour was added; one that is there already was not. */
    addColor(text: string): boolean {
      const value = normalizeSavedColor(text);
      if (!value || state().colors.includes(value) || state().colors.length >= MOST) return false;
      change({ kind: "color", on: true, value });
      return true;
    },
    removeColor(text: string) {
      change({ kind: "color", on: false, value: normalizeSavedColor(text) ?? text });
    },
    addGradient(gradient: Omit<SavedGradient, "id">): boolean {
      const value = { ...gradient, id: crypto.randomUUID() };
      const known = new Set(state().gradients.map(gradientKey));
      if (!isSavedGradient(value) || known.has(gradientKey(value)) || known.size >= MOST) return false;
      change({ kind: "gradient", on: true, value });
      return true;
    },
    removeGradient(id: string) {
      change({ kind: "gradient", on: false, value: id });
    },

    // For the account, which keeps the same lists on every device.
    value: (): SavedPaints => ({ colors: state().colors, gradients: state().gradients }),
    pending: () => state().pending,
    /** Drops the oldest changes, which the account has taken. */
    settle(count: number) {
      store({ ...state(), pending: state().pending.slice(count) });
    },
    /** The account's lists with the pending changes laid over them. */
    merge: (server: SavedPaints): SavedPaints => state().pending.reduce(apply, readSavedPaints(server)),
    replaceAll(value: SavedPaints) {
      store({ ...readSavedPaints(value), pending: state().pending });
    },
    /** Hears of the changes that the person makes, not of those from the account. */
    onChange(listener: () => void): () => void {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}

/** The colours and gradients that a person keeps for every project, newest first. */
export const savedPaintsStore = createSavedPaintsStore();
