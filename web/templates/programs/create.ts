import { createScene, findFreeSpot } from "@canvas/tools";
import { addNewLayer, playheadIn, selectInStep } from "@document/clips";
import { getEntityPixelSize } from "@document/commands";
import { fillWithAsset } from "@document/paints";
import {
  activateScene,
  appendChild,
  ConstraintMode,
  createEntity,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  PaintKind,
  setComponent,
} from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import type { TemplateHostKind } from "@document/world/templates";
import { clamp, type Size } from "@ground/basics";
import { importMediaAsset, saveScriptAsset } from "@picture/media/import";
import { nanoid } from "nanoid";
import type { TemplateFamily, TemplatePreset } from "../registry/family";
import { showClips } from "./clips";
import { withWholeFrames } from "./keyed-params";
import { withMedia, withoutBackground } from "./media-params";
import { showTemplates } from "./run";
import { loadFamily, setTemplate } from "./settings";
import { DEFAULT_TEMPLATE_SIZE, followTemplate, lengthOf, neededHeight, showChosen } from "./surroundings";
import { generateTemplateProgram } from "./text";
import { TEMPLATE_CODEGEN_VERSION } from "./version";

const FRAME_GAP = 100;
/** A template fills its frame, also once that is resized. */
const STRETCHED = { horizontal: ConstraintMode.STRETCH, vertical: ConstraintMode.STRETCH };

export interface PlaceOptions {
  /** Assets of the project for its slots. */
  images?: readonly string[];
  size?: Size;
  /** Its top left corner; else it finds a free place. */
  position?: { x: number; y: number };
}

export interface LayerOptions extends PlaceOptions {
  /** The frame of its parent at which its time begins. Without it, it is seen at the playhead. */
  startFrames?: number;
  /** The part of its own time that plays; else one loop. */
  trim?: { start: number; end: number };
  /** Makes it as small, and brings it as far in, as it takes to see all of it. */
  isWhollySeen?: boolean;
}

type Preset = Pick<TemplatePreset, "slug" | "name" | "params" | "frame" | "stage">;

/** Stores the program of a new template; answers what gives it to the entity that it belongs to. */
async function writeNew(
  world: EditorWorld,
  family: TemplateFamily,
  { slug, name, params }: Preset,
  { images = [], host, startFrames, ...size }: Size & LayerOptions & { host: TemplateHostKind },
) {
  const key = `velk:${slug}-${nanoid(6)}`;
  const loopSec = family.loopSec(params);
  const { width, height } = size;
  const settings = {
    template: family.id,
    name,
    params: withoutBackground(family, params),
    images,
    version: TEMPLATE_CODEGEN_VERSION,
  };
  const text = generateTemplateProgram({ ...settings, width, height, host }, { key, loopSec, startFrames });
  const { id: scriptAssetId } = await saveScriptAsset(world, text);
  const { Key, MountPath, MountScript } = world.components;
  const mount = (entity: number) => {
    const mountId = nanoid();
    setTemplate(world, entity, settings, scriptAssetId);
    setComponent(world, entity, Key, key);
    setComponent(world, entity, MountPath, { mountId, path: "0" });
    setComponent(world, entity, MountScript, { mountId, scriptAssetId });
    return mountId;
  };
  return { key, mount };
}

/** A preset with what its pictures mean for it. */
async function prepare(
  world: EditorWorld,
  family: TemplateFamily,
  preset: Preset,
  { images = [] }: PlaceOptions,
) {
  await loadFamily(family);
  const params = withWholeFrames(world, withMedia(world, family, preset.params, images));
  return { ...preset, params, images, template: family.id };
}

/** A size with the height that a template needs. */
const fitted = (
  world: EditorWorld,
  template: Parameters<typeof neededHeight>[1],
  { width, height }: Size,
) => ({
  width,
  height: neededHeight(world, template, width) ?? height,
});

/** Makes a rectangle that a template draws into. */
function createSurface(world: EditorWorld, size: Size, name: string) {
  const { Geometry, Name, Paint } = world.components;
  const surface = createEntity(world);
  setComponent(world, surface, Geometry, GeometryKind.RECT);
  setComponent(world, surface, Name, name);
  const fill = createEntity(world);
  setComponent(world, fill, Paint, PaintKind.SURFACE);
  appendChild(world, fill, surface);
  resizeEntity(world, surface, size);
  return surface;
}

function createFrame(world: EditorWorld, size: Size, name: string, position: PlaceOptions["position"]) {
  const middle = position ? null : findFreeSpot(world, size.width, size.height, FRAME_GAP);
  const corner = position ?? { x: middle!.x - size.width / 2, y: middle!.y - size.height / 2 };
  return createScene(world, { ...corner, ...size, name });
}

