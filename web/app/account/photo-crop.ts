/** The side of the square in which a photo is cut, in CSS pixels. */
export const AVATAR_CROP_SIZE = 280;
/** The longest side of a saved photo. */
const AVATAR_MAX_PIXELS = 512;
export const AVATAR_MAX_ZOOM = 4;

/** A photo behind the square: enlarged `zoom` times beyond what covers it, its corner at `x` and `y`. */
export interface Crop {
  width: number;
  height: number;
  zoom: number;
  x: number;
  y: number;
}

/** CSS pixels for one of the photo. */
export const scaleOf = ({ width, height, zoom }: Crop): number =>
  Math.max(AVATAR_CROP_SIZE / width, AVATAR_CROP_SIZE / height) * zoom;

/** Keeps the whole square covered. */
function cover(crop: Crop): Crop {
  const scale = scaleOf(crop);
  const within = (at: number, side: number) => Math.min(0, Math.max(AVATAR_CROP_SIZE - side * scale, at));
  return { ...crop, x: within(crop.x, crop.width), y: within(crop.y, crop.height) };
}

/** The whole photo, its middle in the middle. */
export function startCrop(width: number, height: number): Crop {
  const crop = { width, height, zoom: 1, x: 0, y: 0 };
  const middle = (side: number) => (AVATAR_CROP_SIZE - side * scaleOf(crop)) / 2;
  return { ...crop, x: middle(width), y: middle(height) };
}

export const moveCrop = (crop: Crop, dx: number, dy: number): Crop =>
  cover({ ...crop, x: crop.x + dx, y: crop.y + dy });

/** What lies at the given point of the square stays there. */
export function zoomCrop(
  crop: Crop,
  zoom: number,
  at = { x: AVATAR_CROP_SIZE / 2, y: AVATAR_CROP_SIZE / 2 },
): Crop {
  const next = { ...crop, zoom: Math.min(AVATAR_MAX_ZOOM, Math.max(1, zoom)) };
  const grown = scaleOf(next) / scaleOf(crop);
  return cover({ ...next, x: at.x - (at.x - crop.x) * grown, y: at.y - (at.y - crop.y) * grown });
}

/** The square of the photo that is seen, and the side of the picture that it becomes: never enlarged. */
export function cutOf(crop: Crop): { x: number; y: number; side: number; pixels: number } {
  const scale = scaleOf(crop);
  const side = AVATAR_CROP_SIZE / scale;
  const pixels = Math.max(1, Math.round(Math.min(AVATAR_MAX_PIXELS, side)));
  return { x: -crop.x / scale, y: -crop.y / scale, side, pixels };
}
