import type { SlotPicture } from "./paint";
import { isLightTheme, isPlaceholderImage } from "./placeholders";
import { isStill } from "./slot-pictures";

interface Copy {
  picture: SlotPicture;
  look: string;
  copy: ImageBitmap;
}

/** Pictures that a template makes of those in its slots. */
export interface SlotCopies {
  /** Answers the copy of a slot, which is painted anew only when the slot or the settings show something else. */
  copy(
    slot: number,
    picture: SlotPicture,
    size: { width: number; height: number },
    settings: string,
    paint: (context: OffscreenCanvasRenderingContext2D) => void,
  ): ImageBitmap;
  release(): void;
}

const MAX_SIDE = 4096;
/** More than any template shows at once. */
const MAX_COPIES = 24;

const isSame = (known: SlotPicture, picture: SlotPicture) => {
  if (isPlaceholderImage(picture))
    return isPlaceholderImage(known) && known.placeholder === picture.placeholder;
  return known === picture && (isStill(picture) || picture instanceof VideoFrame);
};

export function createSlotCopies(): SlotCopies {
  /** The one asked for last comes last. */
  const copies = new Map<number, Copy>();
  const canvas = new OffscreenCanvas(1, 1);
  const drop = (slot: number) => {
    copies.get(slot)?.copy.close();
    copies.delete(slot);
  };

  return {
    copy(slot, picture, size, settings, paint) {
      const width = Math.min(MAX_SIDE, Math.max(1, Math.round(size.width)));
      const height = Math.min(MAX_SIDE, Math.max(1, Math.round(size.height)));
      const theme = isPlaceholderImage(picture) && isLightTheme();
      const look = [width, height, settings, theme].join();
      const known = copies.get(slot);
      if (known?.look === look && isSame(known.picture, picture)) {
        copies.delete(slot);
        copies.set(slot, known);
        return known.copy;
      }
      drop(slot);
      const [oldest] = copies.keys();
      if (copies.size >= MAX_COPIES) drop(oldest);
      canvas.width = width;
      canvas.height = height;
      paint(canvas.getContext("2d")!);
      // Drawn in many small parts, a bitmap is much faster than a canvas.
      const copy = canvas.transferToImageBitmap();
      copies.set(slot, { look, picture, copy });
      return copy;
    },
    release() {
      for (const slot of [...copies.keys()]) drop(slot);
    },
  };
}
