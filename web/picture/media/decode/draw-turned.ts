/** How a decoded frame becomes a small upright picture. */
export interface TileShape {
  /** Pixels, after turning. */
  width: number;
  height: number;
  /** Degrees, clockwise. */
  rotation: 0 | 90 | 180 | 270;
  /** Mirrored left to right after turning, as some front cameras store it. */
  mirrored: boolean;
}

/** Draws a picture, `sourceWidth` wide as it is stored, into one of its own. The context is for this alone. */
export function drawTurned(
  context: OffscreenCanvasRenderingContext2D,
  picture: CanvasImageSource,
  sourceWidth: number,
  { width, height, rotation, mirrored }: TileShape,
): ImageBitmap {
  const { canvas } = context;
  const [across, down] = rotation % 180 === 0 ? [width, height] : [height, width];
  canvas.width = width;
  canvas.height = height;
  // The finest quality samples sixteen pixels for each, which without a graphics card takes longer than decoding.
  const scale = across / sourceWidth;
  context.imageSmoothingEnabled = scale < 1;
  context.imageSmoothingQuality = scale < 0.5 ? "medium" : "low";
  context.translate(width / 2, height / 2);
  if (mirrored) context.scale(-1, 1);
  context.rotate((rotation * Math.PI) / 180);
  context.drawImage(picture, -across / 2, -down / 2, across, down);
  return canvas.transferToImageBitmap();
}
