import { createSignal } from "solid-js";
import { askBackend } from "../service";

type Made = "pictures" | "films" | "speech";

interface Told {
  /** For each, the models that a maker elsewhere has, null for all of them; or null where Velk itself makes it. */
  makers: Readonly<Record<Made, { models: readonly string[] | null } | null>>;
  /** Whether somebody can write down what is said. */
  transcribes: boolean;
}

const [told, setTold] = createSignal<Told | null>(null);

/** Who makes what is asked for; null until the service has said so. Reactive. */
export const knownMakers = (): Told["makers"] | null => told()?.makers ?? null;

let asking: Promise<Told | null> | undefined;

/** Finds out who makes things, once. What failed can be asked again. */
export function readMakers(): Promise<Told | null> {
  asking ??= askBackend<Partial<Told>>("/status").then(({ data }) => {
    if (!data) {
      asking = undefined;
      return null;
    }
    const nobody = { pictures: null, films: null, speech: null };
    return setTold({ makers: { ...nobody, ...data.makers }, transcribes: data.transcribes === true });
  });
  return asking;
}

/** Whether somebody writes down what is said; null until the service has said so. Reactive. */
export const canTranscribe = (): boolean | null => told()?.transcribes ?? null;

/** Whether Velk draws such things itself, since no model can be reached. Reactive. */
export const isDrawnByVelk = (mode: "image" | "video"): boolean => {
  const makers = knownMakers();
  return makers !== null && makers[mode === "image" ? "pictures" : "films"] === null;
};
