import { createSlots } from "@engine/basics";
import { createSettingSignal, pageSettings } from "@engine/settings";
import { nanoid } from "nanoid";
import type { Signal } from "solid-js";

export interface SpringShape {
  /** 0 to 1 */
  bounce: number;
  /** Milliseconds until it has settled. */
  duration: number;
}

export const SPRING_PRESETS: readonly (SpringShape & { label: string })[] = [
  { label: "Smooth", bounce: 0, duration: 500 },
  { label: "Gentle", bounce: 0.5, duration: 628 },
  { label: "Snappy", bounce: 0.15, duration: 300 },
  { label: "Pop", bounce: 0.3, duration: 220 },
  { label: "Bouncy", bounce: 0.4, duration: 500 },
  { label: "Strong", bounce: 0.65, duration: 400 },
  { label: "Elastic", bounce: 0.8, duration: 800 },
  { label: "Lazy", bounce: 0.25, duration: 1000 },
];

/** An easing that the person saved: a spring when it has one, else a curve with two handles. */
export interface CustomEasing {
  id: string;
  name: string;
  h1x: number;
  h1y: number;
  h2x: number;
  h2y: number;
  spring?: SpringShape;
}

/** A change of the list, as other devices of the account hear of it. */
export type CustomEasingOp = { on: true; entry: CustomEasing } | { on: false; id: string };

const LONGEST_LIST = 200;
const LONGEST_LOG = 300;
const LONGEST_NAME = 80;
const LOG_KEY = "velk.customEasings.ops";

// The settings open with the first question: the module also loads where a page has none.
const lazily = <T>(make: () => Signal<T>) => {
  let made: Signal<T> | undefined;
  return () => (made ??= make());
};
const entries = lazily<CustomEasing[]>(() =>
  createSettingSignal(pageSettings().define<CustomEasing[]>("customEasings", [], validEasings)),
);
const mergedUsers = lazily<Record<string, boolean>>(() =>
  createSettingSignal(pageSettings().define<Record<string, boolean>>("v1EasingsMerged", {})),
);

/** The saved easings, the newest first. Reactive. */
export const getCustomEasings = (): CustomEasing[] => entries()[0]();
export const setCustomEasings = (list: CustomEasing[]): void => void entries()[1](() => list);

// The log

function readLog(): CustomEasingOp[] {
  try {
    const log = JSON.parse(localStorage.getItem(LOG_KEY) ?? "[]");
    return Array.isArray(log) ? log.filter((op) => op !== null && typeof op === "object") : [];
  } catch {
    return [];
  }
}

function writeLog(log: CustomEasingOp[]): void {
  try {
    localStorage.setItem(LOG_KEY, JSON.stringify(log.slice(-LONGEST_LOG)));
  } catch {
    // The list itself is kept elsewhere; only other devices hear of this change later.
  }
}

let announceChange = () => {};

/** Calls back after every logged change. There is one listener: a later one takes its place. */
export function onCustomEasingsChanged(callback: () => void): void {
  announceChange = callback;
}

function log(op: CustomEasingOp): void {
  writeLog([...readLog(), op]);
  announceChange();
}

// Changing the list

function nextName(): string {
  const taken = new Set(getCustomEasings().map(({ name }) => name));
  let number = 1;
  while (taken.has(`Custom ${number}`)) number++;
  return `Custom ${number}`;
}

function add(shape: Omit<CustomEasing, "id" | "name">): CustomEasing {
  const entry = { id: nanoid(), name: nextName(), ...shape };
  setCustomEasings([entry, ...getCustomEasings()]);
  log({ on: true, entry });
  return entry;
}

export const addCustomBezierEasing = (h1x: number, h1y: number, h2x: number, h2y: number): CustomEasing =>
  add({ h1x, h1y, h2x, h2y });

export const addCustomSpringEasing = (bounce: number, duration: number): CustomEasing =>
  add({ h1x: 0, h1y: 0, h2x: 1, h2y: 1, spring: { bounce, duration } });

export function renameCustomEasing(id: string, name: string): void {
  const next = name.trim().slice(0, LONGEST_NAME);
  if (!next) return;
  setCustomEasings(getCustomEasings().map((entry) => (entry.id === id ? { ...entry, name: next } : entry)));
  const entry = getCustomEasings().find((known) => known.id === id);
  if (entry) log({ on: true, entry });
}

