export {
  draftStep,
  isDraftPlaybackActive,
  isScenePlaying,
  onPlaybackStopped,
  quantizeFrame,
  sourceParity,
  updateDraftPlayback,
} from "./draft-playback";
export { markActivity, onNextFrame } from "./idle";
export { layerMotion, type MotionEvaluation } from "./motion-pass";
export { layersDrawnAt, pictureDrawnAt } from "./picture-time";
export {
  type PerfSnapshot,
  type ProfileHotspot,
  type SampledProfile,
  summarizeProfileHotspots,
  velkPerfCount,
  velkPerfDraft,
  velkPerfEnable,
  velkPerfEnabled,
  velkPerfFormat,
  velkPerfFrame,
  velkPerfHot,
  velkPerfLongTask,
  velkPerfNested,
  velkPerfNestedMs,
  velkPerfReset,
  velkPerfResting,
  velkPerfSnapshot,
  velkPerfSystem,
  velkPerfTick,
} from "./profiler";
export { clearProjectReady, markProjectReady, waitForProjectReady } from "./readiness";
export {
  type EngineServices,
  engineServices,
  type FrameSystem,
  type FrameSystemName,
  frameSystems,
  type PerformancePanel,
  runFrameSystem,
} from "./registry";
export { guardFrameTick, setManualErrorReporter } from "./tick-error";
