import { createScene, findFreeSpot } from "@engine/canvas/tools";
import { saveScriptAsset } from "@engine/media/import";
import { parseColorValue } from "@engine/world/colour";
import {
  activateScene,
  appendChild,
  createEntity,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  PaintKind,
  setComponent,
} from "@engine/world/core";
import { resizeEntity } from "@engine/world/geometry";
import type { TemplateParams } from "@engine/world/templates";
import { nanoid } from "nanoid";
import { FAMILIES } from "../registry/families";
import type { TemplateFamily, TemplatePreset } from "../registry/family";
import { readTemplate, showTemplates } from "./run";
import { drawingSurfaceOf, hostKind } from "./surfaces";
import { writeTemplateProgram } from "./text";

const DEFAULT_SIZE = { width: 1080, height: 1350 };
const FRAME_GAP = 100;
/** Templates count 30 frames a second. */
const lengthOf = (seconds: number) => Math.max(1, Math.round(seconds * 30));

export interface PlaceOptions {
  /** Assets of the project for its slots. */
  images?: readonly string[];
  size?: { width: number; height: number };
  /** Its top left corner; else it finds a free place. */
  position?: { x: number; y: number };
}

/** Places a template in a frame of its own, which becomes the active one. */
export async function placeTemplate(
  world: EditorWorld,
  family: TemplateFamily,
  { slug, name, params }: Pick<TemplatePreset, "slug" | "name" | "params">,
  { images = [], size = DEFAULT_SIZE, position }: PlaceOptions = {},
): Promise<number> {
  const key = `velk:${slug}-${nanoid(6)}`;
  const loopSec = family.loopSec(params);
  const program = writeTemplateProgram(
    { template: family.id, name, params, images, ...size, host: "scene" },
    { key, loopSec },
  );
  const { id: scriptAssetId } = await saveScriptAsset(world, program);
  const { Color, Geometry, Key, MountPath, MountScript, Name, Paint, Trim } = world.components;
  const frame = world.history.transaction("Place template", () => {
    const middle = position ? null : findFreeSpot(world, size.width, size.height, FRAME_GAP);
    const corner = position ?? { x: middle!.x - size.width / 2, y: middle!.y - size.height / 2 };
    const host = createScene(world, { ...corner, ...size, name });
    const mountId = nanoid();
    const [backdrop] = world.components.Cache.fills[host] ?? [];
    const colour = typeof params.fadeBg === "string" ? parseColorValue(params.fadeBg) : null;
    if (backdrop !== undefined && colour !== null) setComponent(world, backdrop, Color, colour);

    const surface = createEntity(world);
    setComponent(world, surface, Geometry, GeometryKind.RECT);
    setComponent(world, surface, Name, name);
    const fill = createEntity(world);
    setComponent(world, fill, Paint, PaintKind.SURFACE);
    appendChild(world, fill, surface);
    appendChild(world, surface, host);
    resizeEntity(world, surface, size);
    setComponent(world, surface, Trim, { start: 0, end: lengthOf(loopSec) });
    setComponent(world, surface, MountPath, { mountId, path: "1" });

    setComponent(world, host, Key, key);
    setComponent(world, host, MountPath, { mountId, path: "0" });
    setComponent(world, host, MountScript, { mountId, scriptAssetId });
    return host;
  });
  activateScene(world, frame);
  await showTemplates(world);
  return frame;
}

/** Makes a template's clip as long as its loop, outside the history. */
export function setTemplateLength(world: EditorWorld, host: number, seconds: number): void {
  const clip = drawingSurfaceOf(world, host);
  if (clip !== null)
    setComponent(world, clip, world.components.Trim, { start: 0, end: lengthOf(seconds) }, false);
}

/** Saves other parameters with a template and shows them, outside the history. */
export async function saveTemplateParams(
  world: EditorWorld,
  host: number,
  params: TemplateParams,
): Promise<void> {
  const template = await readTemplate(world, host);
  const family = FAMILIES.get(template.template);
  // A newer version's template stays as it is.
  if (!family) return;
  const { __velkOrder: _live, ...kept } = params;
  const { Delay, Deleted, Key, MountScript } = world.components;
  const loopSec = family.loopSec(kept);
  const program = writeTemplateProgram(
    { ...template, params: kept },
    { key: Key[host] ?? "", loopSec, startFrames: Delay[host] },
  );
  const { id: scriptAssetId } = await saveScriptAsset(world, program);
  if (hostKind(world, host) === null || hasComponent(world, host, Deleted)) return;
  setComponent(world, host, MountScript, { scriptAssetId }, false);
  if (lengthOf(loopSec) !== lengthOf(family.loopSec(template.params))) {
    setTemplateLength(world, host, loopSec);
  }
  await showTemplates(world);
}
