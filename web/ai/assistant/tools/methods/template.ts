import {
  ensureEntityKey,
  findEntityByKey,
  frameReference,
  getEntityPixelSize,
  referencedFrameKey,
} from "@document/commands";
import { listBackgroundFills, replaceBackgroundFills } from "@document/paints";
import {
  type EditorWorld,
  hasComponent,
  isLive,
  parentOf,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import {
  type BackgroundSpec,
  type TemplateHostKind,
  type TemplateParams,
  templates,
} from "@document/world/templates";
import { FAMILIES } from "@templates/families/index";
import {
  canConnectScene,
  DEFAULT_TEMPLATE_SIZE,
  editTemplate,
  isSlotMedia,
  mountTemplatePreset,
  type PlaceOptions,
  reaches,
  readyFrame,
  readyLayer,
} from "@templates/programs";
import { readTemplateHeader } from "@templates/programs/read";
import { currentTemplate, loadFamily } from "@templates/programs/settings";
import type { TemplateFamily, TemplatePreset } from "@templates/registry/family";
import { refillSlots, slotsOf, withSlots } from "@templates/slots/slots";
import { colorToHex, quoted, velkParseColor } from "../protocol/arguments";
import type { ToolCall } from "../protocol/call";
import { openFirstFrame, requireFrame, requireLiveEntity } from "./entities";
import { findFamilies } from "./families";
import { rememberPerson } from "./selection";
import { readTemplateSettings } from "./template-params";
import { solidFillOf } from "./tree";

const hostKind = (world: EditorWorld, eid: number): TemplateHostKind | null => templates.hostKind(world, eid);

/** The template that an entity is, or lies directly in; null for neither. */
function templateAround(world: EditorWorld, eid: number): number | null {
  if (hostKind(world, eid) !== null) return eid;
  const parent = parentOf(world, eid);
  return parent !== null && hostKind(world, parent) !== null ? parent : null;
}

export function requireTemplate(world: EditorWorld, value: unknown, name: string): number {
  const eid = requireLiveEntity(world, value, name);
  const host = templateAround(world, eid);
  if (host !== null) return host;
  // The frame on which it was placed stands for it, as in get_project.
  const inside = stackingOrderOf(world, eid).filter((layer) => hostKind(world, layer) !== null);
  if (inside.length === 1) return inside[0]!;
  const which = inside.length ? `: it holds the templates ${inside.join(", ")}` : " (nor inside one)";
  throw new Error(`${eid} is not a template${which}`);
}

/** What is shown in a template, once its program was read. */
const readTemplate = async (world: EditorWorld, host: number) =>
  currentTemplate(world, host) ?? (await readTemplateHeader(world, host));

/** The family and preset of a template; null for anything else, and for one that can't be read. */
export async function velkAiTemplateLabel(
  world: EditorWorld,
  eid: number,
): Promise<{ family: string; preset: string } | null> {
  if (hostKind(world, eid) === null) return null;
  const template = await readTemplate(world, eid).catch(() => null);
  return template && { family: template.template, preset: template.name };
}

/** The frames of the project that are among the pictures of a template. */
export const framesShownIn = (world: EditorWorld, images: readonly string[]): number[] =>
  images.flatMap((image) => {
    const key = referencedFrameKey(image);
    return (key === null ? null : findEntityByKey(world, key)) ?? [];
  });

export async function describeTemplate(world: EditorWorld, host: number) {
  const { template: family, name: preset, params, images } = await readTemplate(world, host);
  return {
    eid: host,
    key: world.components.Key[host] ?? null,
    family,
    preset,
    host: hostKind(world, host) ?? "scene",
    ...getEntityPixelSize(world, host),
    ground: groundOf(world, host),
    params: { ...FAMILIES.get(family)?.defaults, ...params },
    images,
  };
}

// What lies behind it

/** The colour on which a template's pictures stand; "none" where what lies below is seen. */
const groundOf = (world: EditorWorld, host: number): string =>
  listBackgroundFills(world, host).length ? (solidFillOf(world, host) ?? "a picture or gradient") : "none";

/** A ground as it is asked for: a colour, or null for none. */
function readGround(value: unknown): string | null | undefined {
  if (value === undefined) return undefined;
  return value === "none" ? null : colorToHex(velkParseColor(value));
}

function layGround(world: EditorWorld, host: number, color: string | null): void {
  const spec: BackgroundSpec | null = color === null ? null : { kind: "color", color };
  if (groundOf(world, host) !== (color ?? "none")) replaceBackgroundFills(world, host, spec);
}

/** Cards that fade with the distance go into what is behind them. */
const fadingInto = (family: TemplateFamily, ground: string | null | undefined): TemplateParams =>
  ground && "fadeBg" in family.defaults ? { fadeBg: ground } : {};

// Pictures

const MOST_IMAGES = 200;
const KEY_TEXT = /^velk:(frame-|copy-|[a-z0-9-]+-[\w-]{6}$)/;

/**
 * The reference by which templates show a frame. Asking for it is no step to undo, so whoever shows the frame notes
 * with `keepKeys` that it had a key.
 */
export function referenceTo(world: EditorWorld, frame: number): string {
  let key = "";
  world.history.untrack(() => {
    key = ensureEntityKey(world, frame);
  });
  return frameReference(key);
}

const frameOf = (world: EditorWorld, image: string): number | null => {
  const key = referencedFrameKey(image);
  return key === null ? null : findEntityByKey(world, key);
};

/** Makes the keys of frames a part of the open step that shows them: a redo has to find them, too. */
export function keepKeys(world: EditorWorld, images: readonly string[]): void {
  for (const image of images) {
    const frame = frameOf(world, image);
    if (frame !== null) setComponent(world, frame, world.components.Key, referencedFrameKey(image)!);
  }
}

/** The reference of a picture: of a project's file, or of a frame that is shown live. */
function resolveCardImage(world: EditorWorld, image: unknown): string {
  if (typeof image === "number") {
    if (!isLive(world, image) || !hasComponent(world, image, world.components.Position))
      throw new Error(`images: no frame ${image}`);
    return referenceTo(world, image);
  }
  const text = String(image);
  const reference = KEY_TEXT.test(text) ? frameReference(text) : text;
  const isThere =
    referencedFrameKey(reference) === null ? isSlotMedia(world, text) : frameOf(world, reference) !== null;
  if (!isThere) throw new Error(`images: no picture, video or frame ${quoted(image)} — see list_media`);
  return reference;
}

/** The pictures for a template's slots: media of the project, or frames that are shown live, by id or reference. */
export function imageRefs(world: EditorWorld, images: readonly unknown[]): string[] {
  if (images.length > MOST_IMAGES) throw new Error(`images: give at most ${MOST_IMAGES}`);
  return images.map((image) => resolveCardImage(world, image));
}

/** Frames that a template would show itself in. */
function refuseCircles(
  world: EditorWorld,
  images: readonly string[],
  canShow: (frame: number) => boolean,
): void {
  for (const image of images) {
    const frame = frameOf(world, image);
    if (frame !== null && !canShow(frame))
      throw new Error(
        `images: ${frame} can't be shown here — it shows this template, or lies in another frame`,
      );
  }
}

// Changing

export interface TemplateChange {
  params?: Record<string, unknown>;
  images?: readonly unknown[];
  /** The colour behind it, or "none". */
  ground?: unknown;
}

/** Changes settings and pictures of a template as its panel does. Whether anything is different now. */
export async function setTemplate(
  world: EditorWorld,
  call: ToolCall,
  host: number,
  label: string,
  { params = {}, images, ground: askedGround }: TemplateChange,
): Promise<boolean> {
  const ground = readGround(askedGround);
  const { template } = await readTemplate(world, host);
  const family = FAMILIES.get(template);
  if (!family) throw new Error("This template is of a newer version of Velk");
  const contents = await loadFamily(family);
  return call.edit(label, () => {
    requireLiveEntity(world, host, "frame_id");
    const references = images && imageRefs(world, images);
    if (references) {
      refuseCircles(world, references, (shown) => canConnectScene(world, host, shown));
      keepKeys(world, references);
    }
    const isChanged = editTemplate(world, host, label, (shown) => {
      const own = readTemplateSettings(family, contents, shown.params, params);
      const next = { ...shown.params, ...fadingInto(family, ground), ...own };
      if (!references) return { params: next };
      return withSlots({ params: next }, refillSlots(slotsOf(shown), references));
    });
    if (ground !== undefined) layGround(world, host, ground);
    return isChanged;
  });
}

// Placing

/** A preset of a family by its slug or name; the first one without either. */
async function choosePreset(family: unknown, slug: string | undefined) {
  const known = typeof family === "string" ? FAMILIES.get(family) : undefined;
  if (!known) {
    const near = findFamilies(String(family ?? "")).map(({ id }) => id);
    throw new Error(
      `No family ${quoted(family)} — ${near.length ? `did you mean ${near.join(" or ")}?` : "see list_templates"}`,
    );
  }
  const contents = await loadFamily(known);
  const { presets } = contents;
  const name = slug?.toLowerCase();
  const preset = slug
    ? presets.find((one) => one.slug === slug || one.name.toLowerCase() === name)
    : presets[0];
  if (!preset) {
    const slugs = presets.map((one) => one.slug).join(", ");
    throw new Error(`No preset ${quoted(slug)} in ${known.id} — presets: ${slugs}`);
  }
  return { family: known, contents, preset };
}

export interface NewTemplate extends TemplateChange {
  family: unknown;
  preset?: string;
  name?: string;
  /** With one side it keeps its proportions. */
  size?: { width?: number; height?: number };
  position?: { x?: number; y?: number };
}

function sizeOf(
  { stage, frame = DEFAULT_TEMPLATE_SIZE }: TemplatePreset,
  wanted: NewTemplate["size"],
  isLayer: boolean,
) {
  const usual = (isLayer && stage?.layer) || frame;
  const { width, height } = wanted ?? {};
  if (width === undefined && height === undefined) return isLayer ? usual : undefined;
  const ratio = usual.width / usual.height;
  return { width: width ?? Math.round(height! * ratio), height: height ?? Math.round(width! / ratio) };
}

async function prepare(
  world: EditorWorld,
  { family: id, preset: slug, params = {}, images = [], size, into }: NewTemplate & { into?: unknown },
  ground: string | null | undefined,
): Promise<{
  family: TemplateFamily;
  preset: TemplatePreset;
  options: PlaceOptions & { images: readonly string[] };
}> {
  const { family, contents, preset } = await choosePreset(id, slug);
  const settings: TemplateParams = readTemplateSettings(family, contents, preset.params, params);
  return {
    family,
    preset: { ...preset, params: { ...preset.params, ...fadingInto(family, ground), ...settings } },
    options: { images: imageRefs(world, images), size: sizeOf(preset, size, into !== undefined) },
  };
}

/** Places a template in a frame of its own. The person's view and open frame stay as they are. */
export async function placeTemplate(world: EditorWorld, call: ToolCall, wanted: NewTemplate) {
  const ground = readGround(wanted.ground);
  const { family, preset, options } = await prepare(world, wanted, ground);
  const finish = (frame: number) => {
    keepKeys(world, options.images);
    if (ground !== undefined) layGround(world, frame, ground);
    if (wanted.name) setComponent(world, frame, world.components.Name, wanted.name);
    return frame;
  };
  const { x, y } = wanted.position ?? {};
  if (x !== undefined || y !== undefined) options.position = { x: x ?? 0, y: y ?? 0 };
  let frame: number;
  if (preset.stage) {
    const giveBack = rememberPerson(world);
    const mount = () => mountTemplatePreset(world, family, preset, options);
    frame = await call.adopt("Place template", mount);
    giveBack(frame);
    await call.edit("place template", () => finish(frame));
  } else {
    const { place } = await readyFrame(world, family, preset, options);
    frame = await call.edit("place template", () => finish(place()));
    await templates.realizeMounts(world);
  }
  openFirstFrame(world, frame);
  return { frame, preset: preset.slug, ground: groundOf(world, frame) };
}

/** Places a template inside a frame, where it plays from a moment on. */
export async function placeShot(
  world: EditorWorld,
  call: ToolCall,
  {
    into,
    start = 0,
    duration,
    ...wanted
  }: NewTemplate & { into: unknown; start?: number; duration?: number },
) {
  const frame = requireFrame(world, into, "into_frame_id");
  // With a ground of its own it would hide what lies below it.
  const ground = readGround(wanted.ground) ?? null;
  const behind = ground ?? solidFillOf(world, frame);
  const { family, preset, options } = await prepare(world, { ...wanted, into }, behind);
  refuseCircles(world, options.images, (shown) => !reaches(world, shown, frame));
  const size = options.size!;
  const room = getEntityPixelSize(world, frame);
  const position = {
    x: wanted.position?.x ?? Math.round((room.width - size.width) / 2),
    y: wanted.position?.y ?? Math.round((room.height - size.height) / 2),
  };
  const place = await readyLayer(world, family, preset, {
    ...options,
    size,
    position,
    startFrames: start,
    ...(duration !== undefined && { trim: { start: 0, end: duration } }),
  });
  const layer = await call.edit("place template", () => {
    const added = place(requireFrame(world, into, "into_frame_id"));
    keepKeys(world, options.images);
    layGround(world, added, ground);
    if (wanted.name) setComponent(world, added, world.components.Name, wanted.name);
    return added;
  });
  await templates.realizeMounts(world);
  return { layer, preset: preset.slug, ground: groundOf(world, layer) };
}
