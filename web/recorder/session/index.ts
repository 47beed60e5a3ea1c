export type { Destination, SessionHost } from "./core";
export { connectedCamera } from "./overlay";
export { RecorderSession } from "./session";
export type { ProjectChoice, RecorderState, StudioTarget } from "./state";
