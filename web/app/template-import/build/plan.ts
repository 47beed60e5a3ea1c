/*
 * Builds one template of an import: its frame, either a reel of shots or a single scene, then
 * texts and logos, then sounds, and last the order of the layers. Files and fonts are awaited
 * first, and the layers of a scene, its overlays and its sounds are then made in synchronous
 * history transactions. `BuiltFrame` carries the result from step to step: the overlay step adds
 * to its `backdrops`, and the final arrangement reads them. A missing library file throws, and the
 * caller ties the error to the template.
 */
import { arrangeLayers } from "@document/clips";
import { loadFontWithTimeout, registerLibraryFont } from "@document/fonts";
import type { AssetRecord } from "@document/sources";
import { type EditorWorld, stackingOrderOf } from "@document/world/core";
import { type SlotTrim, type TemplateParams, templates } from "@document/world/templates";
import { setFrameExportSettings } from "@export/settings";
import { FAMILIES } from "@templates/families/index";
import { placeLayer, readyFrame } from "@templates/programs";
import { writeSlotCrops, writeSlotTrims } from "@templates/slots/edits";
import type {
  ImportAudioTrack,
  ImportBackground,
  ImportCard,
  ImportLogo,
  ImportText,
  V1ImportPlan,
} from "../read/record";
import { buildAudioLayers } from "./audio";
import { buildBackgroundLayers } from "./background";
import { convertCardCrop, convertCardTrim } from "./card-edits";
import { hasSize, type SizedAsset } from "./layers";
import { findFontFile, type ImportLibrary, type Puller, resolveLogoFile } from "./media";
import { buildLogoOverlay, buildTextOverlay } from "./overlays";
import { buildReelFrame } from "./reel";

interface Building {
  world: EditorWorld;
  plan: V1ImportPlan;
  library: ImportLibrary;
  /**
   * Shared by the templates of one project, so that the finished document can be checked against
   * everything that was pulled.
   */
  files: Puller;
  signal?: AbortSignal;
}

/** Mockups had a list of sounds of their own. */
const isMockupTemplate = ({ template }: V1ImportPlan): boolean =>
  template.kind === "mockup" || template.kind === "mockup-reel";

const usedAudioTracks = (plan: V1ImportPlan): V1ImportPlan["audio"] =>
  plan.audio.filter(({ surface }) => surface === (isMockupTemplate(plan) ? "mockup" : "main"));

/**
 * Filtering makes a new array, so sorting leaves the plan as it was. A plan without cards gives an
 * empty list.
 */
export const activeCards = ({ cards }: Pick<V1ImportPlan, "cards">): ImportCard[] =>
  (cards ?? []).filter(({ active }) => active).sort((a, b) => a.order - b.order);

interface PulledCard {
  card: ImportCard;
  asset: AssetRecord;
}

/**
 * Keeps the order of the active cards, which decides which image, crop and trim belong together
 * later.
 */
async function pullCards({ plan, library, files }: Building): Promise<PulledCard[]> {
  const pulled: PulledCard[] = [];
  for (const card of activeCards(plan)) {
    const row = library.byId.get(card.rowId);
    if (!row) throw new Error(`library row ${card.rowId} vanished between gate and pull`);
    pulled.push({ card, asset: await files.pull(row) });
  }
  return pulled;
}

/** Settings with what was cut off the cards. `skippedSec` is how far into their films they begin. */
function withCardEdits(params: TemplateParams, cards: readonly PulledCard[], skippedSec = 0): TemplateParams {
  // One entry for each card, null where nothing is cut, so that the places still match the images.
  const crops = cards.map(({ card, asset: { width = 0, height = 0 } }) =>
    convertCardCrop(card.crop, { width, height }),
  );
  const trims = cards.map(({ card, asset }): SlotTrim | null => {
    const trim = convertCardTrim(card, asset.duration ?? null);
    // A card without a trim still gets an entry when its film begins later: null with 1.5 s
    // skipped becomes `{ from: 1.5 }`.
    return skippedSec > 0 ? { ...trim, from: skippedSec } : trim;
  });
  return writeSlotTrims(writeSlotCrops(params, crops), trims);
}

