import type { ServiceStatus } from "@contracts/service";
import { serviceStatus } from "@service/session/service";

const NOBODY: ServiceStatus["makers"] = { pictures: null, films: null, speech: null };

/** Who makes what is asked for; null until the service has said so. Reactive. */
export const knownMakers = (): ServiceStatus["makers"] | null =>
  serviceStatus() && { ...NOBODY, ...serviceStatus()!.makers };

/** Whether somebody writes down what is said; null until the service has said so. Reactive. */
export const canTranscribe = (): boolean | null => serviceStatus() && serviceStatus()!.transcribes === true;

/** Whether Velk draws such things itself, since no model can be reached. Reactive. */
export const isDrawnByVelk = (mode: "image" | "video"): boolean =>
  knownMakers()?.[mode === "image" ? "pictures" : "films"] === null;
