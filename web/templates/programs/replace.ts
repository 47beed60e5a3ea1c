import { selectInStep } from "@document/clips";
import { fillWithAsset, listBackgroundFills, replaceBackgroundFills } from "@document/paints";
import { type EditorWorld, PaintKind, parentOf, setComponent } from "@document/world/core";
import type { TemplateParams } from "@document/world/templates";
import { importMediaAsset } from "@picture/media/import";
import { FAMILIES } from "../families/index";
import type { TemplateFamily, TemplatePreset } from "../registry/family";
import { readSlotTrims, writeSlotTrims } from "../slots/edits";
import { isSampleCardPath } from "../slots/sample-cards";
import { newSlot, slotsOf, withSlots } from "../slots/slots";
import { endOfStretches } from "../slots/timing";
import { OWN_FRAMES } from "./connections";
import { withWholeFrames } from "./keyed-params";
import { withMedia, withoutBackground } from "./media-params";
import { readTemplateHeader } from "./read";
import { showTemplates } from "./run";
import { scheduleTemplatePersist } from "./save";
import { currentTemplate, isWholeFrame, loadFamily, setTemplate } from "./settings";
import { fillFrame, standInFrame } from "./shots";
import { getTemplateDrawingSurface, hostKind } from "./surfaces";
import {
  BLACK,
  beginsFilm,
  followTemplate,
  hasOnlyBackground,
  presetOf,
  showChosen,
  wantedBackground,
} from "./surroundings";
import type { TemplateSettings } from "./text";
import { TEMPLATE_CODEGEN_VERSION } from "./version";

type Chosen = Pick<TemplatePreset, "name" | "params" | "stage">;

/** What is left of a template whose program can't be read: another one can still take its place. */
const lostTemplate = (world: EditorWorld, host: number): TemplateSettings => ({
  template: "",
  name: world.components.Name[host] ?? "",
  params: {},
  images: [],
});

/** Films that were cut when each repeat was still a stretch of its own have one run of them. */
function withOneRun(params: TemplateSettings["params"], count: number) {
  const trims = readSlotTrims(params, count).map((trim) => {
    const { segments = [] } = trim ?? {};
    const again = segments.findIndex(
      (part, at) =>
        at > 0 && part.in === segments[0].in && part.at <= endOfStretches(segments.slice(0, at)) + 1e-6,
    );
    return again > 0 ? { ...trim, segments: segments.slice(0, again), repeats: true } : trim;
  });
  return writeSlotTrims(params, trims);
}

/** What tells of a film waits here, with it, while it is in a template that has no use for that. */
const OF_FILM = "__velkOfFilm";

/** The parameters with what tells of the film that another template showed, too. */
function withFilm(
  params: TemplateParams,
  { ofFilm }: TemplateFamily,
  former: TemplateSettings,
  images: readonly string[],
): TemplateParams {
  const kept = FAMILIES.get(former.template)?.ofFilm;
  const tells = kept
    ? { image: former.images[0], params: kept.map((name) => [name, former.params[name]] as const) }
    : (former.params[OF_FILM] as { image?: unknown; params?: (readonly [string, unknown])[] } | undefined);
  if (!images[0] || tells?.image !== images[0] || !Array.isArray(tells.params)) return params;
  if (!ofFilm) return { ...params, [OF_FILM]: tells };
  const own = tells.params.filter(([name, value]) => ofFilm.includes(name) && value !== undefined);
  return { ...params, ...Object.fromEntries(own) };
}

/** The slots of another template for a new one: those that are only filled by hand stay empty, and stay behind so. */
function slotsFor(former: TemplateSettings, next: Pick<TemplateSettings, "template" | "params">) {
  const slots = former.images.every(isSampleCardPath) ? [] : slotsOf(former);
  const [had, has] = [former, next].map(
    ({ template, params }) => FAMILIES.get(template)?.slotByHand?.(params) ?? -1,
  );
  if (had >= 0 && has < 0) return slots.filter(({ image }, at) => image || at !== had);
  return had < 0 && has >= 0 && slots.length > has ? slots.toSpliced(has, 0, newSlot("")) : slots;
}

