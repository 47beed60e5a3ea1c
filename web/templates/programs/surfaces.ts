import {
  detachComponent,
  type EditorWorld,
  hasComponent,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
  setComponent,
} from "@document/world/core";
import type { TemplateHostKind } from "@document/world/templates";

const TEMPLATE_KEY_PREFIX = "velk:";

/** The live entities that show templates. */
export const listTemplateMounts = (world: EditorWorld): readonly number[] => {
  const { Deleted, MountScript } = world.components;
  return queryEntities(world, [MountScript, noneOf(Deleted)]).filter((eid) => isMount(world, eid));
};

const isMount = (world: EditorWorld, eid: number): boolean => {
  const { Deleted, Key, MountScript } = world.components;
  if (!hasComponent(world, eid, MountScript) || hasComponent(world, eid, Deleted)) return false;
  return (Key[eid] ?? "").startsWith(TEMPLATE_KEY_PREFIX);
};

export const hostKind = (world: EditorWorld, eid: number): TemplateHostKind | null =>
  isMount(world, eid) ? (hasComponent(world, eid, world.components.Scene) ? "scene" : "layer") : null;

/** The fill of a layer that a template draws into. */
export function surfaceFillOf(world: EditorWorld, layer: number): number | null {
  const { Cache, Paint } = world.components;
  return Cache.fills[layer]?.find((fill) => Paint[fill] === PaintKind.SURFACE) ?? null;
}

/** Makes what a template draws visible again, where its fill was hidden or made see-through. */
export function restoreTemplateSurface(world: EditorWorld, host: number): void {
  const layer = getTemplateDrawingSurface(world, host);
  const fill = layer === null ? null : surfaceFillOf(world, layer);
  if (fill === null) return;
  const { Appearance, Hidden } = world.components;
  // Outside the history: a template is only looked at, and what can be redone must stay.
  if (hasComponent(world, fill, Hidden)) detachComponent(world, fill, Hidden, false);
  if (hasComponent(world, fill, Appearance) && Appearance.opacity[fill] !== 1)
    setComponent(world, fill, Appearance, { opacity: 1 }, false);
}

/** The layer through which a template shows: itself, or the one with a surface in its frame. */
export function getTemplateDrawingSurface(world: EditorWorld, host: number): number | null {
  const kind = hostKind(world, host);
  if (kind === null) return null;
  const hasSurface = (layer: number) => surfaceFillOf(world, layer) !== null;
  if (kind === "layer") return hasSurface(host) ? host : null;
  const { Deleted } = world.components;
  const found = (world.entities.children[host] ?? []).filter(
    (child) => !hasComponent(world, child, Deleted) && !isMount(world, child) && hasSurface(child),
  );
  // With two it would be a guess which is the template's.
  return found.length === 1 ? found[0] : null;
}

/** The entity whose template draws into a layer. */
export function findTemplateHost(world: EditorWorld, layer: number): number | null {
  if (hostKind(world, layer) !== null) return layer;
  const parent = parentOf(world, layer);
  return parent !== null && hostKind(world, parent) !== null ? parent : null;
}

/** The top-level entity that something stands in. */
export function topOf(world: EditorWorld, eid: number): number {
  let top = eid;
  for (let at = parentOf(world, eid); at !== null; at = parentOf(world, at)) top = at;
  return top;
}