export function deleteCustomEasing(id: string): void {
  setCustomEasings(getCustomEasings().filter((entry) => entry.id !== id));
  log({ on: false, id });
}

export function findCustomBezierEasing(
  h1x: number,
  h1y: number,
  h2x: number,
  h2y: number,
): CustomEasing | undefined {
  const near = (a: number, b: number) => Math.abs(a - b) < 0.001;
  return getCustomEasings().find(
    (entry) =>
      !entry.spring &&
      near(entry.h1x, h1x) &&
      near(entry.h1y, h1y) &&
      near(entry.h2x, h2x) &&
      near(entry.h2y, h2y),
  );
}

export const findCustomSpringEasing = (bounce: number, duration: number): CustomEasing | undefined =>
  getCustomEasings().find(({ spring }) => spring?.bounce === bounce && spring.duration === duration);

/** Adds easings that come from elsewhere behind the person's own; known ones are left alone. */
export function mergeCustomEasings(list: readonly CustomEasing[]): void {
  const known = new Set(getCustomEasings().map(({ id }) => id));
  const added = list.filter(({ id }) => !known.has(id));
  if (!added.length) return;
  setCustomEasings([...getCustomEasings(), ...added]);
  for (const entry of added) log({ on: true, entry });
}

// Keeping devices alike

/** A list after the changes of a log. */
export function applyCustomEasingOps(
  base: readonly CustomEasing[],
  ops: readonly CustomEasingOp[],
): CustomEasing[] {
  let list = [...base];
  for (const op of ops) {
    const changed = op.on ? op.entry.id : op.id;
    list = list.filter(({ id }) => id !== changed);
    if (op.on) list.unshift(op.entry);
  }
  return list.slice(0, LONGEST_LIST);
}

const isNumber = (value: unknown): value is number => typeof value === "number" && Number.isFinite(value);
const hasHandles = (entry: Partial<CustomEasing>) =>
  [entry.h1x, entry.h1y, entry.h2x, entry.h2y].every(isNumber);

function isCustomEasing(value: unknown): value is CustomEasing {
  const entry = value as Partial<CustomEasing> | null;
  if (!entry || typeof entry !== "object" || !entry.id || typeof entry.id !== "string") return false;
  if (typeof entry.name !== "string" || !hasHandles(entry)) return false;
  return entry.spring === undefined || (isNumber(entry.spring?.bounce) && isNumber(entry.spring.duration));
}

const validEasings = (list: unknown): CustomEasing[] =>
  Array.isArray(list) ? list.filter(isCustomEasing).slice(0, LONGEST_LIST) : [];

/** What keeps the list the same on all devices of an account. */
export const customEasingStore = {
  current: getCustomEasings,
  ops: readLog,
  /** Forgets the oldest changes of the log, which have arrived. */
  settleOps: (count: number): void => writeLog(readLog().slice(count)),
  replaceAll: (list: unknown): void => setCustomEasings(validEasings(list)),
};

// Easings from before

/** Where easings saved by the application's first generation are found. */
export interface FirstGenerationEasings {
  signedInUserId(): Promise<string | null>;
  fetchEasings(): Promise<unknown[]>;
}
export const firstGenerationEasings = createSlots<FirstGenerationEasings>("first generation easings", {
  signedInUserId: async () => null,
  fetchEasings: async () => [],
});
let merging = false;

/** Takes over the easings of the first generation, once for each account. */
export async function mergeFirstGenerationEasings(): Promise<void> {
  if (merging) return;
  merging = true;
  try {
    const user = await firstGenerationEasings.signedInUserId();
    if (!user || mergedUsers()[0]()[user]) return;
    const found = (await firstGenerationEasings.fetchEasings()) as Partial<CustomEasing>[];
    const list = found
      .filter((entry) => typeof entry?.id === "string" && hasHandles(entry))
      .map(({ id, name, h1x, h1y, h2x, h2y }) => {
        const known = typeof name === "string" ? name.trim() : "";
        return { id, name: known || "Custom", h1x, h1y, h2x, h2y } as CustomEasing;
      });
    if (!list.length) return;
    mergeCustomEasings(list);
    mergedUsers()[1]((users) => ({ ...users, [user]: true }));
  } catch (error) {
    // The next picker that opens tries again.
    console.warn("[velk] saved easings could not be fetched", error);
  } finally {
    merging = false;
  }
}
