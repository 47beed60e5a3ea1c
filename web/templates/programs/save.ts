import { saveScriptAsset } from "@engine/media/import";
import { notices } from "@engine/page";
import { getEntityPixelSize } from "@engine/world/commands";
import { type EditorWorld, onWorldCreated } from "@engine/world/core";
import type { TemplateParams } from "@engine/world/templates";
import { FAMILIES } from "../registry/families";
import { forgetOutdated, keepUntilWritten } from "./live";
import { withMedia } from "./media-params";
import {
  currentTemplate,
  isUnsaved,
  loopSeconds,
  nameProgram,
  noteSaved,
  rememberUnsaved,
  showUnsaved,
} from "./run";
import { hostKind, listTemplateMounts } from "./surfaces";
import { followTemplate, lengthOf, setTemplateLength } from "./surroundings";
import { generateTemplateProgram, type TemplateHeader } from "./text";

/** Writes the program of a template; null when it can't be, or needn't. */
export async function writeProgram(
  world: EditorWorld,
  host: number,
  next: TemplateHeader,
): Promise<string | null> {
  const family = FAMILIES.get(next.template);
  // A newer version's template stays as it is.
  if (!family) return null;
  const { Delay, Key, MountScript } = world.components;
  const options = { key: Key[host] ?? "", loopSec: family.loopSec(next.params), startFrames: Delay[host] };
  // As it stands now: it may have been resized, or have become a layer of another frame.
  const now = { ...next, host: hostKind(world, host) ?? next.host, ...getEntityPixelSize(world, host) };
  const { id } = await saveScriptAsset(world, generateTemplateProgram(now, options));
  return MountScript.scriptAssetId[host] === id ? null : id;
}

/** One after another: each is compared with what the one before it stored. */
const pending = new WeakMap<EditorWorld, Promise<void>>();

export function inTurn(world: EditorWorld, work: () => Promise<void>): Promise<void> {
  const done = (pending.get(world) ?? Promise.resolve()).then(work);
  pending.set(
    world,
    done.catch(() => {}),
  );
  return done;
}

/** Brings what is stored of a template up to what it shows. That is no step to undo: the change was one. */
async function persistTemplateParams(world: EditorWorld, host: number): Promise<void> {
  const shown = hostKind(world, host) !== null ? currentTemplate(world, host) : null;
  // Whoever opens the project next saves it.
  if (!shown || world.store.queue.isClosed) return;
  const { Key, MountScript } = world.components;
  // A redo may have brought back what its program says.
  if (!isUnsaved(world, host)) return forgetOutdated(world, Key[host] ?? "", shown);
  const before = MountScript.scriptAssetId[host] ?? "";
  const scriptAssetId = (await writeProgram(world, host, shown)) ?? before;
  // It may have moved to another frame, or an undo or another template have come between.
  if (hostKind(world, host) === null) return;
  // Left meanwhile, the project would not come to know the new program.
  if (world.store.queue.isClosed) return;
  if (MountScript.scriptAssetId[host] !== before) return scheduleTemplatePersist(world, host);
  noteSaved(world, host, shown, scriptAssetId);
  if (scriptAssetId === before) return;
  nameProgram(world, host, scriptAssetId);
  const programs = [before, scriptAssetId];
  await keepUntilWritten(world, Key[host] ?? "", { programs, template: shown });
}

/** A person who moves a slider, or tries one value after another, has it saved when they rest. */
const REST_MS = 800;
/** The templates of each world that wait for it. */
const waiting = new Map<EditorWorld, Map<number, ReturnType<typeof setTimeout>>>();

export function scheduleTemplatePersist(world: EditorWorld, host: number): void {
  rememberUnsaved(world, host);
  let timers = waiting.get(world);
  if (!timers) waiting.set(world, (timers = new Map()));
  clearTimeout(timers.get(host));
  timers.set(
    host,
    setTimeout(() => void persistTemplateNow(world, host), REST_MS),
  );
}

