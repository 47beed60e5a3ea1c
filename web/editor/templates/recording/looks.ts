import { createPasteContext, resolvePastedAsset } from "@canvas/clipboard/media";
import { buildPortablePayload, type ClipboardAsset, mapTexts } from "@canvas/clipboard/payload";
import { isRecord } from "@contracts/values";
import { copyEntities } from "@document/clips/copies";
import { listBackgroundFills, orderBackgroundFills } from "@document/paints";
import { readAssetFile } from "@document/sources";
import { getRemoteMapping, remotesRevision } from "@document/store/projects";
import { deleteEntity, type EditorWorld, hasComponent } from "@document/world/core";
import { type EntityRow, instantiateEntityRows } from "@document/world/rows";
import type { TemplateParams } from "@document/world/templates";
import { renderLookPosterJpeg } from "@editor/canvas/scene-thumbnail";
import type { Size } from "@ground/basics";
import { createPreferenceList } from "@ground/settings";
import { importMediaAsset } from "@picture/media/import";
import { readParamTracks } from "@templates/draw/tracks";
import { DESIGN_SIDE } from "@templates/families/recording/layout";
import { screenrecShadows } from "@templates/families/recording/shadows";
import { editTemplate, paramsAtPlayhead } from "@templates/programs";
import { nanoid } from "nanoid";
import { createEffect, createRoot, on } from "solid-js";

/** How a person likes their recordings to look, kept for all their projects. */
export interface RecordingLook {
  id: string;
  name: string;
  createdAt: number;
  /** Parameters of the template; lengths are those in a frame whose shorter side is the usual one. */
  look: TemplateParams;
  /** What lies behind the screen, as it was stored in the project that it was made in. */
  fills: { root: number; records: EntityRow[] }[];
  assets: ClipboardAsset[];
  sourceProjectId: string;
  /** The recording that it was made for, as the address of an embedded JPEG picture. */
  poster?: string;
  /** New recordings begin with it. */
  forNew?: true;
}

const MAX_LOOK_PRESETS = 40;
const LOOK_PRESETS_BUDGET = 1_000_000;

function isLookPresetEntry(value: unknown): value is RecordingLook {
  if (!isRecord(value)) return false;
  const { id, name, createdAt, look, fills, assets, sourceProjectId } = value;
  const isFill = (fill: unknown) =>
    isRecord(fill) && typeof fill.root === "number" && Array.isArray(fill.records);
  return (
    typeof id === "string" &&
    id !== "" &&
    typeof name === "string" &&
    typeof createdAt === "number" &&
    isRecord(look) &&
    Array.isArray(fills) &&
    fills.every(isFill) &&
    Array.isArray(assets) &&
    typeof sourceProjectId === "string"
  );
}

const looks = createPreferenceList("recordingPresets", {
  isEntry: isLookPresetEntry,
});

/** The newest first. Reactive. */
export const recordingLooks = looks.value;

/** What makes the look of a recording, besides its background. */
const LOOK_KEYS = [
  "padding",
  "roundness",
  "cursorSize",
  "cursorSmoothing",
  "cursorTheme",
  "cursorTrail",
  "clickEffect",
  "clickBounce",
  "hideWhenIdle",
];

const sizeOf = ({ components: { Size } }: EditorWorld, frame: number): Size => ({
  width: Size.width[frame] || 1,
  height: Size.height[frame] || 1,
});

/** Shadows keep their proportions in frames of other sizes. */
function scaledShadows(params: TemplateParams, size: Size, scale: number) {
  const tenths = (length: number) => Math.round(length * scale * 10) / 10;
  return screenrecShadows(params, size).map((shadow) => ({
    ...shadow,
    x: tenths(shadow.x),
    y: tenths(shadow.y),
    blur: tenths(shadow.blur),
    spread: tenths(shadow.spread),
  }));
}

const unitOf = ({ width, height }: Size) => Math.min(width, height) / DESIGN_SIDE;

export function lookFromParams(params: TemplateParams, size: Size): TemplateParams {
  const entries = LOOK_KEYS.flatMap((key) => (params[key] === undefined ? [] : [[key, params[key]]]));
  return { ...Object.fromEntries(entries), shadows: scaledShadows(params, size, 1 / unitOf(size)) };
}

