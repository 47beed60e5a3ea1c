export * from "./live-mounts";
export {
  computeTemplateCameraTime,
  listTemplateCameraHoldRanges,
  registerTemplateCameraParams,
  registerTemplateTiming,
  type TemplateParams,
  type TemplateTiming,
} from "./template-camera";
export {
  type MediaSync,
  refreshLocalTimes,
  registerMediaSync,
  runTimeSystem,
  updateLocalTimes,
} from "./time-system";
export { formatCompactTimecode, formatTimecode } from "./timecode";
export * from "./timeline-index";