async function pullBackground(
  { library, files }: Building,
  background: ImportBackground,
): Promise<AssetRecord | null> {
  if (background.kind !== "media") return null;
  const row = library.byPath.get(background.key ?? "");
  if (!row)
    throw new Error("background media has no library file (the pre-check should have deferred this row)");
  return files.pull(row);
}

/**
 * What the later steps need to know of a frame, whichever way it was built.
 */
interface BuiltFrame {
  frame: number;
  loopFrames: number;
  /** What lies behind all else, the rearmost first. */
  backdrops: number[];
}

const solidColor = ({ background }: V1ImportPlan) => (background.kind === "solid" ? background.color : null);

async function buildReel(building: Building, position: { x: number; y: number }): Promise<BuiltFrame> {
  const { world, plan } = building;
  const { template, cards } = plan;
  if (template.kind !== "mockup-reel" || !cards)
    throw new Error("buildDocument called with a reel without cards");
  // Cards are pulled once for the whole reel, and the shots pick from them by row id; two shots
  // may show the same card.
  const pulled = await pullCards(building);
  const color = solidColor(plan) ?? "#000000";
  return buildReelFrame(
    world,
    template,
    { ...plan.frame, name: plan.name, color, position },
    async (shot) => {
      // Keeps the order in which the shot names its screens. Inactive cards were not pulled, so a
      // shot that names one fails here.
      const shown = shot.screenRowIds.map((id) => {
        const card = pulled.find(({ card }) => card.rowId === id);
        if (card) return card;
        throw new Error(`shot ${shot.index + 1} names screen row ${id}, which is not among the pulled cards`);
      });
      return {
        images: shown.map(({ asset }) => asset.id),
        params: withCardEdits(shot.params, shown, shot.screenOffsetSec),
        background: await pullBackground(building, shot.background),
      };
    },
  );
}

async function buildFrame(building: Building, position: { x: number; y: number }): Promise<BuiltFrame> {
  const { world, plan } = building;
  const { template, frame: size, name, background } = plan;
  const family = "params" in template ? FAMILIES.get(template.family) : undefined;
  // Comes before any file is pulled, so a template that can't be built brings nothing into the
  // project.
  if (!("params" in template) || !family)
    throw new Error("buildDocument called with a template the gate should have deferred");
  const cards = await pullCards(building);
  const behind = await pullBackground(building, background);
  const color = solidColor(plan);
  // A solid background also replaces the template's own `fadeBg`; the other kinds leave that
  // setting alone.
  const params = withCardEdits(color ? { ...template.params, fadeBg: color } : template.params, cards);
  const images = cards.map(({ asset }) => asset.id);
  // The slow part is awaited here, so that `place` can run inside the transaction without waiting.
  const { place } = await readyFrame(
    world,
    family,
    { slug: "import", name, params },
    { images, size, position },
  );
  return world.history.transaction("Import template", () => {
    const frame = place();
    // The loop is that of the surface on which the template draws, which may be another entity
    // than the frame. A missing length becomes 0, which the overlay step refuses.
    const surface = templates.getTemplateDrawingSurface(world, frame) ?? frame;
    const loopFrames = Math.round(world.components.Trim.end[surface] ?? 0);
    const span = { start: 0, length: loopFrames };
    const backdrops = buildBackgroundLayers(world, { frame, size, span }, background, behind);
    return { frame, loopFrames, backdrops };
  });
}

/** Has the fonts of the texts there before anything is measured. */
async function loadFonts({ world, plan, library }: Building): Promise<void> {
  const load = async ({ fontFamily: family, fontWeight: weight, customFont, content }: ImportText) => {
    if (!customFont) return loadFontWithTimeout(world, family, String(weight), false, content);
    // Family and weight must both match, or the text goes on without its font. A font that the
    // plan does have, but the library lacks, is an error instead.
    const file = plan.fonts.find((font) => font.family === family && font.weight === weight);
    // Its file is gone from the library, or never was there: another font takes its place.
    if (!file) return;
    const row = findFontFile(library, file);
    if (!row) throw new Error(`font file for “${family}” ${weight} is not in the library`);
    await registerLibraryFont(world, { family, weight, italic: false, key: row.path });
  };
  await Promise.all(plan.texts.map(load));
}