export const lookToParams = (look: TemplateParams, size: Size): TemplateParams => ({
  ...look,
  shadows: scaledShadows(look, { width: DESIGN_SIDE, height: DESIGN_SIDE }, unitOf(size)),
});

async function captureLookPoster(world: EditorWorld, frame: number): Promise<string | undefined> {
  try {
    const picture = await renderLookPosterJpeg(world, frame);
    if (!picture) return undefined;
    const bytes = new Uint8Array(await picture.arrayBuffer());
    return `data:image/jpeg;base64,${btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(""))}`;
  } catch (error) {
    console.warn("[velk] a preset has no picture", error);
    return undefined;
  }
}

// What lies behind a recording is kept with its look: the project that it came from may be deleted. Other devices have it from
// the account.
const KEPT_MEDIA = "velk-look-media";
const addressOf = ({ hash }: Pick<ClipboardAsset, "hash">) => `/look-media/${encodeURIComponent(hash)}`;

async function keepMedia(world: EditorWorld, assets: readonly ClipboardAsset[]): Promise<void> {
  try {
    const kept = await caches.open(KEPT_MEDIA);
    for (const asset of assets) {
      const known = world.assets.get(asset.id);
      if (known && !asset.inline) await kept.put(addressOf(asset), new Response(await readAssetFile(known)));
    }
  } catch (error) {
    console.warn("[velk] a preset's background is kept in its project alone", error);
  }
}

async function readKeptMedia(world: EditorWorld, asset: ClipboardAsset): Promise<string | null> {
  try {
    const answer = await (await caches.open(KEPT_MEDIA)).match(addressOf(asset));
    if (!answer) return null;
    const { hash, name, mimeType: type, lastModified } = asset;
    const file = new File([await answer.blob()], name, { type, lastModified });
    return (await importMediaAsset(world, file, { hash, name })).id;
  } catch (error) {
    console.warn("[velk] a preset's background can't be read", asset.name, error);
    return null;
  }
}

/** Lets go of what no look has behind the screen any more. */
async function forgetMedia(): Promise<void> {
  const needed = new Set(recordingLooks().flatMap(({ assets }) => assets.map(addressOf)));
  const kept = await caches.open(KEPT_MEDIA);
  for (const request of await kept.keys())
    if (!needed.has(new URL(request.url).pathname)) await kept.delete(request);
}

/**
 * Notes where the account has what lies behind kept looks, for the person's other devices: it often comes there only after
 * the look was saved. Answers whether all is known.
 */
export async function noteLookUploads(): Promise<boolean> {
  let isWhole = true;
  for (const { id, assets, sourceProjectId } of recordingLooks()) {
    const found = await Promise.all(
      assets.map(async (asset): Promise<ClipboardAsset> => {
        if (asset.remote) return asset;
        const known = await getRemoteMapping(sourceProjectId, asset.id);
        if (known?.sourceHash !== asset.hash) return asset;
        const { url, key, bytes, cloudBytes = bytes } = known;
        return { ...asset, remote: { url, key, bytes: cloudBytes } };
      }),
    );
    isWhole &&= found.every(({ remote }) => remote);
    const look = recordingLooks().find((one) => one.id === id);
    if (look && found.some((asset, at) => asset !== assets[at])) looks.put({ ...look, assets: found });
  }
  return isWhole;
}

/** Waits for the pictures of a look that are on their way to the account. */
function followUploads(): void {
  createRoot((stop) => {
    createEffect(
      on(remotesRevision, () => {
        noteLookUploads().then((isWhole) => isWhole && stop(), stop);
      }),
    );
  });
}

