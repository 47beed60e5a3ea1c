export { alignAudioClips } from "./align";
export type { Alignment } from "./align-envelopes";
export { openMediaAnalysisStream } from "./analysis-copy";
export { renderVideoFilmstrip } from "./filmstrip";
export { type FrameChoice, type FrameSheet, renderFilmFrames, renderFrameSheets } from "./frame-sheets";
export type { MediaWindow } from "./grid";
export { renderWaveformImage, type Stretch } from "./waveform-image";
