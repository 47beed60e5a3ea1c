export {
  createOfflineWorld,
  liveSubtree,
  rescaleFrameTimestamps,
} from "./copy";
export { normalizeSceneTransform, OfflineScene, type OfflineSceneOptions, resolverSystem } from "./scene";
export { createAudioWorkletUrl, OfflineSound, type SoundBlock } from "./sound";
export { type OfflineTemplates, registerOfflineTemplates } from "./templates";
