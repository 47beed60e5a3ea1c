/*
 * Turns a picture into the derived image that some paints read, and keeps one result for each kind
 * and source object. The entry is handed out at once, while the source is drawn to a PNG file of
 * limited size and processed by the library. The bitmap is filled in later, and a picture change
 * is noted so that it can show.
 */
import { notePictureChange } from "@engine/world/core";
import type { EffectDefinition } from "../registry/definition";
import { mediaSourceSize, type PictureSource } from "./sizes";

export type ShaderImageKind = Exclude<EffectDefinition["image"], null | "raw">;

export interface PreparedImage {
  promise: Promise<void>;
  /** Null until it is there, and for good when the preparation failed. */
  bitmap: ImageBitmap | null;
  settled: boolean;
}

const SHADER_IMAGE_SOURCE_MAX = 1024;

/**
 * Keyed by the identity of the source, so new pixels in the same object do not start another pass.
 * Weak keys let a result go with its source.
 */
const prepared: Record<ShaderImageKind, WeakMap<object, PreparedImage>> = {
  heatmap: new WeakMap(),
  liquidMetal: new WeakMap(),
  gemSmoke: new WeakMap(),
};

/** What a paint reads in place of a picture, such as a map of the distance to its edges. Worked out once for each. */
export function prepareEffectImage(kind: ShaderImageKind, source: PictureSource): PreparedImage {
  const known = prepared[kind].get(source);
  if (known) return known;
  const entry: PreparedImage = { promise: Promise.resolve(), bitmap: null, settled: false };
  // Stored at once, so calls made during the pass share it. A failed entry stays as well and is
  // not tried again.
  prepared[kind].set(source, entry);
  // Failures are caught and logged, so waiting for this promise does not reject. A settled entry
  // without a bitmap tells of a failure or a source without size.
  entry.promise = runShaderImagePass(kind, source)
    .then((bitmap) => {
      entry.bitmap = bitmap;
      notePictureChange();
    })
    .catch((error) => console.error("[velk-shaders]", kind, "image pass failed", error))
    .finally(() => {
      entry.settled = true;
    });
  return entry;
}

async function runShaderImagePass(kind: ShaderImageKind, source: PictureSource): Promise<ImageBitmap | null> {
  const file = await pngOf(source);
  if (!file) return null;
  const { shaders } = await import("../library/programs");
  if (kind === "heatmap") return createImageBitmap((await shaders.toProcessedHeatmap(file)).blob);
  const process = kind === "liquidMetal" ? shaders.toProcessedLiquidMetal : shaders.toProcessedGemSmoke;
  return createImageBitmap((await process(file)).pngBlob);
}

/** The library takes files only. */
async function pngOf(source: PictureSource): Promise<File | null> {
  const [width, height] = mediaSourceSize(source);
  if (!(width > 0 && height > 0)) return null;
  // Only ever shrinks: 4000 by 1000 gives 0.256 and a canvas of 1024 by 256. A very thin picture
  // keeps at least one pixel on its short side.
  const scale = Math.min(1, SHADER_IMAGE_SOURCE_MAX / Math.max(width, height));
  const canvas = new OffscreenCanvas(
    Math.max(1, Math.round(width * scale)),
    Math.max(1, Math.round(height * scale)),
  );
  const context = canvas.getContext("2d")!;
  if (source instanceof ImageData) context.putImageData(source, 0, 0);
  else context.drawImage(source, 0, 0, canvas.width, canvas.height);
  return new File([await canvas.convertToBlob({ type: "image/png" })], "source.png", { type: "image/png" });
}
