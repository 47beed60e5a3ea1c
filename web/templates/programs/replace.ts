import { selectInStep } from "@engine/clips";
import { importMediaAsset } from "@engine/media/import";
import { fillWithAsset, listBackgroundFills, replaceBackgroundFills } from "@engine/paints";
import { type EditorWorld, PaintKind, parentOf, setComponent } from "@engine/world/core";
import type { TemplateFamily, TemplatePreset } from "../registry/family";
import { readSlotTrims, writeSlotTrims } from "../slots/edits";
import { isSampleCardPath } from "../slots/sample-cards";
import { slotsOf, withSlots } from "../slots/slots";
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

/** Films that were cut on the timeline play from their first to their last moment where that can't be done. */
function withPlainTrims(params: TemplateSettings["params"], count: number) {
  const trims = readSlotTrims(params, count).map((trim) => {
    const { segments, ...plain } = trim ?? {};
    return segments ? { ...plain, in: segments[0].in, out: segments.at(-1)!.out } : trim;
  });
  return writeSlotTrims(params, trims);
}

/** A template as it would be had it been placed with the pictures of another one, and what was set for them. */
function inPlaceOf(
  world: EditorWorld,
  former: TemplateSettings,
  family: TemplateFamily,
  { name, params }: Chosen,
): TemplateSettings {
  const slots = former.images.every(isSampleCardPath) ? [] : slotsOf(former);
  const filled = withSlots({ params }, slots);
  const cut = family.split ? filled.params : withPlainTrims(filled.params, filled.images.length);
  const kept = family.id === former.template && family.keepOwn;
  const own = kept ? kept(cut, former.params, presetOf(former)?.params) : cut;
  return {
    ...former,
    ...filled,
    params: withWholeFrames(world, withMedia(world, family, own, filled.images)),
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
    stage ? importMediaAsset(world, await stage.backdrop()) : null;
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
