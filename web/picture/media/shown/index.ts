export { EntityAudioNode, getEntityAudioBus, rootToEntityChain } from "./audio-bus";
export { type CaptionStyleDecoder, captionStyles, captionWordsOf, getCaptionDecoder } from "./caption";
export { type HeardClip, heardClips, sceneHasAudio } from "./heard";
export { awaitsManyPictures, finerPictures, getImageDecoder, type ImageDecoder, openPicture } from "./image";
export { decodeImageWithFallback } from "./image-decode";
export {
  closeProjectMedia,
  refreshAssetMedia,
  refreshAssetTiming,
  refreshMediaBinding,
  releaseDecoders,
} from "./release";
export { FrameSequenceDecoder, getSequenceDecoder } from "./sequence";
export { pictureForScale } from "./smaller";
export { type SurfaceSound, surfaceSoundOf } from "./surface-sound";
export { detectSvgTint, type SvgTint, svgTintOf } from "./svg-tint";
export {
  bringShownMedia,
  countVideosWithoutFrame,
  listPendingImageDecodes,
  resetAudioDecoders,
  shaderReadiness,
  syncEntityAudio,
  syncEntityMedia,
  syncSequenceFill,
  syncVideoFill,
} from "./sync";
export { ensureVideoDecoder, openVideo, type VideoSource } from "./video";
