/** A server that makes pictures, films or speech, or writes speech down, in the form that most of them speak. */
export interface RemoteMaker {
  /** With its last part, as in https://models.example/v1. */
  base: string;
  key: string;
  /** What it calls the models and voices of Velk's catalogue; "model" stands for all others. */
  names: ReadonlyMap<string, string>;
  /** The sizes that it takes; any, without a word. */
  sizes: readonly { width: number; height: number }[];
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

/** Who makes what; null for what this machine makes itself, or nobody does. */
export type Makers = Readonly<Record<"pictures" | "films" | "speech" | "listening", RemoteMaker | null>>;

export const readMakers = (env: NodeJS.ProcessEnv): Makers => ({
  pictures: readMaker("VELK_PICTURE_MAKER", env.VELK_PICTURE_MAKER),
  films: readMaker("VELK_FILM_MAKER", env.VELK_FILM_MAKER),
  speech: readMaker("VELK_SPEECH_MAKER", env.VELK_SPEECH_MAKER),
  listening: readMaker("VELK_LISTENER", env.VELK_LISTENER),
});
