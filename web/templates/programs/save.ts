import { saveScriptAsset } from "@engine/media/import";
import { type EditorWorld, setComponent } from "@engine/world/core";
import type { TemplateParams } from "@engine/world/templates";
import { FAMILIES } from "../registry/families";
import type { TemplateFamily, TemplatePreset } from "../registry/family";
import { hiddenSlots } from "../slots/edits";
import { noteSaved, previewTemplate, readTemplate, shownTemplate, showTemplates } from "./run";
import { drawingSurfaceOf, hostKind } from "./surfaces";
import { type StoredTemplate, writeTemplateProgram } from "./text";

/** Templates count 30 frames a second. */
export const lengthOf = (seconds: number) => Math.max(1, Math.round(seconds * 30));

/** Makes a template's clip as long as its loop. */
export function setTemplateLength(
  world: EditorWorld,
  host: number,
  seconds: number,
  isRecorded = false,
): void {
  const clip = drawingSurfaceOf(world, host);
  if (clip === null) return;
  setComponent(world, clip, world.components.Trim, { start: 0, end: lengthOf(seconds) }, isRecorded);
}

/** Stores a template anew. With a label it is an undo step of its own. */
async function store(world: EditorWorld, host: number, next: StoredTemplate, label?: string): Promise<void> {
  const before = await readTemplate(world, host);
  const family = FAMILIES.get(next.template);
  // A newer version's template stays as it is.
  if (!family) return;
  const { Delay, Key, MountScript, Name } = world.components;
  const loopSec = family.loopSec(next.params);
  const options = { key: Key[host] ?? "", loopSec, startFrames: Delay[host] };
  const { id: scriptAssetId } = await saveScriptAsset(world, writeTemplateProgram(next, options));
  if (label) await world.history.whenFree();
  if (hostKind(world, host) === null || MountScript.scriptAssetId[host] === scriptAssetId) return;
  noteSaved(world, host, next, scriptAssetId);
  const write = () => {
    setComponent(world, host, MountScript, { scriptAssetId }, !!label);
    // A name of the person's own stays.
    const named = [host, drawingSurfaceOf(world, host) ?? host].filter((eid) => Name[eid] === before.name);
    if (next.name !== before.name)
      for (const eid of named) setComponent(world, eid, Name, next.name, !!label);
    const hasOtherLength = lengthOf(loopSec) !== lengthOf(family.loopSec(before.params));
    if (hasOtherLength) setTemplateLength(world, host, loopSec, !!label);
  };
  if (label) world.history.transaction(label, write);
  else write();
  await showTemplates(world);
}

/** One after another: each is compared with what the one before it stored. */
const pending = new WeakMap<EditorWorld, Promise<void>>();

function inTurn(world: EditorWorld, work: () => Promise<void>): Promise<void> {
  const done = (pending.get(world) ?? Promise.resolve()).then(work);
  pending.set(
    world,
    done.catch(() => {}),
  );
  return done;
}

/** Makes another template of one, which keeps its photos and films. It is one undo step. */
export function replaceTemplate(
  world: EditorWorld,
  host: number,
  family: TemplateFamily,
  { name, params }: Pick<TemplatePreset, "name" | "params">,
): Promise<void> {
  return inTurn(world, async () => {
    const before = await readTemplate(world, host);
    const hidden = hiddenSlots.read(before.params, before.images.length);
    const next = { ...before, template: family.id, name, params: hiddenSlots.write(params, hidden) };
    await store(world, host, next, "Change template");
  });
}

/** Saves what a template shows, as one undo step. */
export function keepTemplate(world: EditorWorld, host: number, label: string): Promise<void> {
  const shown = shownTemplate(world, host);
  return shown ? inTurn(world, () => store(world, host, shown, label)) : Promise.resolve();
}

/** Saves other parameters with a template and shows them, outside the history. */
export function saveTemplateParams(world: EditorWorld, host: number, params: TemplateParams): Promise<void> {
  const { __velkOrder: _live, ...kept } = params;
  return inTurn(world, async () => {
    previewTemplate(world, host, { params: kept });
    const template = shownTemplate(world, host);
    if (template) await store(world, host, template);
  });
}