async function pullLogo({ library, files, signal }: Building, logo: ImportLogo) {
  const row = await resolveLogoFile(library, logo, signal);
  if (!row)
    throw new Error(`logo “${logo.name}” has no library file (the pre-check should have deferred this row)`);
  const asset = await files.pull(row);
  // `buildLogoOverlay` divides by the asset's width to find the height.
  if (!hasSize(asset)) throw new Error(`logo asset ${asset.id} has no pixel size`);
  return asset;
}

async function buildOverlayLayers(building: Building, built: BuiltFrame): Promise<void> {
  const { world, plan } = building;
  const { texts, logos, frame: size, template } = plan;
  if (!texts.length && !logos.length) return;
  if (built.loopFrames <= 0) throw new Error("mounted template has no loop length to place overlays against");
  await loadFonts(building);
  const assets: SizedAsset[] = [];
  // One after another on purpose: the first logo that lies in the template registers its file in
  // the library, and a later one with the same source finds it there rather than uploading it
  // again. The order also matches the indexes used below.
  for (const logo of logos) assets.push(await pullLogo(building, logo));
  const frame = { eid: built.frame, size, loopFrames: built.loopFrames };
  world.history.transaction("Import template", () => {
    const layers = [
      ...texts.map((text) => ({ overlay: text, layer: buildTextOverlay(world, frame, text) })),
      ...logos.map((logo, index) => ({
        overlay: logo,
        layer: buildLogoOverlay(world, frame, logo, assets[index]!, { index, count: logos.length }),
      })),
    ];
    const isBehind = ({ overlay }: (typeof layers)[number]) => overlay.placement === "back";
    // These come after the background layers in the list, so they stand in front of the background
    // but behind the template.
    built.backdrops.push(...layers.filter(isBehind).map(({ layer }) => layer));
    // In families without a middle, such an overlay stays where it is among the other layers.
    const hasMiddle = "family" in template && FAMILIES.get(template.family)?.space?.hasMiddle;
    for (const { overlay, layer } of hasMiddle ? layers : [])
      if (overlay.placement === "middle") placeLayer(world, layer, "middle");
  });
}

async function addSound({ world, plan, library, files }: Building, { frame, loopFrames }: BuiltFrame) {
  const tracks: [ImportAudioTrack, AssetRecord][] = [];
  for (const track of usedAudioTracks(plan)) {
    const row = library.byId.get(track.rowId);
    if (!row) throw new Error(`audio row ${track.rowId} vanished between gate and pull`);
    // The files are all here before the transaction opens, so a failed pull leaves no half of the
    // sounds in the frame.
    tracks.push([track, await files.pull(row)]);
  }
  world.history.transaction("Import template", () => buildAudioLayers(world, frame, loopFrames, tracks));
}

const USUAL_FPS = 30;

/** Builds one template as a frame of a project, with its files. Answers the frame. */
export async function buildTemplatePlan(
  building: Building,
  position: { x: number; y: number },
): Promise<number> {
  const { world, plan } = building;
  const build = plan.template.kind === "mockup-reel" ? buildReel : buildFrame;
  const built = await build(building, position);
  await buildOverlayLayers(building, built);
  await addSound(building, built);
  const { frame, backdrops } = built;
  // Read only now, when overlays and sounds are in the frame too. With backdrops 7 and 9 in a
  // stack of 3, 7, 4, 9 the new order is 7, 9, 3, 4: backdrops at the rear, the rest in the order
  // it had.
  const others = stackingOrderOf(world, frame).filter((layer) => !backdrops.includes(layer));
  world.history.transaction("Import template", () => arrangeLayers(world, frame, [...backdrops, ...others]));
  // The frame gets a setting of its own only when its rate differs from the usual one.
  if (plan.fps !== USUAL_FPS) setFrameExportSettings(world, frame, { videoFps: plan.fps });
  return frame;
}
