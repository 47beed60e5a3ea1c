import { getEntityPixelSize } from "@document/commands";
import {
  childrenInOrder,
  type EditorWorld,
  hasComponent,
  parentOf,
  perWorld,
  setComponent,
} from "@document/world/core";
import { isTemplateLayer, type TemplateParams } from "@document/world/templates";
import { FAMILIES } from "../families/index";
import type { FamilyContents, TemplateFamily } from "../registry/family";
import { hostKind } from "./surfaces";
import { componentOf, settingsIn, type TemplateHeader, type TemplateSettings } from "./text";

// The settings of a placed template are a component of the entity that shows it, like any other value of a layer.

const records = perWorld(() => new Map<number, TemplateSettings>());
/** By the parameters of a component, which are others after each change. */
const read = new WeakMap<TemplateParams, ReturnType<typeof settingsIn>>();

function readStored(stored: TemplateParams): ReturnType<typeof settingsIn> {
  let settings = read.get(stored);
  if (!settings) read.set(stored, (settings = settingsIn(stored)));
  return settings;
}

/** What a template shows; null while its program is still being read. Each change makes it another record. */
export function currentTemplate(world: EditorWorld, mount: number): TemplateSettings | null {
  const { Template } = world.components;
  if (!hasComponent(world, mount, Template) || !Template.family[mount]) return null;
  const now: TemplateSettings = {
    template: Template.family[mount],
    name: Template.name[mount] ?? "",
    ...readStored(Template.params[mount] ?? NO_PARAMS),
    ...(Template.version[mount] && { version: Template.version[mount] }),
  };
  const known = records(world);
  const last = known.get(mount);
  const isSame = last && FIELDS.every((field) => last[field] === now[field]);
  if (!isSame) known.set(mount, now);
  return isSame ? last : now;
}
const FIELDS = ["template", "name", "params", "images", "version"] as const;
const NO_PARAMS: TemplateParams = Object.freeze({});

/** The entries of `next` that differ from those of `before`; a missing one is undefined. */
export function changedParams(before: TemplateParams, next: TemplateParams): TemplateParams {
  const keys = new Set([...Object.keys(before), ...Object.keys(next)]);
  const isOther = (key: string) => JSON.stringify(before[key]) !== JSON.stringify(next[key]);
  return Object.fromEntries([...keys].filter(isOther).map((key) => [key, next[key]]));
}

/** The settings of a template with all that its program says besides. */
export function describeTemplate(world: EditorWorld, mount: number): TemplateHeader | null {
  const template = currentTemplate(world, mount);
  const host = hostKind(world, mount);
  if (!template || !host) return null;
  const { Size } = world.components;
  const shown = getEntityPixelSize(world, mount);
  // As it was set: an animated one changes with every frame.
  const width = Math.round(Size.width[mount]) || shown.width;
  const height = Math.round(Size.height[mount]) || shown.height;
  return { ...template, width, height, host };
}

/** Has an entity show a template. `program` names the one by which the settings are known, for a new entity. */
export const setTemplate = (
  world: EditorWorld,
  mount: number,
  settings: TemplateSettings,
  program?: string,
): void =>
  setComponent(world, mount, world.components.Template, {
    ...componentOf(settings, world.components.Template.params[mount]),
    ...(program !== undefined && { program }),
  });

/** Gives a template other parameters and pictures. `isStep` says whether an undo takes that back. */
export function setTemplateSettings(
  world: EditorWorld,
  mount: number,
  settings: TemplateSettings,
  isStep = true,
): void {
  const { Template } = world.components;
  const { params } = componentOf(settings, Template.params[mount]);
  setComponent(world, mount, Template, { params }, isStep);
}

const loaded = new Map<string, FamilyContents>();

/** The contents of a family of which a template is shown, or was. */
export const loadedFamily = (id: string): FamilyContents | undefined => loaded.get(id);

export async function loadFamily(family: TemplateFamily): Promise<FamilyContents> {
  const contents = await family.load();
  loaded.set(family.id, contents);
  return contents;
}

/** How long one loop of a template takes with other parameters. */
export function loopSeconds(world: EditorWorld, mount: number, params: TemplateParams): number {
  const family = FAMILIES.get(currentTemplate(world, mount)?.template ?? "");
  // Whoever doesn't know a template leaves its length alone.
  return family ? family.loopSec(params) : Number(params.duration);
}

const bringsFrame = ({ template, params }: Pick<TemplateSettings, "template" | "params">): boolean =>
  FAMILIES.get(template)?.bringsFrame?.(params) ?? false;

/**
 * Whether a layer came with its frame and is still all that stands in it, such as a dock before its wallpaper. `former`
 * is the template that it was until now.
 */
export function isWholeFrame(
  world: EditorWorld,
  layer: number,
  former: Parameters<typeof bringsFrame>[0] | null = null,
): boolean {
  const frame = parentOf(world, layer);
  const template = isTemplateLayer(world, layer) ? currentTemplate(world, layer) : null;
  if (frame === null || !template || !bringsFrame(template) || !bringsFrame(former ?? template)) return false;
  return childrenInOrder(world, frame, [world.components.Geometry]).length === 1;
}
