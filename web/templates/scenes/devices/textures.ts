import { estimateTextureBytes, registerMemoryReporter } from "@document/live";
import { decodeStillImage } from "@picture/media/decode";
import { CanvasTexture, LinearFilter, LinearMipmapLinearFilter, RepeatWrapping, Texture } from "three";
import { fetchDeviceFile } from "../../draw/device-files";

const waiting = new Set<Promise<void>>();

/** Settles once all surface textures that were asked for are there, or never will be. */
export const whenTexturesSettle = (): Promise<unknown> | null => (waiting.size ? Promise.all(waiting) : null);

const loadImage = async (name: string): Promise<HTMLImageElement> =>
  decodeStillImage(await (await fetchDeviceFile(name)).blob());

/** A texture that is loaded when it is first asked for. One that doesn't come leaves its surface plain. */
function surfaceTexture(name: string, set: (texture: Texture) => void = () => {}) {
  let texture: Texture | undefined;
  return () => {
    if (texture) return texture;
    const made = new Texture();
    texture = made;
    const settled = loadImage(name).then(
      (image) => {
        made.image = image;
        made.needsUpdate = true;
      },
      (error) => console.warn(`[velk] mockups: ${name} could not be loaded`, error),
    );
    waiting.add(settled);
    void settled.then(() => waiting.delete(settled));
    made.wrapS = made.wrapT = RepeatWrapping;
    set(made);
    return made;
  };
}

/** How light and how lively the noise of metal is, in its red channel. */
export const [NOISE_MEAN, NOISE_DEVIATION] = [0.4530485, 0.0280191];
export const studioNoiseTexture = surfaceTexture("studio-noise.jpg");
/** The grain of film, 512 pixels a side. */
export const studioFilmGrainTexture = surfaceTexture("studio-film-grain.png", (texture) => {
  texture.generateMipmaps = false;
  texture.minFilter = LinearFilter;
});

const MASK_WIDTH = 2048;
const masks = new Map<string, { texture: CanvasTexture<OffscreenCanvas>; users: number }>();

registerMemoryReporter(() => {
  const sizes = [...masks.values()].map(({ texture: { image } }) =>
    estimateTextureBytes(image.width, image.height, true),
  );
  return {
    label: "phone screen masks",
    count: sizes.length,
    bytes: sizes.reduce((sum, size) => sum + size, 0),
  };
});

export interface ScreenMask {
  texture: Texture;
  giveBack(): void;
}

function createRoundedMaskTexture(height: number, top: number, bottom: number) {
  const context = new OffscreenCanvas(MASK_WIDTH, height).getContext("2d")!;
  context.fillStyle = "#000000";
  context.fillRect(0, 0, MASK_WIDTH, height);
  context.fillStyle = "#ffffff";
  context.beginPath();
  const radii = [top, top, bottom, bottom].map((radius) => radius * MASK_WIDTH);
  context.roundRect(0, 0, MASK_WIDTH, height, radii);
  context.fill();
  const texture = new CanvasTexture(context.canvas);
  texture.minFilter = LinearMipmapLinearFilter;
  return texture;
}

/** Rounds the corners of a screen; radii are shares of its width. Whoever takes it gives it back. */
export function acquireRoundedMaskTexture(aspect: number, top: number, bottom: number): ScreenMask {
  const height = Math.max(1, Math.round(MASK_WIDTH / aspect));
  const key = [height, top.toFixed(6), bottom.toFixed(6)].join("|");
  let mask = masks.get(key);
  if (!mask) {
    masks.set(key, (mask = { texture: createRoundedMaskTexture(height, top, bottom), users: 0 }));
  }
  const taken = mask;
  taken.users++;
  return {
    texture: taken.texture,
    giveBack() {
      if (--taken.users > 0) return;
      masks.delete(key);
      taken.texture.dispose();
    },
  };
}

const PLACEHOLDER_GREYS = [
  199, 191, 181, 170, 159, 147, 136, 124, 113, 102, 91, 81, 71, 61, 51, 41, 32, 23, 16, 9, 5,
];
let placeholder: Texture | undefined;

/** What a screen shows until it has something to show. */
export function placeholderTexture(): Texture {
  if (placeholder) return placeholder;
  const context = new OffscreenCanvas(1536, 1024).getContext("2d", { willReadFrequently: true })!;
  const { width, height } = context.canvas;
  const shade = context.createLinearGradient(0, 0, 0, height);
  for (const [index, grey] of PLACEHOLDER_GREYS.entries()) {
    shade.addColorStop(index / (PLACEHOLDER_GREYS.length - 1), `rgb(${grey}, ${grey}, ${grey})`);
  }
  context.fillStyle = shade;
  context.fillRect(0, 0, width, height);
  // Noise hides the steps between the greys.
  const image = context.getImageData(0, 0, width, height);
  let state = 2654435769;
  for (let at = 0; at < image.data.length; at += 4) {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    const noise = (state / 2 ** 32 - 0.5) * 8;
    for (let channel = at; channel < at + 3; channel++) image.data[channel] += noise;
  }
  context.putImageData(image, 0, 0);
  placeholder = new CanvasTexture(context.canvas);
  placeholder.flipY = false;
  placeholder.minFilter = LinearMipmapLinearFilter;
  return placeholder;
}
