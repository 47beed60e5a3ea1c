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
  onComponent,
  onWorldCreated,
  selectEntities,
  setComponent,
} from "@engine/world/core";
import type { TemplateParams } from "@engine/world/templates";
import { FAMILIES } from "../registry/families";
import type { FamilyContents, TemplateFamily } from "../registry/family";
import { placeKeyframes } from "./keyed-params";
import { forgetLiveTemplate, forgetUnsaved, liveTemplate, noteUnsaved, setLiveTemplate } from "./live";
import { createTemplatePainter } from "./painter";
import { getTemplateDrawingSurface, hostKind, listTemplateMounts, surfaceFillOf, topOf } from "./surfaces";
import { parseTemplateHeader, type TemplateHeader } from "./text";

/** A template of a world, as it is shown now. */
interface Run {
  /** The program that was last read for it, or is being read. */
  program: string;
  isReading: boolean;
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

const programOf = (world: EditorWorld, mount: number) =>
  world.components.MountScript.scriptAssetId[mount] ?? "";

/** What a template shows, or is about to; null while its program is still being read. */
export function currentTemplate(world: EditorWorld, mount: number): TemplateHeader | null {
  const program = programOf(world, mount);
  return liveTemplate(world, world.components.Key[mount] ?? "", program) ?? stored.get(program) ?? null;
}

/** Whether the program that the document names for a template says something else than it shows. */
export function isUnsaved(world: EditorWorld, mount: number): boolean {
  const template = currentTemplate(world, mount);
  return template !== null && stored.get(programOf(world, mount)) !== template;
}

/** Shows a template with other settings, which remain to be saved. */
export function showUnsaved(world: EditorWorld, mount: number, template: TemplateHeader): void {
  setLiveTemplate(world, world.components.Key[mount] ?? "", programOf(world, mount), template);
  notePictureChange();
}

/** Keeps in mind what remains to be saved, should the page end before that. */
export function rememberUnsaved(world: EditorWorld, mount: number): void {
  const template = currentTemplate(world, mount);
  if (template) noteUnsaved(world, world.components.Key[mount] ?? "", programOf(world, mount), template);
}

/** Notes that a template was saved as a program, which the document is about to name. */
export function noteSaved(
  world: EditorWorld,
  mount: number,
  template: TemplateHeader,
  program: string,
): void {
  stored.set(program, template);
  const key = world.components.Key[mount] ?? "";
  const current = currentTemplate(world, mount);
  // One that couldn't be read stays so, should an undo bring it back.
  if (!current) return;
  setLiveTemplate(world, key, program, current, programOf(world, mount));
  // What changed meanwhile stays to be saved.
  if (current === template) forgetUnsaved(world, key);
  else noteUnsaved(world, key, program, current);
}

let isNaming = false;

/** Has the document name the program that a template was saved as. It is no step to undo: the change was one. */
export function nameProgram(world: EditorWorld, mount: number, scriptAssetId: string): void {
  isNaming = true;
  try {
    setComponent(world, mount, world.components.MountScript, { scriptAssetId }, false);
  } finally {
    isNaming = false;
  }
}

const loaded = new Map<string, FamilyContents>();

/** The contents of a family of which a template is shown, or was. */
export const loadedFamily = (id: string): FamilyContents | undefined => loaded.get(id);

export async function loadFamily(family: TemplateFamily): Promise<FamilyContents> {
  const contents = await family.load();
  loaded.set(family.id, contents);
  return contents;
}

/** Whether a run's painter is the one that draws: an undo may have brought back an entity whose template moved on. */
const isAtWork = (world: EditorWorld, { painted }: Run): boolean =>
  painted !== null &&
  hasComponent(world, painted.fill, world.components.SurfaceHost) &&
  world.components.SurfaceHost[painted.fill] === painted.host;

/** Has a template drawn by its family, unless it is already. */
function paint(world: EditorWorld, mount: number, run: Run, template: TemplateHeader): void {
  const layer = getTemplateDrawingSurface(world, mount);
  const fill = layer === null ? null : surfaceFillOf(world, layer);
  if (layer === null || fill === null) throw new Error(`The template ${mount} has no surface`);
  run.error = null;
  const id = template.template;
  if (run.painted?.fill === fill && run.painted.family === id && isAtWork(world, run)) return;
  const { SurfaceHost } = world.components;
  (SurfaceHost[fill] as PaintHost | undefined)?.release?.();
  attachComponent(world, fill, SurfaceHost, false);
  // While a template of another family is being read, this one stays.
  let shown = template;
  const current = () => {
    if (run.error) return null;
    const now = currentTemplate(world, mount);
    if (now?.template === id) shown = now;
    return shown;
  };
  const host = createTemplatePainter(world, layer, current, loaded.get(id)!);
  SurfaceHost[fill] = host;
  run.painted = { fill, family: id, host };
  notePictureChange();
}

async function read(world: EditorWorld, mount: number, run: Run, program: string): Promise<void> {
  const { template: id } = currentTemplate(world, mount) ?? (await readTemplateHeader(world, mount));
  const family = FAMILIES.get(id);
  if (!family) throw new Error(`This version knows no template "${id}"`);
  await loadFamily(family);
  // Meanwhile it may have been given another program.
  if (run.program !== program) return;
  const template = currentTemplate(world, mount);
  if (hostKind(world, mount) === null || !template) {
    // It was deleted, and is shown anew should that be taken back.
    Object.assign(run, { program: "", isReading: false });
    return;
  }
  const layer = getTemplateDrawingSurface(world, mount);
  // Templates of older projects have them in their programs alone.
  if (layer !== null) world.history.untrack(() => placeKeyframes(world, layer, template));
  paint(world, mount, run, template);
}

function runOf(world: EditorWorld, mount: number): Run {
  const runs = runsOf(world);
  let run = runs.get(mount);
  if (!run)
    runs.set(
      mount,
      (run = { program: "", isReading: false, painted: null, done: Promise.resolve(), error: null }),
    );
  return run;
}

/** Shows at once what needs no reading: templates of families that were shown before. Answers the others. */
function showKnown(world: EditorWorld): number[] {
  return listTemplateMounts(world).filter((mount) => {
    const template = currentTemplate(world, mount);
    const run = runOf(world, mount);
    // The first time it may lack its keyframes.
    if (!template || !run.painted || !loaded.has(template.template)) return true;
    if (getTemplateDrawingSurface(world, mount) === null) return true;
    Object.assign(run, { program: programOf(world, mount), isReading: false });
    paint(world, mount, run, template);
    return false;
  });
}

/** Shows every template of a world as it is stored. One that can't be shown leaves the others alone. */
export async function showTemplates(world: EditorWorld): Promise<void> {
  const mounts = showKnown(world);
  for (const mount of mounts) {
    const run = runOf(world, mount);
    const program = programOf(world, mount);
    if (run.isReading && run.program === program) continue;
    Object.assign(run, { program, isReading: true, error: null });
    const reading = read(world, mount, run, program).finally(() => {
      if (run.program === program) run.isReading = false;
    });
    run.done = reading.catch((error: Error) => {
      if (run.program !== program) return;
      run.error = error;
      console.error("[velk] a template can't be shown", error);
      notePictureChange();
      if (world.mode !== "realtime") return;
      if (navigator.onLine) reportTemplateLoadFailure(world);
      else void untilOnline().then(() => showTemplates(world));
    });
  }
  await Promise.all(mounts.map((mount) => runsOf(world).get(mount)?.done));
}

/** An undo shows its template in the same moment. */
onWorldCreated((world) => {
  if (world.mode !== "realtime") return;
  world.history.velkOnReplayed(() => void showKnown(world));
  onComponent(world, "set", world.components.MountScript, (mount) => {
    if (world.history.untracked && !isNaming) forgetLiveTemplate(world, world.components.Key[mount] ?? "");
  });
});

/** What a template shows now, with settings that aren't saved yet. Each change makes it another record. */
export function shownTemplate(world: EditorWorld, mount: number): TemplateHeader | null {
  const run = runsOf(world).get(mount);
  return run?.painted && !run.error ? currentTemplate(world, mount) : null;
}

/** How long one loop of a template takes with other parameters. */
export function loopSeconds(world: EditorWorld, mount: number, params: TemplateParams): number {
  const family = FAMILIES.get(currentTemplate(world, mount)?.template ?? "");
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
