import { isSameJson, type ProjectStore } from "@document/store";
import { type EditorWorld, onComponent, onWorldCreated, perWorld, setComponent } from "@document/world/core";
import { saveScriptAsset } from "@picture/media/import";
import { FAMILIES } from "../families/index";
import { hasNewProgram, noteProgram, programOf, readProgramTemplate } from "./read";
import { describeTemplate } from "./settings";
import { hostKind, listTemplateMounts } from "./surfaces";
import { generateTemplateProgram, parseTemplateHeader, type TemplateHeader } from "./text";

// The programs of templates follow their settings, for those who know these by nothing else. Nothing here needs them: a
// program that is written late, or never, costs nobody a setting.

const contentOf = ({ version: _version, ...said }: TemplateHeader) => said;

/** What each template showed when its program was found to say so. A change makes other records of it. */
const compared = perWorld(() => new Map<number, { shown: TemplateHeader; program: string }>());
const isSameHeader = (a: TemplateHeader, b: TemplateHeader) =>
  Object.entries(a).every(([name, value]) => value === b[name as keyof TemplateHeader]);

/** Has a template's program say what it shows. That is no step to undo: the change was one. */
async function persistTemplateParams(world: EditorWorld, host: number): Promise<void> {
  const shown = describeTemplate(world, host);
  const family = FAMILIES.get(shown?.template ?? "");
  // A newer version's template stays as it is.
  if (!shown || !family || hasNewProgram(world, host)) return;
  const before = programOf(world, host);
  const known = compared(world);
  const last = known.get(host);
  if (last?.program === before && world.assets.has(before) && isSameHeader(last.shown, shown)) return;
  const { Delay, Key, MountScript, Template } = world.components;
  const options = { key: Key[host] ?? "", loopSec: family.loopSec(shown.params), startFrames: Delay[host] };
  const text = generateTemplateProgram(shown, options);
  const said = parseTemplateHeader(text)!;
  const saved = await readProgramTemplate(world, before).catch(() => null);
  if (saved && isSameJson(contentOf(saved), contentOf(said))) {
    known.set(host, { shown, program: before });
    return;
  }
  const { id } = await saveScriptAsset(world, text);
  noteProgram(id, said);
  // It may have moved to another frame or got another program meanwhile; left, the project would not come to know it.
  if (hostKind(world, host) === null || programOf(world, host) !== before || world.store.queue.isClosed)
    return;
  known.set(host, { shown, program: id });
  world.history.untrack(() => {
    setComponent(world, host, MountScript, { scriptAssetId: id });
    setComponent(world, host, Template, { program: id });
  });
}

/** A person who moves a slider, or tries one value after another, has it saved when they rest. */
const REST_MS = 800;
const waiting = new Map<EditorWorld, ReturnType<typeof setTimeout>>();
const atWork = new WeakMap<EditorWorld, Promise<void>>();

/** Worlds in which the person changed templates: who only looks writes nothing. */
const edited = new WeakSet<EditorWorld>();

const due = new WeakSet<EditorWorld>();
/** Drawing what was changed may keep the page from resting for seconds, and it may end meanwhile: rows come first. */
function writeSoon(world: EditorWorld): void {
  if (due.has(world)) return;
  due.add(world);
  void world.history.whenFree().then(async () => {
    due.delete(world);
    // A write that was going on already may not have taken it along.
    for (let turn = 0; turn < 2; turn++) await world.store.queue.flush();
  });
}

/** Has what was changed of templates stored now, and their programs follow once the person rests. */
export function scheduleTemplatePersist(world: EditorWorld): void {
  if (world.mode !== "realtime") return;
  edited.add(world);
  writeSoon(world);
  clearTimeout(waiting.get(world));
  waiting.set(
    world,
    setTimeout(() => void persistTemplateNow(world), REST_MS),
  );
}

/** A page that died may have left programs behind the settings that it had changed. */
export async function resumeSaving(world: EditorWorld): Promise<void> {
  const { journal } = (world.store as Partial<ProjectStore>).queue ?? {};
  const changed = await journal?.read().catch(() => null);
  const isOurs = (mount: number) => changed?.has(world.durableIds.get(mount) ?? "");
  if (listTemplateMounts(world).some(isOurs)) scheduleTemplatePersist(world);
}

async function persistAll(world: EditorWorld): Promise<void> {
  // Nothing is written while a slider is held.
  await world.history.whenFree();
  for (const host of listTemplateMounts(world)) {
    if (world.store.queue.isClosed) return;
    try {
      await persistTemplateParams(world, host);
    } catch (error) {
      console.warn("[velk] a template's program could not be written", error);
    }
  }
}

/** Settles when the program of each template says what it shows. */
export async function persistTemplateNow(world: EditorWorld): Promise<void> {
  if (!edited.has(world)) return;
  clearTimeout(waiting.get(world));
  waiting.delete(world);
  const done = (atWork.get(world) ?? Promise.resolve()).then(() => persistAll(world));
  atWork.set(world, done);
  return done;
}

onWorldCreated((world) => {
  const { MountScript, Template } = world.components;
  world.history.velkOnReplayed(() => {
    if (listTemplateMounts(world).some((mount) => Template.family[mount])) scheduleTemplatePersist(world);
  });
  // Of two who change a template at the same moment, each writes a program without the other's change.
  onComponent(world, "set", MountScript, () => {
    if (edited.has(world)) scheduleTemplatePersist(world);
  });
});
