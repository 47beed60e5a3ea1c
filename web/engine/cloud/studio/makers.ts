import type { ServiceStatus } from "@contracts/service";
import { createSignal } from "solid-js";
import { askForStatus } from "../service";

type Told = Pick<ServiceStatus, "makers" | "transcribes">;

const [told, setTold] = createSignal<Told | null>(null);

/** Who makes what is asked for; null until the service has said so. Reactive. */
export const knownMakers = (): Told["makers"] | null => told()?.makers ?? null;

let asking: Promise<Told | null> | undefined;

/** Finds out who makes things, once. What failed can be asked again. */
export function readMakers(): Promise<Told | null> {
  asking ??= askForStatus().then(({ data }) => {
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
