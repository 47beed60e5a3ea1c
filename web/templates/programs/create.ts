import { createScene, findFreeSpot } from "@engine/canvas/tools";
import { selectInStep } from "@engine/clips";
import { saveScriptAsset } from "@engine/media/import";
import { parseColorValue } from "@engine/world/colour";
import {
  activateScene,
  appendChild,
  createEntity,
  type EditorWorld,
  GeometryKind,
  PaintKind,
  setComponent,
} from "@engine/world/core";
import { resizeEntity } from "@engine/world/geometry";
import { nanoid } from "nanoid";
import type { TemplateFamily, TemplatePreset } from "../registry/family";
import { showTemplates } from "./run";
import { lengthOf } from "./save";
import { writeTemplateProgram } from "./text";

const DEFAULT_SIZE = { width: 1080, height: 1350 };
const FRAME_GAP = 100;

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
    selectInStep(world, [host]);
    return host;
  });
  activateScene(world, frame);
  await showTemplates(world);
  return frame;
}
