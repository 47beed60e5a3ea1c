/*
 * Keeps the easings that a person saved, both curves and springs, in one preference list. New
 * entries get an id and a free name and go through the same store as renames and merges, while
 * lookups compare shapes and not ids. Easings of an earlier generation come in through slots that
 * other code fills, and a stored switch stops the takeover from running again after it has
 * succeeded.
 */
import { isFiniteNumber } from "@contracts/values";
import { createSlots } from "@ground/basics";
import { createPreferenceList, createPreferenceSwitch } from "@ground/settings";
import { nanoid } from "nanoid";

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

const LONGEST_LIST = 200;
const LONGEST_NAME = 80;

/**
 * Springs must pass this too, so they carry handles as well.
 */
const hasHandles = (entry: Partial<CustomEasing>) =>
  [entry.h1x, entry.h1y, entry.h2x, entry.h2y].every(isFiniteNumber);

function isCustomEasing(value: unknown): value is CustomEasing {
  const entry = value as Partial<CustomEasing> | null;
  // The first check is needed because typeof null is "object" as well.
  if (!entry || typeof entry !== "object" || !entry.id || typeof entry.id !== "string") return false;
  if (typeof entry.name !== "string" || !hasHandles(entry)) return false;
  return (
    entry.spring === undefined ||
    (isFiniteNumber(entry.spring?.bounce) && isFiniteNumber(entry.spring.duration))
  );
}

const customEasingStore = createPreferenceList("customEasings", {
  isEntry: isCustomEasing,
  most: LONGEST_LIST,
});

/** The saved easings, the newest first. Reactive. */
export const getCustomEasings = customEasingStore.value;

// Changing the list

function nextName(): string {
  // The lowest free number wins: with "Custom 1" and "Custom 3" taken, the loop stops at 2.
  // Numbers freed by a rename or a removal are thus used again.
  const taken = new Set(getCustomEasings().map(({ name }) => name));
  let number = 1;
  while (taken.has(`Custom ${number}`)) number++;
  return `Custom ${number}`;
}

function add(shape: Omit<CustomEasing, "id" | "name">): CustomEasing {
  const entry = { id: nanoid(), name: nextName(), ...shape };
  customEasingStore.put(entry);
  return entry;
}

export const addCustomBezierEasing = (h1x: number, h1y: number, h2x: number, h2y: number): CustomEasing =>
  add({ h1x, h1y, h2x, h2y });

/**
 * The straight-line handles only satisfy the entry check, which wants four finite numbers. What
 * marks the entry as a spring is its `spring` field.
 */
export const addCustomSpringEasing = (bounce: number, duration: number): CustomEasing =>
  add({ h1x: 0, h1y: 0, h2x: 1, h2y: 1, spring: { bounce, duration } });

export function renameCustomEasing(id: string, name: string): void {
  // Trimmed before it is cut, so leading spaces don't use up the 80 characters. A blank name
  // becomes "" and the easing keeps its old one.
  const next = name.trim().slice(0, LONGEST_NAME);
  const entry = getCustomEasings().find((known) => known.id === id);
  if (next && entry) customEasingStore.put({ ...entry, name: next });
}

export const deleteCustomEasing = customEasingStore.remove;

export function findCustomBezierEasing(
  h1x: number,
  h1y: number,
  h2x: number,
  h2y: number,
): CustomEasing | undefined {
  // Each handle may be off by just under 0.001, so a curve whose numbers were rounded is still
  // found.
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

/**
 * Compares exactly, unlike curves: a bounce of 0.30001 doesn't find 0.3. Curves drop out at the
 * first comparison, where their bounce is undefined.
 */
export const findCustomSpringEasing = (bounce: number, duration: number): CustomEasing | undefined =>
  getCustomEasings().find(({ spring }) => spring?.bounce === bounce && spring.duration === duration);

/** Adds easings that come from elsewhere behind the person's own; known ones are left alone. */
export function mergeCustomEasings(list: readonly CustomEasing[]): void {
  const known = new Set(getCustomEasings().map(({ id }) => id));
  for (const entry of list) if (!known.has(entry.id)) customEasingStore.put(entry, "last");
}

// Easings from before

/** Where easings saved by the application's first generation are found. */
export interface FirstGenerationEasings {
  signedInUserId(): Promise<string | null>;
  fetchEasings(): Promise<unknown[]>;
}
/**
 * Until other code lends its own functions there is no user, and the takeover ends before it
 * fetches.
 */
export const firstGenerationEasings = createSlots<FirstGenerationEasings>("first generation easings", {
  signedInUserId: async () => null,
  fetchEasings: async () => [],
});
const isMerged = createPreferenceSwitch("v1EasingsMerged");
/**
 * Guards against overlapping calls: a second one returns at once, without waiting for the first.
 */
let merging = false;

/** Takes over the easings of the first generation, once for each account. */
export async function mergeFirstGenerationEasings(): Promise<void> {
  if (merging) return;
  merging = true;
  try {
    const user = await firstGenerationEasings.signedInUserId();
    if (!user || isMerged.value()) return;
    const found = (await firstGenerationEasings.fetchEasings()) as Partial<CustomEasing>[];
    // The entries are unchecked data: `entry?.id` gets past null, and one without four finite
    // handles is dropped. Only the fields named here are carried over.
    const list = found
      .filter((entry) => typeof entry?.id === "string" && hasHandles(entry))
      .map(({ id, name, h1x, h1y, h2x, h2y }) => {
        const known = typeof name === "string" ? name.trim() : "";
        return { id, name: known || "Custom", h1x, h1y, h2x, h2y } as CustomEasing;
      });
    // An empty result leaves the switch off, so a later call fetches again.
    if (!list.length) return;
    mergeCustomEasings(list);
    // Set after the merge, so that an error on the way leaves the takeover open for another try.
    isMerged.set(true);
  } catch (error) {
    // The next picker that opens tries again.
    console.warn("[velk] saved easings could not be fetched", error);
  } finally {
    // Runs after the early returns and after errors too; otherwise one failed fetch would block
    // each later call.
    merging = false;
  }
}
