import { GENERATION_MODELS, type GenerationModel, type PixelSize } from "@contracts/generation";
import type { Makers, RemoteMaker } from "../../server";

/** What the maker calls a model of the catalogue. Tools that it has no name for are done by its first model that can. */
export function nameOf({ names }: RemoteMaker, id: string): string {
  const isTool = GENERATION_MODELS.some((model) => model.id === id && model.tool);
  const changer =
    isTool && GENERATION_MODELS.find((model) => model.references === "images" && names.has(model.id));
  return names.get(id) ?? names.get("model") ?? ((changer && names.get(changer.id)) || id);
}

/** What the maker calls one of Velk's voices; "voice" stands for all that it has no name for. */
export const voiceOf = ({ names }: RemoteMaker, voice: string): string =>
  names.get(voice) ?? names.get("voice") ?? voice;

/** The size whose shape comes nearest, and of those the one with the most similar number of pixels. */
export function sizeFor({ sizes }: RemoteMaker, wanted: PixelSize): PixelSize {
  const far = ({ width, height }: PixelSize) =>
    10 * Math.abs(Math.log((width * wanted.height) / height / wanted.width)) +
    Math.abs(Math.log((width * height) / wanted.width / wanted.height));
  return sizes.reduce((best, size) => (far(size) < far(best) ? size : best), sizes[0] ?? wanted);
}

/** What pages offer: the models that a maker has, null for all. What isn't named is made by Velk itself. */
export const describeMakers = ({ pictures, films, speech }: Makers) => {
  return {
    pictures: pictures && { models: offeredModels(pictures, "image") },
    films: films && { models: offeredModels(films, "video") },
    speech: speech && { models: null },
  };
};

/** A maker that goes by one name, or by those of the catalogue, takes them all. */
export function offeredModels({ names }: RemoteMaker, mode: GenerationModel["mode"]): string[] | null {
  const known = GENERATION_MODELS.flatMap((model) =>
    model.mode === mode && !model.tool && names.has(model.id) ? model.id : [],
  );
  return names.has("model") || known.length === 0 ? null : known;
}
