import { notePictureChange } from "@document/world/core";
import { hasGraphicsCard } from "@ground/page";
import { WebGLRenderer } from "three";
import type { PictureSize } from "../../draw/cards";
import type { Context2D } from "../../draw/shadow";
import { shortenLookUps } from "./surroundings";

/**
 * The page's one renderer for everything in 3D. Whoever draws sets it up, renders and has the picture copied away in
 * one go: the next one may draw right after. Sizes are always true pixels; its pixel ratio stays 1.
 */

const MAX_SIDE = 8192;
const LONGEST_WAIT_MS = 10_000;
/** After so many frames that needed far less room, it takes less. */
const FRAMES_BEFORE_SHRINKING = 240;
/** Taking new room is slow: while somebody zooms in, it comes in larger steps. */
const GROWTH = 1.5;

interface Shared {
  renderer: WebGLRenderer;
  canvas: OffscreenCanvas;
  /** The largest sides of late, and in how many frames. */
  recent: PictureSize & { frames: number };
}
let shared: Shared | null = null;
let life = 0;

/** Another number once the graphics card has lost all that it held: textures and the like must be made anew. */
export const rendererLife = (): number => life;

function open(): Shared {
  if (shared) return shared;
  if (!hasGraphicsCard()) shortenLookUps();
  const canvas = new OffscreenCanvas(1, 1);
  const renderer = new WebGLRenderer({ canvas, antialias: true, alpha: true });
  renderer.setScissorTest(true);
  canvas.addEventListener("webglcontextrestored", () => {
    life++;
    notePictureChange();
  });
  shared = { renderer, canvas, recent: { width: 0, height: 0, frames: 0 } };
  return shared;
}

/** What films wait for: a graphics card that stopped usually comes back by itself. */
export function waitForRenderer(): Promise<void> | null {
  const { renderer, canvas } = open();
  if (!renderer.getContext().isContextLost()) return null;
  return new Promise((resolve, reject) => {
    canvas.addEventListener("webglcontextrestored", () => resolve(), { once: true });
    setTimeout(() => reject(new Error("The graphics card stopped drawing")), LONGEST_WAIT_MS);
  });
}

function takeRoom({ renderer, canvas, recent }: Shared, width: number, height: number): void {
  recent.width = Math.max(recent.width, width);
  recent.height = Math.max(recent.height, height);
  recent.frames++;
  const grow = (side: number, wanted: number) =>
    wanted <= side ? side : Math.min(MAX_SIDE, Math.max(wanted, Math.round(side * GROWTH)));
  let room = { width: grow(canvas.width, width), height: grow(canvas.height, height) };
  if (recent.frames >= FRAMES_BEFORE_SHRINKING) {
    if (room.width * room.height > 2 * GROWTH ** 2 * recent.width * recent.height) room = { ...recent };
    Object.assign(recent, { width: 0, height: 0, frames: 0 });
  }
  if (room.width !== canvas.width || room.height !== canvas.height) {
    renderer.setSize(room.width, room.height, false);
  }
}

/** After a film, whose pictures are much larger than those on the canvas. */
export function giveRoomBack(): void {
  if (!shared) return;
  shared.renderer.setSize(1, 1, false);
  Object.assign(shared.recent, { width: 0, height: 0, frames: 0 });
}

/**
 * Draws a 3D picture into a box of a 2D canvas that begins at its origin. `render` finds the renderer as large as the
 * picture, and leaves it on the renderer's own canvas. Draws nothing while the graphics card is gone.
 */
export function renderInto(
  context: Context2D,
  { width, height }: PictureSize,
  /** Pixels of the picture to a unit of the box. */
  scale: number,
  render: (renderer: WebGLRenderer, pixels: PictureSize) => void,
): void {
  const opened = open();
  const { renderer, canvas } = opened;
  if (renderer.getContext().isContextLost()) return;
  const fitting = Math.min(scale, MAX_SIDE / Math.max(width, height));
  const sideOf = (side: number) => Math.max(1, Math.round(side * fitting));
  const pixels = { width: sideOf(width), height: sideOf(height) };
  takeRoom(opened, pixels.width, pixels.height);
  renderer.setRenderTarget(null);
  renderer.setViewport(0, 0, pixels.width, pixels.height);
  renderer.setScissor(0, 0, pixels.width, pixels.height);
  render(renderer, pixels);
  if (hasGraphicsCard()) {
    const top = canvas.height - pixels.height;
    context.drawImage(canvas, 0, top, pixels.width, pixels.height, 0, 0, width, height);
  } else context.drawImage(readBack(renderer, pixels), 0, 0, width, height);
}

/** Waits until all is drawn that was asked for so far. A graphics card needs no waiting for. */
export function catchUp(renderer: WebGLRenderer): void {
  if (hasGraphicsCard()) return;
  renderer.setRenderTarget(null);
  const gl = renderer.getContext();
  gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
}

const copy = new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true })!;
let image = new ImageData(1, 1);
let raw = new Uint32Array(1);

/** A processor that imitates a graphics card hands out pixels faster than its canvas. */
function readBack(renderer: WebGLRenderer, { width, height }: PictureSize): OffscreenCanvas {
  const { canvas } = copy;
  if (image.width !== width || image.height !== height) {
    image = new ImageData(width, height);
    raw = new Uint32Array(width * height);
    canvas.width = width;
    canvas.height = height;
  }
  const gl = renderer.getContext();
  gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(raw.buffer));
  const straight = new Uint32Array(image.data.buffer);
  // The first row is the lowest one, and colours are multiplied with their opacity.
  for (let y = 0, at = 0; y < height; y++) {
    for (let from = (height - 1 - y) * width, end = from + width; from < end; from++, at++) {
      const pixel = raw[from];
      const alpha = pixel >>> 24;
      straight[at] = alpha === 0 || alpha === 255 ? pixel : divideByAlpha(pixel, alpha);
    }
  }
  copy.putImageData(image, 0, 0);
  return canvas;
}

function divideByAlpha(pixel: number, alpha: number): number {
  const channel = (shift: number) =>
    Math.min(255, Math.round((((pixel >>> shift) & 255) * 255) / alpha)) << shift;
  return (channel(0) | channel(8) | channel(16) | (alpha << 24)) >>> 0;
}

/**
 * Whether light is best kept in whole floats: a processor that imitates a graphics card would convert halves with each
 * look at them.
 */
export const countsWhole = ({ extensions }: WebGLRenderer): boolean =>
  !hasGraphicsCard() && ["EXT_float_blend", "OES_texture_float_linear"].every((name) => extensions.has(name));

/** How much the renderer holds on the graphics card. */
export const heldByRenderer = (): { textures: number; geometries: number } => {
  const { textures, geometries } = open().renderer.info.memory;
  return { textures, geometries };
};
