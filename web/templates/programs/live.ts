import { type ProjectDatabase, writeTogether } from "@engine/store";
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

function setLeft(world: EditorWorld, key: string, unsaved: Unsaved | null): void {
  // Of most templates nothing is left, and the disk need not hear of that.
  if (!unsaved && !left.delete(key)) return;
  if (unsaved) left.set(key, unsaved);
  void keepLeft(world, key);
}

/** Beside the project's view stands what is left of each template. */
const ROW_PREFIX = "unsaved-template:";
interface LeftRow {
  id: string;
  unsaved: string;
}
const databaseOf = async ({ store }: EditorWorld) => (await store.db) as ProjectDatabase | null;
const rowsDue = new WeakMap<EditorWorld, Set<string>>();

/**
 * Has the project's database tell what is left of a template. That is a single request: a program takes a dozen steps to
 * be stored, between which a page that draws a device with a film may be busy for seconds, and may die.
 */
async function keepLeft(world: EditorWorld, key: string): Promise<void> {
  if (world.mode !== "realtime") return;
  const due = rowsDue.get(world) ?? new Set();
  rowsDue.set(world, due);
  if (due.has(key)) return;
  due.add(key);
  try {
    // Of a step that is still going on nothing is kept.
    await world.history.whenFree();
    const database = await databaseOf(world);
    due.delete(key);
    if (!database || world.store.queue.isClosed) return;
    const unsaved = left.get(key);
    const id = ROW_PREFIX + key;
    await writeTogether(database, ["world"], function* (transaction) {
      const rows = transaction.objectStore("world");
      const row: LeftRow = { id, unsaved: JSON.stringify(unsaved) };
      yield unsaved ? rows.put(row as never) : rows.delete(id);
    });
  } catch (error) {
    due.delete(key);
    console.warn("[velk] the newest settings of a template are not on disk yet", error);
  }
}

const recalled = new WeakMap<EditorWorld, Promise<void>>();

/** Finds what a page that died had left of a project's templates. `programs` are those that the document names. */
export function recallLeft(world: EditorWorld, programs: ReadonlyMap<string, string>): Promise<void> {
  let done = recalled.get(world);
  if (!done) {
    done = readLeft(world, programs).catch((error) =>
      console.warn("[velk] the newest settings of templates can't be read", error),
    );
    recalled.set(world, done);
  }
  return done;
}

async function readLeft(world: EditorWorld, programs: ReadonlyMap<string, string>): Promise<void> {
  const database = world.mode === "realtime" ? await databaseOf(world) : null;
  for (const row of ((await database?.getAll("world")) ?? []) as unknown as LeftRow[]) {
    const key = row.id.slice(ROW_PREFIX.length);
    if (!row.id.startsWith(ROW_PREFIX) || left.has(key)) continue;
    const unsaved: Unsaved = JSON.parse(row.unsaved);
    // Another device may have brought a newer program meanwhile.
    if (unsaved.programs.includes(programs.get(key) ?? "")) left.set(key, unsaved);
    else void keepLeft(world, key);
  }
}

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
  if (lives.get(world)?.delete(key)) setLeft(world, key, null);
}

/** Call it in the same moment in which the world is copied. */
export function keepLiveTemplates(source: EditorWorld, copy: EditorWorld): void {
  const waiting = [...left].map(([key, change]) => [key, aliveAs(change)] as const);
  kept.set(copy, kept.get(source) ?? new Map([...waiting, ...(lives.get(source) ?? [])]));
}

export function noteUnsaved(
  world: EditorWorld,
  key: string,
  program: string,
  template: TemplateHeader,
): void {
  const programs = left.get(key)?.programs ?? [];
  setLeft(world, key, { programs: [...new Set([...programs, program])], template });
}
export const forgetUnsaved = (world: EditorWorld, key: string): void => setLeft(world, key, null);

/** Forgets what was to be saved of a template that shows something else by now, which is saved already. */
export function forgetOutdated(world: EditorWorld, key: string, shown: TemplateHeader): void {
  if (left.get(key)?.template !== shown) setLeft(world, key, null);
}

/** Keeps a saved template in mind until the document that names its program is on disk, too. */
export async function keepUntilWritten(
  world: EditorWorld,
  key: string,
  { programs, template }: Unsaved,
): Promise<void> {
  const { store } = world;
  const last = left.get(key);
  const all = [...programs, ...(last?.programs ?? [])];
  setLeft(world, key, { programs: all, template: last?.template ?? template });
  // A write that was going on already may not have taken it along.
  for (let turn = 0; turn < 2; turn++) await store.queue.flush();
  if (store.queue.isClosed) return;
  const now = left.get(key);
  if (now?.template === template) setLeft(world, key, null);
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
