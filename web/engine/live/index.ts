import { registerFrameSystem } from "@engine/render/loop";
import { flushLiveReaders } from "./readers";

registerFrameSystem("syncDom", flushLiveReaders);

export { getLiveEngine, registerLiveEngine, unregisterLiveEngine } from "./live-engine";
export * from "./readers";
