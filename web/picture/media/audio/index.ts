export { AudioClipDecoder, getAudioDecoder } from "./clip-decoder";
export {
  type ClipPeaks,
  clearPeakCaches,
  clipPeaks,
  copyClipPeaks,
  coverPeakRange,
  dropClipPeaks,
  forgetAssetPeaks,
  requestClipPeaks,
} from "./clip-peaks";
export { amplitudeOf, SILENT_PEAK } from "./loudness";
export { forgetLoadedPeaks, loadAssetPeaks, loadedAssetPeaks, readPeaks } from "./peaks";
export { readPeakPieces } from "./samples";
export type { AudioBus } from "./scheduled-sound";
export type { PlaybackWindow } from "./sound-stream";
export { TimeStretcher } from "./stretcher";
export {
  drawAudioClipWaveform,
  pixelsToSeconds,
  type TimelineRow,
  type WaveformLook,
} from "./waveform";
