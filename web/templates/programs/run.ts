import { selectAndReveal } from "@canvas/commands";
import {
  attachComponent,
  type EditorWorld,
  hasComponent,
  notePictureChange,
  onComponent,
  onWorldCreated,
  perWorld,
  selectEntitiesOnly,
} from "@document/world/core";
import { notices, untilOnline } from "@ground/page";
import type { PaintHost } from "@picture/paint";
import { FAMILIES } from "../families/index";
import { placeKeyframes } from "./keyed-params";
import { createTemplatePainter } from "./painter";
import { hasNewProgram, programOf, takeOverKnownProgram, takeOverProgram } from "./read";
import { currentTemplate, loadedFamily, loadFamily } from "./settings";
import { getTemplateDrawingSurface, hostKind, listTemplateMounts, surfaceFillOf, topOf } from "./surfaces";
import type { TemplateSettings } from "./text";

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
const runsOf = perWorld(() => new Map<number, Run>());

/** Whether a run's painter is the one that draws: an undo may have brought back an entity whose template moved on. */
const isAtWork = (world: EditorWorld, { painted }: Run): boolean =>
  painted !== null &&
  hasComponent(world, painted.fill, world.components.SurfaceHost) &&
  world.components.SurfaceHost[painted.fill] === painted.host;

/** Has a template drawn by its family, unless it is already. */
function paint(world: EditorWorld, mount: number, run: Run, template: TemplateSettings): void {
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
  const host = createTemplatePainter(world, layer, current, loadedFamily(id)!);
  SurfaceHost[fill] = host;
  run.painted = { fill, family: id, host };
  notePictureChange();
}

async function read(world: EditorWorld, mount: number, run: Run, program: string): Promise<void> {
  await takeOverProgram(world, mount);
  const { template: id } = currentTemplate(world, mount)!;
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
    takeOverKnownProgram(world, mount);
    const template = currentTemplate(world, mount);
    const run = runOf(world, mount);
    // The first time it may lack its keyframes.
    if (!template || !run.painted || !loadedFamily(template.template)) return true;
    if (hasNewProgram(world, mount)) return true;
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

const due = new WeakSet<EditorWorld>();
/** Shows what came just now, together with all else that comes in the same moment. */
function showSoon(world: EditorWorld): void {
  if (due.has(world)) return;
  due.add(world);
  setTimeout(() => {
    due.delete(world);
    void showTemplates(world);
  });
}

onWorldCreated((world) => {
  if (world.mode !== "realtime") return;
  // An undo shows its template in the same moment.
  world.history.velkOnReplayed(() => void showKnown(world));
  const { MountScript, Template } = world.components;
  // Somebody else may have put another one in its place.
  onComponent(world, "set", Template, (mount) => {
    const painted = runsOf(world).get(mount)?.painted;
    if (painted && painted.family !== Template.family[mount]) showSoon(world);
  });
  // Somebody may go back to a state of the project in which its programs alone name the settings.
  onComponent(world, "remove", Template, (mount) => {
    if (!world.history.restoring && hasComponent(world, mount, MountScript))
      takeOverKnownProgram(world, mount);
  });
});

/** What a template shows now; null while it shows nothing. Each change makes it another record. */
export function shownTemplate(world: EditorWorld, mount: number): TemplateSettings | null {
  const run = runsOf(world).get(mount);
  return run?.painted && !run.error ? currentTemplate(world, mount) : null;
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
  selectEntitiesOnly(world, mounts);
}

const NOTICE_DELAY_MS = 2500;
/** A program that isn't in the project at all may still be on its way from somebody else. */
const ON_ITS_WAY_MS = 10_000;
const SHOWN_NAMES = 4;
let noticeTimer: ReturnType<typeof setTimeout> | undefined;
const told = new Set<string>();

/** Says it once for all that fail together. */
function reportTemplateLoadFailure(world: EditorWorld): void {
  clearTimeout(noticeTimer);
  const isOnItsWay = failedTemplateEntities(world).some(
    (mount) => !world.assets.has(programOf(world, mount)),
  );
  noticeTimer = setTimeout(
    () => {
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
    },
    isOnItsWay ? ON_ITS_WAY_MS : NOTICE_DELAY_MS,
  );
}
