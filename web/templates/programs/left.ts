import { type ProjectDatabase, writeTogether } from "@engine/store";
import type { EditorWorld } from "@engine/world/core";
import { hasNewProgram, programOf } from "./read";
import { scheduleTemplatePersist } from "./save";
import { setTemplate } from "./settings";
import { listTemplateMounts } from "./surfaces";
import type { TemplateSettings } from "./text";

// Earlier versions kept the newest settings of a template aside until its program was written. A page of theirs that
// ended before has left them here.

interface Left {
  programs: readonly string[];
  template: TemplateSettings;
}
const ROW_PREFIX = "unsaved-template:";
const STORAGE_KEY = "velk.unsavedTemplates";

function readStorage(): Map<string, Left> {
  const left = new Map<string, Left>();
  if (typeof localStorage === "undefined") return left;
  const text = localStorage.getItem(STORAGE_KEY);
  for (const [key, { program, programs = [program], template }] of JSON.parse(text ?? "[]"))
    left.set(key, { programs, template });
  return left;
}

async function takeOver(world: EditorWorld): Promise<void> {
  const database = (await world.store.db) as ProjectDatabase | null;
  const left = readStorage();
  const isStored = left.size > 0;
  const rows = ((await database?.getAll("world")) ?? []) as unknown as { id: string; unsaved: string }[];
  const ids = rows.map(({ id }) => id).filter((id) => id.startsWith(ROW_PREFIX));
  for (const { id, unsaved } of rows)
    if (ids.includes(id)) left.set(id.slice(ROW_PREFIX.length), JSON.parse(unsaved));
  if (left.size === 0) return;
  const { Key } = world.components;
  for (const mount of listTemplateMounts(world)) {
    const { programs, template } = left.get(Key[mount] ?? "") ?? {};
    const program = programOf(world, mount);
    // Another device may have brought a newer program meanwhile.
    if (!template || !programs?.includes(program) || hasNewProgram(world, mount)) continue;
    world.history.untrack(() => setTemplate(world, mount, template, program));
    scheduleTemplatePersist(world);
    left.delete(Key[mount] ?? "");
  }
  await world.store.queue.flush();
  if (isStored) {
    // The others belong to other projects.
    if (left.size > 0) localStorage.setItem(STORAGE_KEY, JSON.stringify([...left]));
    else localStorage.removeItem(STORAGE_KEY);
  }
  if (!database || ids.length === 0) return;
  await writeTogether(database, ["world"], function* (transaction) {
    for (const id of ids) yield transaction.objectStore("world").delete(id);
  });
}

/** Takes over what a page of an earlier version has left of the project's templates. Call it once they are shown. */
export const takeOverLeftSettings = (world: EditorWorld): Promise<void> =>
  takeOver(world).catch((error) =>
    console.warn("[velk] the newest settings of templates can't be read", error),
  );