/** Places a template that is only a part of its frame, with the picture that belongs behind it. */
async function placeOnStage(
  world: EditorWorld,
  family: TemplateFamily,
  chosen: Preset,
  { layer, backdrop }: NonNullable<Preset["stage"]>,
  options: PlaceOptions,
): Promise<number> {
  const { size = chosen.frame ?? DEFAULT_TEMPLATE_SIZE, position } = options;
  const template = await prepare(world, family, chosen, options);
  const [{ mount }, picture] = await Promise.all([
    writeNew(world, family, template, { ...layer, images: template.images, host: "layer", startFrames: 0 }),
    backdrop().then((file) => importMediaAsset(world, file, { velkStarter: true })),
  ]);
  await world.history.whenFree();
  const { Position, Trim } = world.components;
  const trim = { start: 0, end: lengthOf(family.loopSec(template.params)) };
  const frame = world.history.transaction("Place template", () => {
    const host = createFrame(world, size, template.name, position);
    const [fill] = world.components.Cache.fills[host] ?? [];
    if (fill !== undefined) fillWithAsset(world, host, fill, picture);
    const surface = createSurface(world, layer, template.name);
    appendChild(world, surface, host);
    setComponent(world, surface, Position, {
      x: layer.x ?? Math.round((size.width - layer.width) / 2),
      y: layer.y ?? Math.round((size.height - layer.height) / 2),
    });
    setComponent(world, surface, Trim, trim);
    setComponent(world, host, Trim, trim);
    mount(surface);
    followTemplate(world, surface, template, null);
    selectInStep(world, [host]);
    return host;
  });
  activateScene(world, frame);
  await showTemplates(world);
  return frame;
}

/** A template whose program is stored: `place` makes what shows it, within a step. */
export interface ReadyTemplate {
  key: string;
  place(): number;
}

/** Has a template ready that stands in a frame of its own. */
export async function readyFrame(
  world: EditorWorld,
  family: TemplateFamily,
  chosen: Preset,
  options: PlaceOptions = {},
): Promise<ReadyTemplate> {
  const template = await prepare(world, family, chosen, options);
  const { images } = template;
  const size = fitted(world, template, options.size ?? chosen.frame ?? DEFAULT_TEMPLATE_SIZE);
  const { key, mount } = await writeNew(world, family, template, { ...size, images, host: "scene" });
  const { Constraint, MountPath } = world.components;
  const place = () => {
    const host = createFrame(world, size, template.name, options.position);
    const surface = createSurface(world, size, template.name);
    appendChild(world, surface, host);
    setComponent(world, surface, Constraint, STRETCHED);
    const mountId = mount(host);
    setComponent(world, surface, MountPath, { mountId, path: "1" });
    followTemplate(world, host, template, null);
    return host;
  };
  return { key, place };
}

/** Shows what was just placed, and goes on with it. */
export async function showPlaced(world: EditorWorld, frame: number): Promise<number> {
  activateScene(world, frame);
  await showTemplates(world);
  showClips(world);
  return frame;
}

/** Places a template in a frame of its own, which becomes the active one. */
export async function mountTemplatePreset(
  world: EditorWorld,
  family: TemplateFamily,
  chosen: Preset,
  options: PlaceOptions = {},
): Promise<number> {
  if (chosen.stage) return placeOnStage(world, family, chosen, chosen.stage, options);
  const { place } = await readyFrame(world, family, chosen, options);
  const frame = world.history.transaction("Place template", () => {
    const host = place();
    selectInStep(world, [host]);
    return host;
  });
  await showPlaced(world, frame);
  showChosen(world, family, chosen.params);
  return frame;
}

/** Has a template ready to be a layer of a frame, before all that is there. */
export async function readyLayer(
  world: EditorWorld,
  family: TemplateFamily,
  chosen: Preset,
  options: LayerOptions & { size: Size },
): Promise<(frame: number) => number> {
  const { startFrames = 0 } = options;
  const template = await prepare(world, family, chosen, options);
  const size = fitted(world, template, options.size);
  const length = lengthOf(family.loopSec(template.params));
  const { mount } = await writeNew(world, family, template, {
    ...options,
    ...size,
    images: template.images,
    startFrames,
    host: "layer",
  });
  const { Trim } = world.components;
  return (frame) => {
    const added = createSurface(world, size, template.name);
    addNewLayer(world, added, frame, { begin: Math.max(0, startFrames), position: options.position });
    const { start, end } = options.trim ?? { start: 0, end: length };
    const from = Math.max(0, Math.round(start));
    setComponent(world, added, Trim, { start: from, end: Math.max(from + 1, Math.round(end)) });
    mount(added);
    followTemplate(world, added, template, null);
    return added;
  };
}

/** Brings a box into a room: smaller where it is too large, and nearer to the middle where it would stick out. */
function fitInto(room: Size, { x, y, width, height }: Size & { x: number; y: number }) {
  const scale = Math.min(1, room.width / width, room.height / height);
  const size = { width: Math.round(width * scale), height: Math.round(height * scale) };
  const within = (middle: number, side: number, limit: number) => clamp(middle - side / 2, 0, limit - side);
  const position = {
    x: within(x + width / 2, size.width, room.width),
    y: within(y + height / 2, size.height, room.height),
  };
  return { size, position };
}

/** Adds a template to a frame as a layer. */
export async function addTemplateLayer(
  world: EditorWorld,
  frame: number,
  family: TemplateFamily,
  chosen: Preset,
  options: LayerOptions = {},
): Promise<number | null> {
  const room = getEntityPixelSize(world, frame);
  const template = await prepare(world, family, chosen, options);
  const size = fitted(world, template, options.size ?? room);
  const box = options.isWhollySeen
    ? fitInto(room, { ...(options.position ?? { x: 0, y: 0 }), ...size })
    : { size };
  const startFrames = options.startFrames ?? playheadIn(world, frame);
  const place = await readyLayer(world, family, chosen, { ...options, ...box, startFrames });
  await world.history.whenFree();
  if (hasComponent(world, frame, world.components.Deleted)) return null;
  const layer = world.history.transaction("Add template layer", () => {
    const added = place(frame);
    selectInStep(world, [added]);
    return added;
  });
  await showTemplates(world);
  return layer;
}
