export { type AudioBus, AudioClipDecoder, getAudioDecoder, type PlaybackWindow } from "./clip-decoder";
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
export { amplitudeOf } from "./loudness";
export { forgetLoadedPeaks, loadAssetPeaks, loadedAssetPeaks, readPeaks } from "./peaks";
export { TimeStretcher } from "./stretcher";
export {
  drawAudioClipWaveform,
  pixelsToSeconds,
  type TimelineRow,
  type WaveformLook,
} from "./waveform";
