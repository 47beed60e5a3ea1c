export * from "@document/world/core/timeline-index";
export { playedSpan } from "./played-span";
export {
  advanceClocks,
  type MediaSync,
  mediaSync,
  refreshLocalTimes,
  restsBesideScenes,
  runTimeSystem,
  updateLocalTimes,
} from "./time-system";
export { formatCompactTimecode, formatTimecode } from "./timecode";
