import { toBase64 } from "@ground/basics";

/**
 * An address by which an element shows a drawing. That of an object would taint the canvas when the drawing embeds content
 * of pages, as programs for diagrams write their labels.
 */
export const drawingAddress = (drawing: Uint8Array): string =>
  `data:image/svg+xml;base64,${toBase64(drawing)}`;

/** A picture file as an element, which shows drawings sharp at any size. */
export async function decodeStillImage(file: Blob): Promise<HTMLImageElement> {
  const image = new Image();
  const isDrawing = file.type.startsWith("image/svg");
  image.src = isDrawing
    ? drawingAddress(new Uint8Array(await file.arrayBuffer()))
    : URL.createObjectURL(file);
  try {
    await image.decode();
  } finally {
    if (!isDrawing) URL.revokeObjectURL(image.src);
  }
  return image;
}
