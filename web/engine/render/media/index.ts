export { EntityAudioNode, getEntityAudioBus, rootToEntityChain } from "./audio-bus";
export { type CaptionStyleDecoder, getCaptionDecoder, registerCaptionStyles } from "./caption";
export { getImageDecoder, type ImageDecoder } from "./image";
export { decodeImageWithFallback } from "./image-decode";
export { refreshAssetMedia, refreshMediaBinding, releaseDecoders } from "./release";
export { FrameSequenceDecoder, getSequenceDecoder } from "./sequence";
export { detectSvgTint, type SvgTint } from "./svg-tint";
export {
  collectShaderEffectReadiness,
  countVideosWithoutFrame,
  listPendingImageDecodes,
  prepareMediaForFrame,
  registerAdjustmentHosts,
  resetAudioDecoders,
  syncEntityAudio,
  syncEntityMedia,
  syncSequenceFill,
  syncVideoFill,
} from "./sync";
export { ensureVideoDecoder, type VideoSource } from "./video";
