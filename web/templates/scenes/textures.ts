import { hasGraphicsCard } from "@engine/page";
import {
  CanvasTexture,
  type ColorSpace,
  LinearFilter,
  LinearMipmapLinearFilter,
  NoColorSpace,
  type Texture,
  type WebGLRenderer,
} from "three";
import type { PictureSize } from "../draw/cards";
import { type SlotPicture, sizeOfSlotPicture } from "../draw/paint";
import type { Drawable } from "../draw/picture";
import { isStill } from "../slots/pictures";
import { drawPlaceholder, type Placeholder } from "../slots/placeholders";

/** What the pictures of one scene may take together; each gets its share. */
const MAX_PIXELS = 64 * 1024 * 1024;
const MAX_SIDE = 4096;
/** Sharper at steep angles, and much slower where a processor imitates the graphics card. */
const SLOW_ANISOTROPY = 2;

interface Held {
  /** What it was made of. */
  source: unknown;
  texture: Texture;
}

const isPlaceholder = (picture: SlotPicture): picture is Placeholder => "placeholder" in picture;
/** Placeholders are described anew for each frame. */
const sourceOf = (picture: SlotPicture) =>
  isPlaceholder(picture)
    ? `${picture.placeholder} ${document.documentElement.dataset.kbTheme} ${picture.width}`
    : picture;

function drawInto(size: PictureSize, draw: (context: OffscreenCanvasRenderingContext2D) => void) {
  const canvas = new OffscreenCanvas(
    Math.max(1, Math.round(size.width)),
    Math.max(1, Math.round(size.height)),
  );
  const context = canvas.getContext("2d")!;
  context.imageSmoothingQuality = "high";
  draw(context);
  return canvas;
}

function shrink(picture: SlotPicture, size: PictureSize, most: number): Drawable {
  const scale = Math.min(
    1,
    MAX_SIDE / Math.max(size.width, size.height),
    Math.sqrt(most / (size.width * size.height)),
  );
  const box = { x: 0, y: 0, width: size.width * scale, height: size.height * scale };
  if (isPlaceholder(picture))
    return drawInto(box, (context) => drawPlaceholder(context, picture, box, scale));
  if (scale === 1) return picture;
  return drawInto(box, (context) => context.drawImage(picture, 0, 0, box.width, box.height));
}

/** The pictures of a scene's slots on the graphics card. Stills go there once, films with each frame. */
export class SlotTextures {
  private held: (Held | null)[] = [];

  /** Lit pictures must say how their colours are stored. */
  constructor(private readonly colorSpace: ColorSpace = NoColorSpace) {}

  /** Brings each slot up to what it shows now. */
  sync(pictures: readonly (SlotPicture | null)[], renderer: WebGLRenderer): readonly (Texture | null)[] {
    for (const left of this.held.splice(pictures.length)) left?.texture.dispose();
    return pictures.map((picture, slot) => {
      const size = picture && sizeOfSlotPicture(picture);
      const known = this.held[slot] ?? null;
      if (!size) {
        known?.texture.dispose();
        this.held[slot] = null;
        return null;
      }
      const source = sourceOf(picture);
      if (isPlaceholder(picture) || isStill(picture)) {
        if (known?.source === source) return known.texture;
        known?.texture.dispose();
        const image = shrink(picture, size, MAX_PIXELS / pictures.length);
        const texture = this.create(image, false, renderer);
        this.held[slot] = { source, texture };
        return texture;
      }
      return this.syncFilm(slot, known, picture, size, renderer);
    });
  }

  /** A film keeps its texture for as long as its frames keep their size. */
  private syncFilm(
    slot: number,
    known: Held | null,
    frame: Drawable,
    size: PictureSize,
    renderer: WebGLRenderer,
  ): Texture {
    const kind = `film ${size.width} ${size.height}`;
    if (known?.source === kind) {
      known.texture.image = frame;
      known.texture.needsUpdate = true;
      return known.texture;
    }
    known?.texture.dispose();
    const texture = this.create(frame, true, renderer);
    this.held[slot] = { source: kind, texture };
    return texture;
  }

  private create(image: Drawable, isMoving: boolean, renderer: WebGLRenderer): Texture {
    const texture = new CanvasTexture(image as HTMLCanvasElement);
    texture.colorSpace = this.colorSpace;
    // As browsers keep their pictures: the first row on top, colours multiplied with their opacity.
    texture.flipY = false;
    texture.premultiplyAlpha = true;
    texture.generateMipmaps = !isMoving;
    texture.minFilter = isMoving ? LinearFilter : LinearMipmapLinearFilter;
    const most = renderer.capabilities.getMaxAnisotropy();
    texture.anisotropy = isMoving ? 1 : hasGraphicsCard() ? most : Math.min(SLOW_ANISOTROPY, most);
    return texture;
  }

  release(): void {
    for (const held of this.held.splice(0)) held?.texture.dispose();
  }
}
