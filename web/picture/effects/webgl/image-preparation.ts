import { notePictureChange } from "@document/world/core";
import { shownPictureOf } from "@picture/media/decode";
import { loadShaderLibrary } from "../library/load-programs";
import type { EffectDefinition } from "../registry/definition";
import { mediaSourceSize, type PictureSource } from "./sizes";

export type ShaderImageKind = Exclude<EffectDefinition["image"], null | "raw">;

export interface PreparedImage {
  promise: Promise<void>;
  /** Null until it is there, and for good when the preparation failed. A film has that of an earlier frame so far. */
  bitmap: ImageBitmap | null;
  settled: boolean;
  /** Which of the source's pictures it was made of. */
  picture: number;
  /** Before this time the editor makes no other of the same source. */
  restsUntil: number;
}

const SHADER_IMAGE_SOURCE_MAX = 1024;
/** Of the time that passes, what the editor spends on the frames of a film. */
const SHARE = 0.3;

const prepared: Record<ShaderImageKind, WeakMap<object, PreparedImage>> = {
  heatmap: new WeakMap(),
  liquidMetal: new WeakMap(),
  gemSmoke: new WeakMap(),
};

/**
 * What a paint reads in place of a picture, such as a map of the distance to its edges. Worked out once for each
 * picture. While a film plays in the editor, its frames get theirs as often as there is time; `isExact` is for those who
 * wait.
 */
export function prepareEffectImage(
  kind: ShaderImageKind,
  source: PictureSource,
  isExact = false,
): PreparedImage {
  const picture = shownPictureOf(source);
  const known = prepared[kind].get(source);
  if (known?.picture === picture) return known;
  if (known && !isExact && (!known.settled || performance.now() < known.restsUntil)) return known;
  const before = known?.bitmap ?? null;
  const entry: PreparedImage = {
    promise: Promise.resolve(),
    bitmap: before,
    settled: false,
    picture,
    restsUntil: 0,
  };
  prepared[kind].set(source, entry);
  const began = performance.now();
  entry.promise = runShaderImagePass(kind, source)
    .then((bitmap) => {
      entry.bitmap = bitmap;
      before?.close();
    })
    .catch((error) => console.error("[velk-shaders]", kind, "image pass failed", error))
    .finally(() => {
      entry.settled = true;
      const now = performance.now();
      const restMs = (now - began) * (1 / SHARE - 1);
      entry.restsUntil = now + restMs;
      notePictureChange();
      // By then the film may have gone on, or come to rest.
      if (picture > 0) setTimeout(notePictureChange, restMs);
    });
  return entry;
}

async function runShaderImagePass(kind: ShaderImageKind, source: PictureSource): Promise<ImageBitmap | null> {
  const file = await pngOf(source);
  if (!file) return null;
  const { shaders } = await loadShaderLibrary();
  if (kind === "heatmap") return createImageBitmap((await shaders.toProcessedHeatmap(file)).blob);
  const process = kind === "liquidMetal" ? shaders.toProcessedLiquidMetal : shaders.toProcessedGemSmoke;
  return createImageBitmap((await process(file)).pngBlob);
}

/** The library takes files only. */
async function pngOf(source: PictureSource): Promise<File | null> {
  const [width, height] = mediaSourceSize(source);
  if (!(width > 0 && height > 0)) return null;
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
