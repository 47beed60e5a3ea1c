import { refuse, Turns } from "../../server";
import type { Means } from "../make";
import type { GenerationRequest, Maker } from "../request";
import type { Output } from "../work";
import { drawPictures } from "./draw";
import { makeFilm } from "./film";
import { canSpeak, speak } from "./speech";
import { changePicture } from "./tools";

/** What the process that makes it needs. */
export type LocalMeans = Pick<Means, "seed" | "encoder" | "readReference">;

/** Makes what was asked for on this machine, in a process of its own. */
export async function makeHere(
  maker: Maker,
  request: GenerationRequest,
  given: Omit<LocalMeans, "readReference">,
  readReference: LocalMeans["readReference"],
): Promise<Output[]> {
  if (maker === "speech") {
    if (!canSpeak(request.prompt)) {
      refuse(400, "unknown_language", { message: "Velk itself speaks English only." });
    }
    return [{ bytes: await speak(request.prompt, request.voice), type: "audio/wav" }];
  }
  // One after the other: the service holds each whole while it hands it over.
  const turns = new Turns({ atOnce: 1 });
  const means = {
    ...given,
    readReference: (reference: string) => turns.take(() => readReference(reference)),
  };
  if (maker.tool) return [await changePicture(maker.tool, request, means)];
  return maker.mode === "video"
    ? [await makeFilm(maker, request, means)]
    : drawPictures(maker, request, means);
}