/** Keeps the look of a recording. Throws a sentence for the person when there is no room. */
export async function saveLookPreset(world: EditorWorld, frame: number): Promise<RecordingLook> {
  const list = recordingLooks();
  if (list.length >= MAX_LOOK_PRESETS)
    throw new Error(`You can keep up to ${MAX_LOOK_PRESETS} presets. Delete one to save another.`);
  const params = paramsAtPlayhead(world, frame);
  const fills = listBackgroundFills(world, frame).map((fill) => copyEntities(world, fill));
  const { entries, assets, sourceProjectId } = await buildPortablePayload(world, fills);
  const names = new Set(list.map(({ name }) => name));
  let number = 1;
  while (names.has(`Look ${number}`)) number++;
  const entry: RecordingLook = {
    id: nanoid(),
    name: `Look ${number}`,
    createdAt: Date.now(),
    look: lookFromParams(params, sizeOf(world, frame)),
    fills: entries,
    assets: assets.map(({ inline: _inline, ...asset }) => asset),
    sourceProjectId,
    poster: await captureLookPoster(world, frame),
  };
  const own = JSON.stringify(entry).length;
  if (own > LOOK_PRESETS_BUDGET / 2) throw new Error("This look is too large to save as a preset.");
  if (own + JSON.stringify(list).length > LOOK_PRESETS_BUDGET)
    throw new Error("Your presets are full. Delete one to save another.");
  await keepMedia(world, assets);
  looks.put(entry);
  if (entry.assets.some(({ remote }) => !remote)) followUploads();
  return entry;
}

export function renameLookPreset(id: string, text: string): void {
  const name = text.trim();
  const entry = recordingLooks().find((look) => look.id === id);
  if (!entry || !name || name === entry.name) return;
  looks.put({ ...entry, name });
}

export function deleteLookPreset(id: string): void {
  looks.remove(id);
  forgetMedia().catch((error) => console.warn("[velk] a preset's background is still kept", error));
}

/** The look with which new recordings begin. Reactive. */
export const presetForNewRecordings = (): RecordingLook | undefined =>
  recordingLooks().find(({ forNew }) => forNew);

export function setPresetForNewRecordings(id: string | null): void {
  for (const { forNew, ...look } of recordingLooks()) {
    if (look.id === id) looks.put({ ...look, forNew: true });
    else if (forNew) looks.put(look);
  }
}

/** Fetches what a kept look has behind the screen. `missing` names the pictures that can't be had here. */
async function prepareLookPresetBackground(
  world: EditorWorld,
  { fills, assets, sourceProjectId }: RecordingLook,
) {
  const source = { sourceProjectId };
  const context = createPasteContext(source);
  const ids = new Map<string, string>();
  const lost = new Map<string, string>();
  for (const asset of assets) {
    const id =
      (await resolvePastedAsset(world, source, asset, context)) ?? (await readKeptMedia(world, asset));
    if (id === null) lost.set(asset.id, asset.name);
    else ids.set(asset.id, id);
  }
  const isWhole = ({ records }: RecordingLook["fills"][number]) =>
    !records.some(({ AssetId }) => lost.has(String(AssetId)));
  return {
    missing: [...lost.values()],
    apply(frame: number): void {
      const shown = fills.filter(isWhole);
      // Without any of its own, what lies there already is better than nothing.
      if (fills.length && !shown.length) return;
      for (const fill of listBackgroundFills(world, frame)) deleteEntity(world, fill);
      const added = shown.flatMap(({ root, records }) => {
        const rows = mapTexts(records, (text) => ids.get(text) ?? text);
        return instantiateEntityRows(world, rows, new Map([[root, frame]])).get(root) ?? [];
      });
      orderBackgroundFills(world, frame, added);
    },
  };
}

/** Gives a recording a kept look, in one undo step. Answers the names of pictures that can't be had here. */
export async function applyRecordingLook(
  world: EditorWorld,
  frame: number,
  preset: RecordingLook,
): Promise<string[]> {
  const background = await prepareLookPresetBackground(world, preset);
  await world.history.whenFree();
  if (hasComponent(world, frame, world.components.Deleted)) return [];
  world.history.transaction("Apply preset", () => {
    editTemplate(world, frame, "Apply preset", ({ params }) => {
      const given = lookToParams(preset.look, sizeOf(world, frame));
      // Keyframes of what it sets would still show the old look.
      const left = Object.entries(readParamTracks(params)).filter(([key]) => !(key in given));
      const paramTracks = left.length ? Object.fromEntries(left) : undefined;
      return { params: { ...params, ...given, paramTracks, background: "none" } };
    });
    background.apply(frame);
  });
  return background.missing;
}
