import { clipRate, freeFramesAfter, setTimelinePlayhead } from "@document/clips";
import { getEntityPixelSize } from "@document/commands";
import { fillMatchesBackground, listBackgroundFills, replaceBackgroundFills } from "@document/paints";
import { type EditorWorld, hasComponent, setComponent, stackingOrderOf } from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import { type BackgroundSpec, isTemplateLayer, type TemplateParams } from "@document/world/templates";
import { FAMILIES } from "../families/index";
import type { TemplateFamily, TemplatePreset } from "../registry/family";
import { layGradient, ownGradient, showsGradient } from "./backdrop";
import { followSound } from "./film-sound";
import { placeKeyframes, removeKeyframes, writeParamTracksToEntities } from "./keyed-params";
import { firstPictureSize } from "./media-params";
import { layOutClips } from "./placed-clips";
import { currentTemplate, isWholeFrame, loadedFamily } from "./settings";
import { getTemplateDrawingSurface, hostKind } from "./surfaces";
import type { TemplateSettings } from "./text";

/**
 * A template brings more than its picture: a size, a background, keyframes, clips and the sound of its film. All of it
 * follows here, whether the template is placed, changed, or takes the place of another one.
 */

/** The size of templates that bring none of their own. */
export const DEFAULT_TEMPLATE_SIZE = { width: 1080, height: 1350 };

type Described = Pick<TemplateSettings, "template" | "name" | "params" | "images">;

/** Templates count 30 frames a second. */
export const lengthOf = (seconds: number) => Math.max(1, Math.round(seconds * 30));

/**
 * Makes a template's clip as long as its loop. A layer begins where it was cut, and ends at the latest where the next
 * clip of its sequence begins.
 */
export function setTemplateLength(world: EditorWorld, host: number, seconds: number): void {
  const clip = getTemplateDrawingSurface(world, host);
  if (clip === null) return;
  const { Trim } = world.components;
  const start = clip === host ? Math.max(0, Math.round(Trim.start[clip] ?? 0)) : 0;
  const wanted = start + lengthOf(seconds);
  const before = hasComponent(world, clip, Trim) ? (Trim.end[clip] ?? 0) : wanted;
  const room = wanted > before ? Math.floor(freeFramesAfter(world, clip) * clipRate(world, clip)) : 0;
  setComponent(world, clip, Trim, { start, end: Math.min(wanted, before + room) });
}

/** Whether somebody cut or trimmed a template's layer, or drew it out: its length is theirs then. */
function hasOwnLength(world: EditorWorld, layer: number, loopSeconds: number): boolean {
  const { Trim } = world.components;
  if (!hasComponent(world, layer, Trim)) return false;
  return Math.round((Trim.end[layer] ?? 0) - (Trim.start[layer] ?? 0)) !== lengthOf(loopSeconds);
}

/** Whether a template is the first clip of a film: others begin in its frame once it is over. */
export function beginsFilm(world: EditorWorld, host: number): boolean {
  const surface = hostKind(world, host) === "scene" ? getTemplateDrawingSurface(world, host) : null;
  if (surface === null) return false;
  const { end, start } = world.components.Computed;
  return stackingOrderOf(world, host).some(
    (layer) => layer !== surface && Math.round(start[layer] ?? 0) >= Math.round(end[surface] ?? Infinity),
  );
}

/** What a template was made from. */
export const presetOf = ({ template, name }: Described): TemplatePreset | undefined =>
  loadedFamily(template)?.presets.find((preset) => preset.name === name);

/** The height that a template needs for a width; null where any will do. */
export function neededHeight(world: EditorWorld, template: Described, width: number): number | null {
  const picture = firstPictureSize(world, template);
  const own = loadedFamily(template.template)?.ownHeight?.(template.params, picture);
  if (own) return Math.round(width * own);
  const { layer } = presetOf(template)?.stage ?? {};
  return layer ? Math.round((width * layer.height) / layer.width) : null;
}

/** What a template was before a change of it; null where there was another one, or none. */
const itselfBefore = (after: Described, before: Described | null): Described | null =>
  before?.template === after.template && before.name === after.name ? before : null;

/** By how much a height may differ from the one that a template needs: layers lie on whole pixels. */
const ROUNDING = 1.5;

/** Whether a template is as high as it needs. */
export function isAsHighAsNeeded(world: EditorWorld, host: number, template: Described): boolean {
  const { width, height } = getEntityPixelSize(world, host);
  const needed = neededHeight(world, template, width);
  return needed !== null && Math.abs(height - needed) <= ROUNDING;
}

