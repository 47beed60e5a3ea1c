import { dedupeZoomLayerKeys, getZoomSegmentId, zoomClipsOf } from "@document/clips";
import {
  deleteEntity,
  type EditorWorld,
  noneOf,
  onWorldCreated,
  parentOf,
  perWorld,
  queryEntities,
} from "@document/world/core";
import type { TemplateParams } from "@document/world/templates";
import { editTemplate } from "./edit";
import { clipsOf, layOutClips, placedClips, textOf } from "./placed-clips";
import { currentTemplate } from "./settings";
import { hostKind, listTemplateMounts } from "./surfaces";
import type { TemplateSettings } from "./text";

/**
 * Some parts of a template, such as the zooms of a recording, are clips in its frame: the timeline, copies and the
 * history treat them like all others. What is stored of the template names them too. Whichever of both was changed in a
 * step, the other one follows in the same step.
 */

/** How the clips of each frame lay when they and the template last agreed. */
const agreedIn = perWorld(() => new Map<number, string>());

/** Takes over what was done to the clips. */
function readClips(world: EditorWorld, host: number, template: TemplateSettings): void {
  const family = clipsOf(template)!;
  const originals = dedupeZoomLayerKeys(world, host);
  const clips = placedClips(world, host).map(({ clip: _clip, ...placed }) => ({
    ...placed,
    copyOf: originals.get(placed.id),
  }));
  editTemplate(world, host, "Edit zoom", ({ params }) => ({ params: family.place(params, clips) }));
}

/** Brings the clips of a frame and its template together. After an undo the template knows best. */
function followTemplateClips(world: EditorWorld, host: number, isReplayed = false): void {
  const template = currentTemplate(world, host);
  if (!template || !clipsOf(template)) {
    agreedIn(world).delete(host);
    return;
  }
  // A template that was moved into another frame took its clips along.
  const hasClips = agreedIn(world).has(host) || zoomClipsOf(world, host).length > 0;
  if (hostKind(world, host) !== "scene" && !hasClips) return;
  const listed = () =>
    textOf(world, clipsOf(template)!.list((currentTemplate(world, host) ?? template).params));
  const frames = agreedIn(world);
  const wanted = listed();
  if (wanted !== textOf(world, placedClips(world, host))) {
    const isMoved = frames.has(host) ? wanted === frames.get(host) : placedClips(world, host).length > 0;
    if (isMoved && !isReplayed) readClips(world, host, template);
    // Clips that were left where nothing plays come back, too.
    const current = currentTemplate(world, host) ?? template;
    if (listed() !== textOf(world, placedClips(world, host))) layOutClips(world, host, current);
  }
  frames.set(host, listed());
}

/** Takes away clips that were pasted where no recording is: they would do nothing. */
function removeStrays(world: EditorWorld): void {
  const { AdjustmentLayer, Deleted } = world.components;
  for (const clip of queryEntities(world, [AdjustmentLayer, noneOf(Deleted)])) {
    const parent = getZoomSegmentId(world, clip) === null ? null : parentOf(world, clip);
    if (parent !== null && hostKind(world, parent) === null) deleteEntity(world, clip);
  }
}

function followAll(world: EditorWorld, isReplayed = false): void {
  for (const host of listTemplateMounts(world)) followTemplateClips(world, host, isReplayed);
}

/** For templates that have just been read: their clips are no edit of the person's. */
export function showClips(world: EditorWorld): void {
  if (world.mode === "realtime") world.history.untrack(() => followAll(world));
}

onWorldCreated((world) => {
  if (world.mode !== "realtime") return;
  world.history.velkOnStepEnd(() => {
    removeStrays(world);
    followAll(world);
  });
  world.history.velkOnReplayed(() => world.history.untrack(() => followAll(world, true)));
});

/** The parameters of a template while its clips are being moved: they count at once. */
export function withClips(
  world: EditorWorld,
  host: number,
  template: TemplateSettings,
  params: TemplateParams,
): TemplateParams {
  const family = clipsOf(template);
  if (!family || world.mode !== "realtime") return params;
  const last = agreedIn(world).get(host);
  if (last === undefined) return params;
  const placed = placedClips(world, host);
  const now = textOf(world, placed);
  if (now === last || textOf(world, family.list(params)) !== last) return params;
  const known = moved.get(params);
  if (known?.now === now) return known.params;
  const next = family.place(params, placed);
  moved.set(params, { now, params: next });
  return next;
}
const moved = new WeakMap<TemplateParams, { now: string; params: TemplateParams }>();