/** A template as it would be had it been placed with the pictures of another one, and what was set for them. */
function inPlaceOf(
  world: EditorWorld,
  former: TemplateSettings,
  family: TemplateFamily,
  { name, params }: Chosen,
): TemplateSettings {
  const filled = withSlots({ params }, slotsFor(former, { template: family.id, params }));
  const cut = withOneRun(filled.params, filled.images.length);
  const kept = family.id === former.template && family.keepOwn;
  const mine = kept ? kept(cut, former.params, presetOf(former)?.params) : cut;
  const filmed = withFilm(mine, family, former, filled.images);
  const own = former.params[OWN_FRAMES];
  const all = own === undefined ? filmed : { ...filmed, [OWN_FRAMES]: own };
  return {
    ...former,
    ...filled,
    params: withWholeFrames(world, withMedia(world, family, all, filled.images)),
    template: family.id,
    name,
    version: TEMPLATE_CODEGEN_VERSION,
  };
}

/** Makes another template of one, which keeps its photos and films. It is one undo step. */
export async function replaceTemplate(
  world: EditorWorld,
  host: number,
  family: TemplateFamily,
  chosen: Chosen,
): Promise<void> {
  await loadFamily(family);
  const stagePicture = async (stage: Chosen["stage"]) =>
    stage ? importMediaAsset(world, await stage.backdrop(), { velkStarter: true }) : null;
  const read = async () =>
    currentTemplate(world, host) ??
    (await readTemplateHeader(world, host).catch(() => lostTemplate(world, host)));
  const isInFrame = hostKind(world, host) === "scene" || isWholeFrame(world, host);
  const formerPicture = isInFrame ? await stagePicture(presetOf(await read())?.stage) : null;
  const picture = isInFrame ? await stagePicture(chosen.stage) : null;
  await world.history.whenFree();
  const before = await read();
  const next = inPlaceOf(world, before, family, chosen);
  const kind = hostKind(world, host);
  if (kind === null) return;
  const { AssetId, MountScript, Name, Paint } = world.components;
  const isOn = (frame: number | null, picture: { id: string } | null) => {
    const [fill, ...others] = frame === null ? [] : listBackgroundFills(world, frame);
    return (
      picture !== null && !others.length && Paint[fill] === PaintKind.IMAGE && AssetId[fill] === picture.id
    );
  };
  const around = parentOf(world, host);
  // A dock that somebody put into a frame of their own stays a layer of it.
  const frame =
    kind === "scene" ? host : isWholeFrame(world, host) && isOn(around, formerPicture) ? around : null;
  const label = "Change template";
  world.history.transaction(label, () => {
    const stored = { ...next, params: withoutBackground(family, next.params) };
    // Undone, one that couldn't be read is so again.
    if (!before.template) setComponent(world, host, MountScript, { scriptAssetId: "" });
    setTemplate(world, host, stored);
    const surface = getTemplateDrawingSurface(world, host);
    // A name of the person's own stays, and that of a film of which the template is only the first clip.
    const film = beginsFilm(world, host) ? host : null;
    const named = [host, surface ?? host, frame ?? host].filter(
      (eid) => eid !== film && Name[eid] === before.name,
    );
    if (next.name !== before.name) for (const eid of named) setComponent(world, eid, Name, next.name);
    let place = host;
    if (frame !== null) {
      const isFormer = isOn(frame, formerPicture);
      const isPlain = isFormer || hasOnlyBackground(world, frame, wantedBackground(world, frame, before));
      if (isFormer) replaceBackgroundFills(world, frame, BLACK);
      if (chosen.stage && surface !== null) {
        if (kind === "scene") place = standInFrame(world, frame, chosen.stage.layer);
        if (isPlain && picture) {
          replaceBackgroundFills(world, frame, BLACK);
          fillWithAsset(world, frame, listBackgroundFills(world, frame)[0], picture);
        }
      } else if (kind === "layer") place = fillFrame(world, host, frame);
    }
    followTemplate(world, place, next, before);
    if (frame !== null) selectInStep(world, [frame]);
  });
  scheduleTemplatePersist(world);
  await showTemplates(world);
  if (frame !== null && frame === world.selection.scene) showChosen(world, family, next.params);
}
