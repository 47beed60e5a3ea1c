export { connectedCamera } from "./overlay";
export { type Destination, RecorderSession, type SessionHost } from "./session";
export type { ProjectChoice, RecorderState, StudioTarget } from "./state";
