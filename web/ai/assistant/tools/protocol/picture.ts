import type { ToolContent } from "./tool";

/** A drawn picture as a part of an answer. */
export async function pictureContent(canvas: OffscreenCanvas, quality: number): Promise<ToolContent> {
  const blob = await canvas.convertToBlob({ type: "image/jpeg", quality });
  let letters = "";
  for (const byte of new Uint8Array(await blob.arrayBuffer())) letters += String.fromCharCode(byte);
  return { type: "image", data: btoa(letters), mimeType: "image/jpeg" };
}
