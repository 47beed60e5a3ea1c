import { readAssetFile } from "@engine/media/source";
import { notices, untilOnline } from "@engine/page";
import type { PaintHost } from "@engine/render/paint";
import { programMatchesHash } from "@engine/store";
import { selectAndReveal } from "@engine/world/commands/editor";
import {
  attachComponent,
  type EditorWorld,
  hasComponent,
  notePictureChange,
  selectEntities,
} from "@engine/world/core";
import type { TemplateParams } from "@engine/world/templates";
import { FAMILIES } from "../registry/families";
import type { FamilyContents } from "../registry/family";
import { placeKeyframes } from "./keyed-params";
import { createTemplatePainter } from "./painter";
import { getTemplateDrawingSurface, hostKind, listTemplateMounts, surfaceFillOf, topOf } from "./surfaces";
import { parseTemplateHeader, type TemplateHeader } from "./text";
import { unsaved, unsavedOf } from "./unsaved";

/** A template of a world, as it is shown now. */
interface Run {
  /** The asset that it was last read from. */
  program: string;
  /** Null while it can't be shown. */
  template: TemplateHeader | null;
  /** Where its painter is, and for which family. */
  painted: { fill: number; family: string; host: PaintHost } | null;
  done: Promise<void>;
  error: Error | null;
}
const runsByWorld = new WeakMap<EditorWorld, Map<number, Run>>();

function runsOf(world: EditorWorld): Map<number, Run> {
  let runs = runsByWorld.get(world);
  if (!runs) runsByWorld.set(world, (runs = new Map()));
  return runs;
}

/** The text of a program as it was saved. One that differs is not read any further. */
async function readProgram(world: EditorWorld, assetId: string): Promise<string> {
  const asset = world.assets.get(assetId);
  if (!asset) throw new Error(`The program ${assetId} is not in the project`);
  const text = await (await readAssetFile(asset)).text();
  if (!(await programMatchesHash(asset, text)))
    throw new Error(`The program ${assetId} does not match its saved text`);
  return text;
}

/** What programs say, by their assets, which never change. */
const stored = new Map<string, TemplateHeader>();

/** What is stored of the template that an entity shows. */
export const readTemplateHeader = (world: EditorWorld, mount: number): Promise<TemplateHeader> =>
  readProgramTemplate(world, world.components.MountScript.scriptAssetId[mount] ?? "");

export async function readProgramTemplate(world: EditorWorld, program: string): Promise<TemplateHeader> {
  const known = world.assets.has(program) ? stored.get(program) : undefined;
  const template = known ?? parseTemplateHeader(await readProgram(world, program));
  if (!template) throw new Error(`The program ${program} says nothing of a template`);
  stored.set(program, template);
  return template;
}

/** What was changed of a program by the template with a key, and isn't saved yet. */
export function unsavedChange(key: string, program: string): TemplateHeader | null {
  const changed = unsaved.get(key);
  return changed?.program === program ? changed.template : null;
}

/** What was changed of a template and isn't saved yet. */
export function unsavedTemplate(world: EditorWorld, mount: number): TemplateHeader | null {
  const { Key, MountScript } = world.components;
  const changed = unsavedOf(world).get(Key[mount] ?? "");
  // An undo may have taken the program away.
  return changed && changed.program === MountScript.scriptAssetId[mount] ? changed.template : null;
}

/** What a template shows, or is about to: an undo may have brought back a program that is still being read. */
export const currentTemplate = (world: EditorWorld, mount: number): TemplateHeader | null =>
  unsavedTemplate(world, mount) ??
  stored.get(world.components.MountScript.scriptAssetId[mount] ?? "") ??
  null;

/** Shows a template with other settings, which remain to be saved. */
export function showUnsaved(world: EditorWorld, mount: number, template: TemplateHeader): void {
  const { Key, MountScript } = world.components;
  const program = MountScript.scriptAssetId[mount] ?? "";
  unsaved.set(Key[mount] ?? "", { program, template });
  const run = runsOf(world).get(mount);
  // Else its program is still being read, and it shows with that.
  if (run?.template && run.painted?.family === template.template) run.template = template;
  notePictureChange();
}

/** Notes that a template was saved as a program, which needn't be read then. What changed meanwhile stays to be saved. */
export function noteSaved(
  world: EditorWorld,
  mount: number,
  template: TemplateHeader,
  program: string,
): void {
  stored.set(program, template);
  const key = world.components.Key[mount] ?? "";
  const changed = unsaved.get(key);
  if (changed?.template === template) unsaved.delete(key);
  else if (changed) changed.program = program;
  const run = runsOf(world).get(mount);
  if (run?.template) run.program = program;
}

const loaded = new Map<string, FamilyContents>();

/** The contents of a family of which a template is shown, or was. */
export const loadedFamily = (id: string): FamilyContents | undefined => loaded.get(id);

/** Whether a run's painter is the one that draws: an undo may have brought back an entity whose template moved on. */
const isAtWork = (world: EditorWorld, { painted }: Run): boolean =>
  painted !== null &&
  hasComponent(world, painted.fill, world.components.SurfaceHost) &&
  world.components.SurfaceHost[painted.fill] === painted.host;

