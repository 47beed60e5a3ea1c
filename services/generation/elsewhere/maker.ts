import { GENERATION_MODELS, type GenerationModel, type PixelSize } from "@contracts/generation";

/** A server that makes pictures, films or speech, or writes speech down, in the form that most of them speak. */
export interface RemoteMaker {
  /** With its last part, as in https://models.example/v1. */
  base: string;
  key: string;
  /** What it calls the models and voices of Velk's catalogue; "model" stands for all others. */
  names: ReadonlyMap<string, string>;
  /** The sizes that it takes; any, without a word. */
  sizes: readonly PixelSize[];
}

/** Reads https://:KEY@models.example/v1?model=NAME&sizes=1024x1024,1536x1024. A sentence says what is wrong. */
export function readMaker(setting: string, text: string | undefined): RemoteMaker | null {
  if (!text) return null;
  if (!URL.canParse(text) || !/^https?:\/\//.test(text)) {
    throw new Error(`${setting} must be an address such as https://:key@models.example/v1.`);
  }
  const address = new URL(text);
  const sizes = (address.searchParams.get("sizes") ?? "").split(",").filter(Boolean);
  return {
    base: `${address.origin}${address.pathname.replace(/\/+$/, "")}`,
    key: decodeURIComponent(address.password || address.username),
    names: new Map(address.searchParams),
    sizes: sizes.map((size) => {
      const [width, height] = size.split("x").map(Number);
      if (!(width! > 0 && height! > 0)) throw new Error(`${setting} holds "${size}", which is no size.`);
      return { width: width!, height: height! };
    }),
  };
}

/** What the maker calls a model of the catalogue. Tools that it has no name for are done by its first model that can. */
export function nameOf({ names }: RemoteMaker, id: string): string {
  const isTool = GENERATION_MODELS.some((model) => model.id === id && model.tool);
  const changer =
    isTool && GENERATION_MODELS.find((model) => model.references === "images" && names.has(model.id));
  return names.get(id) ?? names.get("model") ?? ((changer && names.get(changer.id)) || id);
}

/** The size whose shape comes nearest, and of those the one with the most similar number of pixels. */
export function sizeFor({ sizes }: RemoteMaker, wanted: PixelSize): PixelSize {
  const far = ({ width, height }: PixelSize) =>
    10 * Math.abs(Math.log((width * wanted.height) / height / wanted.width)) +
    Math.abs(Math.log((width * height) / wanted.width / wanted.height));
  return sizes.reduce((best, size) => (far(size) < far(best) ? size : best), sizes[0] ?? wanted);
}

/** Who makes what; null for what this machine makes itself, or nobody does. */
export type Makers = Readonly<Record<"pictures" | "films" | "speech" | "listening", RemoteMaker | null>>;

export const readMakers = (env: NodeJS.ProcessEnv): Makers => ({
  pictures: readMaker("VELK_PICTURE_MAKER", env.VELK_PICTURE_MAKER),
  films: readMaker("VELK_FILM_MAKER", env.VELK_FILM_MAKER),
  speech: readMaker("VELK_SPEECH_MAKER", env.VELK_SPEECH_MAKER),
  listening: readMaker("VELK_LISTENER", env.VELK_LISTENER),
});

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
