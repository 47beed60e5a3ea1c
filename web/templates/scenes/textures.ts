import { hasGraphicsCard } from "@ground/page";
import {
  CanvasTexture,
  type ColorSpace,
  LinearMipmapLinearFilter,
  NoColorSpace,
  type Texture,
  type WebGLRenderer,
} from "three";
import type { PictureSize } from "../draw/cards";
import { type SlotPicture, sizeOfSlotPicture } from "../draw/paint";
import type { Drawable } from "../draw/picture";
import { drawPlaceholder, isLightTheme, isPlaceholderImage } from "../draw/placeholders";
import { isStill } from "../draw/slot-pictures";

/** Photos may come in any size, and a scene holds up to a hundred of them: they get no larger than its picture. */
const sideFor = ({ width, height }: PictureSize) =>
  Math.min(4096, Math.max(1024, 2 ** Math.ceil(Math.log2(Math.max(width, height)))));
/** Numbered cards are drawn here, and there may be many: together they get so many pixels. */
const PLACEHOLDER_PIXELS = 4_000_000;
/** Sharper at steep angles, and much slower where a processor imitates the graphics card. */
const SLOW_ANISOTROPY = 2;

/** Placeholders are described anew for each frame. */
const sourceOf = (picture: SlotPicture) =>
  isPlaceholderImage(picture) ? `${picture.placeholder} ${isLightTheme()} ${picture.width}` : picture;

/** Logos and other drawings are sharp at any size, however small their file says they are. */
const isDrawing = (picture: SlotPicture) => picture instanceof HTMLImageElement;

/** A still picture whose longer side is as long as given, or shorter where it has no more pixels. */
function scaled(picture: SlotPicture, size: PictureSize, side: number): Drawable {
  const most = isDrawing(picture) ? Number.POSITIVE_INFINITY : 1;
  const scale = Math.min(most, side / Math.max(size.width, size.height));
  if (scale === 1 && !isPlaceholderImage(picture)) return picture;
  const sideOf = (length: number) => Math.max(1, Math.round(length * scale));
  const [width, height] = [sideOf(size.width), sideOf(size.height)];
  const context = new OffscreenCanvas(width, height).getContext("2d")!;
  context.imageSmoothingQuality = "high";
  if (isPlaceholderImage(picture)) {
    drawPlaceholder(context, picture, { x: 0, y: 0, width, height }, width / size.width);
  } else context.drawImage(picture, 0, 0, width, height);
  return context.canvas;
}

/** The pictures of a scene's slots on the graphics card. Stills go there once, films with each frame. */
export class SlotTextures {
  /** By what they show: slots may share a picture. */
  private held = new Map<unknown, Texture>();
  private side = 0;
  private placeholderSide = 0;

  /** Lit pictures must say how their colours are stored. */
  constructor(private readonly colorSpace: ColorSpace = NoColorSpace) {}

  /** Brings each slot up to what it shows now, for a picture of the scene with so many pixels. */
  sync(
    pictures: readonly (SlotPicture | null)[],
    renderer: WebGLRenderer,
    pixels: PictureSize,
  ): readonly (Texture | null)[] {
    this.side = Math.max(this.side, sideFor(pixels));
    this.placeholderSide = Math.round(Math.sqrt(PLACEHOLDER_PIXELS / pictures.length));
    const before = this.held;
    this.held = new Map();
    const textures = pictures.map((picture) => {
      const size = picture && sizeOfSlotPicture(picture);
      if (!size) return null;
      const source = sourceOf(picture);
      const texture = this.held.get(source) ?? this.bringUp(before.get(source), picture, size, renderer);
      this.held.set(source, texture);
      return texture;
    });
    for (const [source, texture] of before) if (this.held.get(source) !== texture) texture.dispose();
    return textures;
  }

  private bringUp(
    known: Texture | undefined,
    picture: SlotPicture,
    size: PictureSize,
    renderer: WebGLRenderer,
  ): Texture {
    const isFilm = !isPlaceholderImage(picture) && !isStill(picture);
    const most = isPlaceholderImage(picture) ? Math.min(this.side, this.placeholderSide) : this.side;
    const side = isDrawing(picture) ? most : Math.min(most, Math.max(size.width, size.height));
    // The texture of a film goes on being used for as long as its frames keep their size.
    const form = isFilm ? `${size.width} ${size.height}` : `${side}`;
    if (known?.name === form) {
      if (isFilm) known.needsUpdate = true;
      return known;
    }
    const texture = this.create(isFilm ? picture : scaled(picture, size, side), renderer);
    texture.name = form;
    return texture;
  }

  private create(image: Drawable, renderer: WebGLRenderer): Texture {
    const texture = new CanvasTexture(image as HTMLCanvasElement);
    texture.colorSpace = this.colorSpace;
    // As browsers keep their pictures: the first row on top, colours multiplied with their opacity.
    texture.flipY = false;
    texture.premultiplyAlpha = true;
    texture.generateMipmaps = true;
    texture.minFilter = LinearMipmapLinearFilter;
    const most = renderer.capabilities.getMaxAnisotropy();
    texture.anisotropy = hasGraphicsCard() ? most : Math.min(SLOW_ANISOTROPY, most);
    return texture;
  }

  release(): void {
    for (const texture of this.held.values()) texture.dispose();
    this.held.clear();
  }
}
