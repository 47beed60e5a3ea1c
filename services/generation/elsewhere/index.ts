import {
  expandedSize,
  type GenerationModel,
  type GenerationTool,
  generatedSize,
  nearestRatio,
  type PixelSize,
  SPEECH_MODEL,
} from "@contracts/generation";
import { doAside } from "../../aside";
import { describePicture } from "../../pictures";
import { type Makers, refuse } from "../../server";
import type { Means } from "../make";
import { VOICES } from "../makers/speech";
import type { GenerationRequest, Maker } from "../request";
import type { Output } from "../work";
import { makeFilm, makePictures, speakText } from "./make";
import { nameOf, offeredModels } from "./maker";

export { listen } from "./listen";
export type { Diary } from "./make";
export { describeMakers } from "./maker";

/** No maker's form has anything for these. */
const MADE_HERE: ReadonlySet<GenerationTool | undefined> = new Set(["upscale", "rembg"]);

/** The server that makes such a thing; null where this machine does. */
function makerOf(makers: Makers, maker: Maker) {
  if (maker === "speech") return makers.speech;
  if (maker.mode === "video") return makers.films;
  return MADE_HERE.has(maker.tool) ? null : makers.pictures;
}

/** Whether a server elsewhere makes it, while this machine only waits. */
export const isMadeElsewhere = (makers: Makers, maker: Maker): boolean => makerOf(makers, maker) !== null;

/** Whether whoever makes such things has this model. */
export function isOffered(makers: Makers, maker: Maker): boolean {
  const remote = makerOf(makers, maker);
  if (!remote || maker === "speech" || maker.tool) return true;
  return offeredModels(remote, maker.mode)?.includes(maker.id) ?? true;
}

/** What the model is called that makes it; null for Velk itself. */
export function modelElsewhere(makers: Makers, maker: Maker): string | null {
  const remote = makerOf(makers, maker);
  return remote && nameOf(remote, maker === "speech" ? SPEECH_MODEL : maker.id);
}

/** What a maker is told; null where none is set for such things. */
export async function makeElsewhere(
  maker: Maker,
  request: GenerationRequest,
  { makers, seed: id, diary, signal, readReference }: Means,
): Promise<Output[] | null> {
  const remote = makerOf(makers, maker);
  if (!remote) return null;
  const { prompt, images = [], styleImage, startFrame, endFrame, aspectRatio, resolution, count } = request;
  if (maker === "speech") {
    const { voice = Object.keys(VOICES)[0]! } = request;
    return [await speakText(remote, { id, diary, signal, model: SPEECH_MODEL, text: prompt, voice })];
  }
  const order = { id, diary, model: maker.id, prompt, signal };
  const sizeIn = (ratio = maker.aspectRatios[0]!) =>
    generatedSize(ratio, resolution ?? maker.defaultResolution);
  if (maker.mode === "video") {
    // The form knows one frame: no others may be dropped without a word.
    if (endFrame || images.length + (startFrame ? 1 : 0) > 1) {
      const message = "This maker starts from one picture and takes no others.";
      refuse(400, "frames_unsupported", { message });
    }
    const first = startFrame ?? images[0];
    const seconds = request.duration ?? maker.defaultDuration ?? 5;
    if (!first) return [await makeFilm(remote, { ...order, size: sizeIn(aspectRatio), seconds })];
    // Without a shape of its own, the film has that of its first frame.
    const frame = await readReference(first);
    const size = sizeIn(aspectRatio ?? nearestRatio(await describePicture(frame)));
    return [await makeFilm(remote, { ...order, size, seconds, startFrame: frame })];
  }
  const given = await Promise.all([...images, ...(styleImage ? [styleImage] : [])].map(readReference));
  if (maker.tool) {
    return makePictures(remote, { ...order, ...(await sayInWords(maker, request, given[0]!)) });
  }
  const style = styleImage ? "\n\nTake the look, not the content, of the last picture." : "";
  return makePictures(remote, {
    ...order,
    ...{ prompt: prompt + style, size: sizeIn(aspectRatio), count, images: given },
  });
}

/** What a tool does, said to a maker that changes pictures by words. */
async function sayInWords(
  { tool }: GenerationModel,
  { prompt, lightDirection = "none", aspectRatio = "16:9" }: GenerationRequest,
  picture: Buffer,
) {
  const { width, height } = await describePicture(picture);
  if (tool === "relight") {
    const from = lightDirection === "none" ? "" : ` The light comes from the ${lightDirection}.`;
    const words = `Change only the light of this picture: ${prompt}.${from} Keep everything else as it is.`;
    return { prompt: words, size: { width, height }, images: [picture] };
  }
  const size: PixelSize = expandedSize({ width, height }, aspectRatio);
  const canvas = await doAside("drawAmidst", picture, size);
  return {
    prompt: `Continue the scene into the clear parts. ${prompt}`,
    size,
    images: [canvas],
    isMasked: true,
  };
}