async function show(world: EditorWorld, mount: number, run: Run, program: string): Promise<void> {
  const { template: id } = await readTemplateHeader(world, mount);
  const family = FAMILIES.get(id);
  if (!family) throw new Error(`This version knows no template "${id}"`);
  const contents = await family.load();
  loaded.set(id, contents);
  // Meanwhile it may have been given another program.
  if (run.program !== program) return;
  if (hostKind(world, mount) === null) {
    // It was deleted, and is shown anew should that be taken back.
    run.program = "";
    return;
  }
  const layer = getTemplateDrawingSurface(world, mount);
  const fill = layer === null ? null : surfaceFillOf(world, layer);
  if (layer === null || fill === null) throw new Error(`The template ${mount} has no surface`);
  run.template = currentTemplate(world, mount);
  const { template } = run;
  // Templates of older projects have them in their programs alone.
  if (template) world.history.untrack(() => placeKeyframes(world, layer, template));
  const { SurfaceHost } = world.components;
  const isPainted = run.painted?.fill === fill && run.painted.family === family.id;
  if (!isPainted || !isAtWork(world, run)) {
    (SurfaceHost[fill] as PaintHost | undefined)?.release?.();
    attachComponent(world, fill, SurfaceHost, false);
    const host = createTemplatePainter(world, layer, () => run.template, contents);
    SurfaceHost[fill] = host;
    run.painted = { fill, family: family.id, host };
  }
  notePictureChange();
}

/** Shows every template of a world as it is stored. One that can't be shown leaves the others alone. */
export async function showTemplates(world: EditorWorld): Promise<void> {
  const runs = runsOf(world);
  const { MountScript } = world.components;
  const mounts = listTemplateMounts(world);
  for (const mount of mounts) {
    const program = MountScript.scriptAssetId[mount] ?? "";
    let run = runs.get(mount);
    if (!run) {
      run = { program: "", template: null, painted: null, done: Promise.resolve(), error: null };
      runs.set(mount, run);
    }
    const isShown = !run.painted || isAtWork(world, run);
    if (run.program === program && !run.error && isShown) continue;
    const current = run;
    Object.assign(current, { program, error: null });
    current.done = show(world, mount, current, program).catch((error: Error) => {
      if (current.program !== program) return;
      Object.assign(current, { error, template: null });
      console.error("[velk] a template can't be shown", error);
      notePictureChange();
      if (world.mode !== "realtime") return;
      if (navigator.onLine) reportTemplateLoadFailure(world);
      else void untilOnline().then(() => showTemplates(world));
    });
  }
  await Promise.all(mounts.map((mount) => runs.get(mount)?.done));
}

/** What a template shows now, with settings that aren't saved yet. Each change makes it another record. */
export const shownTemplate = (world: EditorWorld, mount: number): TemplateHeader | null =>
  runsOf(world).get(mount)?.template ?? null;

/** How long one loop of a shown template takes with other parameters. */
export function loopSeconds(world: EditorWorld, mount: number, params: TemplateParams): number {
  const family = FAMILIES.get(runsOf(world).get(mount)?.template?.template ?? "");
  // Whoever doesn't know a template leaves its length alone.
  return family ? family.loopSec(params) : Number(params.duration);
}

export const isTemplateMissing = (world: EditorWorld, mount: number): boolean =>
  !!runsOf(world).get(mount)?.error;

const failedTemplateEntities = (world: EditorWorld) =>
  listTemplateMounts(world).filter((mount) => isTemplateMissing(world, mount));

/** How many templates within a top-level entity can't be shown. */
export const countFailedTemplatesUnder = (world: EditorWorld, scene: number): number =>
  failedTemplateEntities(world).filter((mount) => topOf(world, mount) === scene).length;

function showMissing(world: EditorWorld): void {
  const mounts = failedTemplateEntities(world);
  if (!mounts.length) return;
  selectAndReveal(world, mounts[0]);
  selectEntities(world, mounts);
}

const NOTICE_DELAY_MS = 2500;
const SHOWN_NAMES = 4;
let noticeTimer: ReturnType<typeof setTimeout> | undefined;
const told = new Set<string>();

/** Says it once for all that fail together. */
function reportTemplateLoadFailure(world: EditorWorld): void {
  clearTimeout(noticeTimer);
  noticeTimer = setTimeout(() => {
    const mounts = failedTemplateEntities(world);
    const { MountScript, Name } = world.components;
    const key = `${world.projectId}:${mounts.map((mount) => MountScript.scriptAssetId[mount]).sort()}`;
    if (!mounts.length || told.has(key)) return;
    told.add(key);
    const names = [...new Set(mounts.map((mount) => Name[mount] || "Untitled"))];
    const more = names.length - SHOWN_NAMES;
    const listed = `${names.slice(0, SHOWN_NAMES).join(", ")}${more > 0 ? ` and ${more} more` : ""}`;
    const isOne = mounts.length === 1;
    notices.warning(
      `${mounts.length} ${isOne ? "template" : "templates"} couldn't be loaded`,
      `${listed}. Replace or delete ${isOne ? "it" : "them"}.`,
      { label: "Show", perform: () => showMissing(world) },
    );
  }, NOTICE_DELAY_MS);
}
