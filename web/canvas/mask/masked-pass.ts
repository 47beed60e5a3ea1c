import { type EditorWorld, GeometryKind, hasComponent } from "@document/world/core";
import { createScratches } from "@ground/page/scratch";
import { BLEND_OPERATIONS, drawWithBehind, setBehind } from "@picture/paint";
import type { DrawEntity, DrawPass } from "@picture/render/draw";

/** What `MaskMode` says: the outline of a shape clips, or the mask's pixels are the coverage. */
export const MASK_MODE_CLIP = 0;
export const MASK_MODE_ALPHA = 1;

/** Two canvases for each level of masked layers in masked layers: the layer itself, and one mask. */
const scratchCanvas = createScratches();
const inPass = new Set<number>();
const drawnAsMask = new Set<number>();

const isShape = (kind: GeometryKind | undefined) =>
  kind === GeometryKind.RECT || kind === GeometryKind.ELLIPSE || kind === GeometryKind.PATH;

function needsMaskedPass(world: EditorWorld, mask: number): boolean {
  const { Computed, Geometry, Hidden, MaskMode } = world.components;
  if (isShape(Geometry[mask]) && MaskMode[mask] !== MASK_MODE_ALPHA) return false;
  return Computed.visibility[mask] !== 0 && !hasComponent(world, mask, Hidden);
}

function hasPictureMask(world: EditorWorld, eid: number): boolean {
  const masks = world.components.Cache.masks[eid];
  if (!masks?.length || inPass.has(eid)) return false;
  for (const mask of masks) if (needsMaskedPass(world, mask)) return true;
  return false;
}

const reported = new Set<string>();

/** One failing layer must not stop the canvas; a film must not lose it in silence. */
function guard(world: EditorWorld, eid: number, message: string, draw: () => void): void {
  try {
    draw();
  } catch (error) {
    if (world.mode !== "realtime") throw error;
    const fault = `${eid} ${error}`;
    if (!reported.has(fault)) console.error(message, error);
    reported.add(fault);
  }
}

/** Draws a layer behind its masks. Answers false when the layer is to be drawn as usual. */
export function renderMaskedPass(world: EditorWorld, eid: number, draw: DrawEntity): boolean {
  if (!hasPictureMask(world, eid)) return false;
  const masks = world.components.Cache.masks[eid].filter((mask) => needsMaskedPass(world, mask));
  const target = world.ctx;
  if (!target || target.canvas.width < 1 || target.canvas.height < 1) return false;
  const { width, height } = target.canvas;
  const slot = 2 * inPass.size;
  const content = scratchCanvas(slot, width, height);
  const cover = scratchCanvas(slot + 1, width, height);
  if (!content || !cover) return false;

  const { Appearance, Computed, Interactive, LocalTransform } = world.components;
  const transform = target.getTransform();
  const firstRegion = world.hitRegions.length;
  const opacity = Computed.opacity[eid];
  const blendMode = Appearance.blendMode[eid];
  let forgetBehind = () => {};
  inPass.add(eid);
  try {
    // The finished picture takes the layer's opacity and blend mode, once.
    Computed.opacity[eid] = 1;
    Appearance.blendMode[eid] = 0;
    content.setTransform(transform);
    forgetBehind = setBehind(content.canvas, (into) => drawWithBehind(into, target.canvas));
    world.ctx = content as unknown as CanvasRenderingContext2D;
    guard(world, eid, "[velk-mask] masked pass failed", () => draw(world, eid));
  } finally {
    world.ctx = target;
    forgetBehind();
    inPass.delete(eid);
    Computed.opacity[eid] = opacity;
    Appearance.blendMode[eid] = blendMode;
  }
  // The renderer left the layer's region before it came here, and drawing left it again.
  const again = world.hitRegions[firstRegion]?.target;
  if (hasComponent(world, eid, Interactive) && again?.kind === "entity" && again.id === eid)
    world.hitRegions.splice(firstRegion, 1);

  const regions = world.hitRegions.length;
  const { a, b, c, d, e, f } = LocalTransform;
  for (const mask of masks) {
    cover.reset();
    cover.setTransform(transform);
    cover.transform(a[eid] ?? 1, b[eid] ?? 0, c[eid] ?? 0, d[eid] ?? 1, e[eid] ?? 0, f[eid] ?? 0);
    inPass.add(eid);
    drawnAsMask.add(mask);
    try {
      world.ctx = cover as unknown as CanvasRenderingContext2D;
      guard(world, mask, "[velk-mask] mask pass failed", () => draw(world, mask));
    } finally {
      world.ctx = target;
      inPass.delete(eid);
      drawnAsMask.delete(mask);
      world.hitRegions.length = regions;
    }
    content.resetTransform();
    content.globalAlpha = 1;
    content.globalCompositeOperation = "destination-in";
    content.drawImage(cover.canvas, 0, 0);
  }

  target.save();
  target.resetTransform();
  target.globalAlpha *= opacity ?? 1;
  if (blendMode) target.globalCompositeOperation = BLEND_OPERATIONS[blendMode];
  target.drawImage(content.canvas, 0, 0);
  target.restore();
  return true;
}

export const maskPass: DrawPass = { appliesTo: hasPictureMask, draw: renderMaskedPass };

/** While a mask is drawn as the mask it is. */
export const isDrawingAsMask = (eid: number): boolean => drawnAsMask.has(eid);
