import type { Means } from "../make";
import type { GenerationRequest, Maker } from "../request";
import type { Output } from "../work";
import { drawPictures } from "./draw";
import { makeFilm } from "./film";
import { speak } from "./speech";
import { changePicture } from "./tools";

/** Makes what was asked for on this machine, in a process of its own. */
export async function makeHere(
  maker: Maker,
  request: GenerationRequest,
  given: Omit<Means, "readReference">,
  readReference: Means["readReference"],
): Promise<Output[]> {
  if (maker === "speech") return [speak(request.prompt)];
  const means = { ...given, readReference };
  if (maker.tool) return [await changePicture(maker.tool, request, means)];
  return maker.mode === "video"
    ? [await makeFilm(maker, request, means)]
    : drawPictures(maker, request, means);
}
