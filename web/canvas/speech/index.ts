// Apart from the captions' looks: every drawing page loads those.
export {
  type CaptionStatus,
  generateSceneCaptions,
  type SceneCaptions,
  sceneAudioKey,
} from "./scene-captions";
export { transcodeAudioForTranscription } from "./speech-file";
export { type SpokenSegment, transcribeAsset } from "./transcript";
