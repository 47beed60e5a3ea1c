export { type AudioBus, AudioClipDecoder, getAudioDecoder, type PlaybackWindow } from "./clip-decoder";
export { TimeStretcher } from "./stretcher";