/** What is as high as its template needs stays so: a frame from its top on, a layer around its middle. */
export function fitHeight(
  world: EditorWorld,
  host: number,
  after: Described,
  before: Described | null,
  isFitted = before !== null && isAsHighAsNeeded(world, host, before),
): void {
  const { width, height } = getEntityPixelSize(world, host);
  const isOther = itselfBefore(after, before) === null;
  const next = neededHeight(world, after, width);
  if (!isFitted && !(isOther && next)) return;
  const usual = presetOf(after)?.frame ?? DEFAULT_TEMPLATE_SIZE;
  const wanted = next ?? Math.round((width * usual.height) / usual.width);
  if (Math.abs(wanted - height) < 0.5) return;
  const { Position } = world.components;
  if (isTemplateLayer(world, host)) {
    const y = Math.round(Position.y[host] - (wanted - height) / 2);
    setComponent(world, host, Position, { x: Position.x[host], y });
  }
  resizeEntity(world, host, { width, height: wanted });
}

/** Moves the playhead where a person sees what they chose: not past its end, nor where its loop begins empty. */
export function showChosen(
  world: EditorWorld,
  { beginsEmpty, loopSec }: TemplateFamily,
  params: TemplateParams,
): void {
  const { scene } = world.selection;
  if (scene === null) return;
  const length = loopSec(params) * world.frameRate;
  const now = world.components.Computed.localTime[scene] ?? 0;
  if (now > 0 && now < length) return;
  if (beginsEmpty?.(params)) setTimelinePlayhead(world, Math.round(length / 2));
  else if (now > 0) setTimelinePlayhead(world, 0);
}

export const BLACK: BackgroundSpec = { kind: "color", color: "#000000" };

/** Whether what a template shows has a shape of its own. */
export function isTemplateCutOut(world: EditorWorld, host: number): boolean {
  const template = currentTemplate(world, host);
  return (template && FAMILIES.get(template.template)?.isCutOut?.(template.params)) ?? false;
}

/** What a template wants to lie behind it; null for nothing. A frame without any wish is black. */
export function wantedBackground(
  world: EditorWorld,
  host: number,
  template: Described,
  isPlaced = true,
): BackgroundSpec | null {
  const family = FAMILIES.get(template.template);
  const { params } = template;
  if (family?.isCutOut?.(params)) return null;
  // Once it is placed, its parameters name none any more: it became a fill.
  const own = family?.backgroundOf?.(
    isPlaced ? { ...family.defaults, ...presetOf(template)?.params } : params,
  );
  if (own) return own;
  if (typeof params.fadeBg === "string" && params.fadeBg) return { kind: "color", color: params.fadeBg };
  return hostKind(world, host) === "scene" ? BLACK : null;
}

/** Whether nothing lies behind a layer but what is described. */
export function hasOnlyBackground(world: EditorWorld, layer: number, spec: BackgroundSpec | null): boolean {
  const [fill, ...others] = listBackgroundFills(world, layer);
  if (fill === undefined || spec === null) return fill === undefined && spec === null;
  return !others.length && fillMatchesBackground(world, layer, fill, spec);
}

/** Brings the background of a template, unless the person chose another one for the template before. */
function fitBackground(world: EditorWorld, host: number, after: Described, before: Described | null): void {
  const isItself = itselfBefore(after, before) !== null;
  const wanted = wantedBackground(world, host, after, isItself);
  const former = before && wantedBackground(world, host, before);
  const gradient = isItself ? null : ownGradient(after.params);
  const formerGradient = before && !isItself ? ownGradient(before.params) : null;
  if (before && !gradient && !formerGradient && JSON.stringify(wanted) === JSON.stringify(former)) return;
  const isAsBefore = formerGradient
    ? showsGradient(world, host, formerGradient)
    : hasOnlyBackground(world, host, former);
  if (before && !isAsBefore) return;
  if (gradient) layGradient(world, host, gradient);
  else if (!hasOnlyBackground(world, host, wanted)) replaceBackgroundFills(world, host, wanted);
}

/**
 * Lets everything around a template follow it, inside the step that changes it. `before` is what it was until then, and
 * null when it is placed.
 */
export function followTemplate(
  world: EditorWorld,
  host: number,
  after: Described,
  before: Described | null,
): void {
  const family = FAMILIES.get(after.template);
  const layer = getTemplateDrawingSurface(world, host);
  if (!family) return;
  const former = itselfBefore(after, before);
  fitBackground(world, host, after, before);
  fitHeight(world, host, after, before);
  if (layer !== null && !former) {
    removeKeyframes(world, layer);
    placeKeyframes(world, layer, after);
  } else if (layer !== null && former) {
    const [was, is] = [former, after].map(({ params }) => JSON.stringify(params.paramTracks));
    if (was !== is) writeParamTracksToEntities(world, layer, after);
  }
  if (!former) layOutClips(world, host, after);
  followSound(world, host, family, after, former);
  const seconds = family.loopSec(after.params);
  const formerSeconds = former && family.loopSec(former.params);
  const isFree = layer === host && !isWholeFrame(world, host, before);
  // Such a clip belongs to the film that it is in: another template keeps to it.
  const isLengthKept =
    formerSeconds === null
      ? isFree || (before !== null && beginsFilm(world, host))
      : lengthOf(seconds) === lengthOf(formerSeconds) || (isFree && hasOwnLength(world, host, formerSeconds));
  if (!isLengthKept) setTemplateLength(world, host, seconds);
}