async function persistTemplateNow(world: EditorWorld, host: number): Promise<void> {
  const timers = waiting.get(world);
  clearTimeout(timers?.get(host));
  timers?.delete(host);
  if (!timers?.size) waiting.delete(world);
  // Nothing is written while a slider is held.
  await world.history.whenFree();
  try {
    await inTurn(world, () => persistTemplateParams(world, host));
  } catch (error) {
    console.error("[velk] a template could not be saved", error);
    notices.error("Couldn’t save the template", notices.explain(error));
  }
}

/** Saves what still waits. */
export async function finishSaving(world: EditorWorld): Promise<void> {
  await Promise.all([...(waiting.get(world)?.keys() ?? [])].map((host) => persistTemplateNow(world, host)));
}

/** Takes up again what was not saved when the page left the project. */
export function resumeSaving(world: EditorWorld): void {
  if (world.mode !== "realtime") return;
  for (const mount of listTemplateMounts(world))
    if (isUnsaved(world, mount)) scheduleTemplatePersist(world, mount);
}

// An undo may have brought back a program that is older than what its template shows.
onWorldCreated((world) => void world.history.velkOnReplayed(() => resumeSaving(world)));

if (typeof document !== "undefined") {
  // A hidden page may end without another word.
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState === "hidden") for (const world of waiting.keys()) void finishSaving(world);
  });
}

type TemplateChange = Partial<Pick<TemplateHeader, "params" | "images">>;

/** The entries of `next` that differ from those of `before`; a missing one is undefined. */
function difference(before: TemplateParams, next: TemplateParams): TemplateParams {
  const keys = new Set([...Object.keys(before), ...Object.keys(next)]);
  const isOther = (key: string) => JSON.stringify(before[key]) !== JSON.stringify(next[key]);
  return Object.fromEntries([...keys].filter(isOther).map((key) => [key, next[key]]));
}

/** Shows a change of a template's settings and leaves the others as they are now. */
function apply(world: EditorWorld, host: number, { params = {}, images }: TemplateChange): void {
  const current = currentTemplate(world, host);
  if (!current) return;
  const all = Object.entries({ ...current.params, ...params }).filter(([, value]) => value !== undefined);
  const next = { ...current, params: Object.fromEntries(all), images: images ?? current.images };
  showUnsaved(world, host, next);
  scheduleTemplatePersist(world, host);
}

/**
 * Changes what a template shows. It belongs to the undo step that is open, or is one. What is stored follows when the
 * person rests. Answers whether anything is different now.
 */
export function editTemplate(
  world: EditorWorld,
  host: number,
  label: string,
  edit: (shown: TemplateHeader) => TemplateChange | null,
): boolean {
  const shown = currentTemplate(world, host);
  const family = FAMILIES.get(shown?.template ?? "");
  const change = shown && family && edit(shown);
  if (!change) return false;
  const { images = shown.images } = change;
  const params = withMedia(world, family, change.params ?? shown.params, images, shown.images);
  const after: TemplateChange = { params: difference(shown.params, params) };
  const before: TemplateChange = { params: difference(params, shown.params) };
  if (JSON.stringify(images) !== JSON.stringify(shown.images)) {
    after.images = images;
    before.images = shown.images;
  }
  if (!after.images && !Object.keys(after.params!).length) return false;
  world.history.transaction(label, () => {
    world.history.push({
      label,
      execute: () => apply(world, host, after),
      reverse: () => apply(world, host, before),
    });
    followTemplate(world, host, { ...shown, params, images }, shown);
  });
  return true;
}

export function setTemplateDuration(world: EditorWorld, host: number, duration: number): void {
  const params = currentTemplate(world, host)?.params;
  if (!params) return;
  const seconds = loopSeconds(world, host, params);
  if (lengthOf(seconds) === lengthOf(duration)) return;
  if (Math.abs(loopSeconds(world, host, { ...params, duration }) - duration) > 0.01) {
    setTemplateLength(world, host, seconds);
  } else editTemplate(world, host, "Edit template setting", () => ({ params: { ...params, duration } }));
}

/** Gives a template other parameters, outside the history. */
export async function saveTemplateParams(
  world: EditorWorld,
  host: number,
  params: TemplateParams,
): Promise<void> {
  const { __velkOrder: _live, ...kept } = params;
  world.history.untrack(() => editTemplate(world, host, "Edit template setting", () => ({ params: kept })));
  await persistTemplateNow(world, host);
}
