import { registerFrameSystem } from "@engine/render/loop";
import { flushLiveReaders } from "./readers";

registerFrameSystem("syncDom", flushLiveReaders);

export * from "./ease-segments";
export { claimEditTicket, type EditTicketKind, watchStyleChoice } from "./edit-tickets";
export { getLiveEngine, registerLiveEngine, unregisterLiveEngine } from "./live-engine";
export * from "./memory";
export {
  createMountCulledCheck,
  createMountOutsideClipCheck,
  frameUsesOf,
  getMountRoots,
  type MountRootCache,
  type PaintState,
  waitForPaintedTime,
} from "./mounts";
export { templateSourceProbes } from "./program-lines";
export * from "./readers";
export * from "./sampling";
