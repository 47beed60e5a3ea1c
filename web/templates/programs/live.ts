import type { EditorWorld } from "@engine/world/core";
import type { TemplateHeader } from "./text";

/**
 * What templates show now, by their keys. The document names a program for each, which is written when the person
 * rests. Until then, and after an undo that brings back an older program of the template, this is what counts.
 */
interface Live {
  template: TemplateHeader;
  /** All that stood for it in the document meanwhile. Any other program is news from elsewhere. */
  programs: ReadonlySet<string>;
}

const lives = new WeakMap<EditorWorld, Map<string, Live>>();
/** For copies of worlds: what their templates showed when they were made. */
const kept = new WeakMap<EditorWorld, ReadonlyMap<string, Live>>();

/** What isn't on disk yet, for whoever opens the project again, with the programs that may stand for it there. */
interface Unsaved {
  programs: readonly string[];
  template: TemplateHeader;
}
const left = new Map<string, Unsaved>();

function liveIn(world: EditorWorld, key: string, program: string): Live | undefined {
  const copied = kept.get(world);
  const own = (copied ?? lives.get(world))?.get(key);
  if (own?.programs.has(program)) return own;
  const waiting = copied ? undefined : left.get(key);
  return waiting?.programs.includes(program) ? aliveAs(waiting) : undefined;
}

const aliveAs = ({ programs, template }: Unsaved): Live => ({ template, programs: new Set(programs) });

/** What the template with a key shows while the document names this program for it; null when only that knows. */
export const liveTemplate = (world: EditorWorld, key: string, program: string): TemplateHeader | null =>
  liveIn(world, key, program)?.template ?? null;

/** Shows a template as it is given. `program` is what the document names for it, or is about to. */
export function setLiveTemplate(
  world: EditorWorld,
  key: string,
  program: string,
  template: TemplateHeader,
  former = program,
): void {
  let keys = lives.get(world);
  if (!keys) lives.set(world, (keys = new Map()));
  const programs = new Set(liveIn(world, key, former)?.programs ?? [former]);
  keys.set(key, { template, programs: programs.add(program) });
}

/** Lets the program that the document names count again: it came from another device. */
export function forgetLiveTemplate(world: EditorWorld, key: string): void {
  // When a project is opened, nothing is shown of it yet, and what was left unsaved counts.
  if (lives.get(world)?.delete(key)) left.delete(key);
}

/** Call it in the same moment in which the world is copied. */
export function keepLiveTemplates(source: EditorWorld, copy: EditorWorld): void {
  const waiting = [...left].map(([key, change]) => [key, aliveAs(change)] as const);
  kept.set(copy, kept.get(source) ?? new Map([...waiting, ...(lives.get(source) ?? [])]));
}

export function noteUnsaved(key: string, program: string, template: TemplateHeader): void {
  const programs = left.get(key)?.programs ?? [];
  left.set(key, { programs: [...new Set([...programs, program])], template });
}
export const forgetUnsaved = (key: string): void => void left.delete(key);

/** Forgets what was to be saved of a template that shows something else by now, which is saved already. */
export function forgetOutdated(key: string, shown: TemplateHeader): void {
  if (left.get(key)?.template !== shown) left.delete(key);
}

/** Keeps a saved template in mind until the document that names its program is on disk, too. */
export async function keepUntilWritten(
  { store }: EditorWorld,
  key: string,
  { programs, template }: Unsaved,
): Promise<void> {
  const last = left.get(key);
  left.set(key, { programs: [...programs, ...(last?.programs ?? [])], template: last?.template ?? template });
  // A write that was going on already may not have taken it along.
  for (let turn = 0; turn < 2; turn++) await store.queue.flush();
  if (store.queue.isClosed) return;
  const now = left.get(key);
  if (now?.template === template) left.delete(key);
}

const STORAGE_KEY = "velk.unsavedTemplates";

// A page that ends can't wait for a file to be written.
if (typeof localStorage !== "undefined") {
  try {
    for (const [key, { program, programs = [program], template }] of JSON.parse(
      localStorage.getItem(STORAGE_KEY) ?? "[]",
    )) {
      left.set(key, { programs, template });
    }
    localStorage.removeItem(STORAGE_KEY);
  } catch {
    // Then the templates are as they were saved.
  }
  addEventListener("pagehide", () => {
    try {
      if (left.size) localStorage.setItem(STORAGE_KEY, JSON.stringify([...left]));
    } catch (error) {
      console.warn("[velk] the newest settings of templates are lost", error);
    }
  });
}
