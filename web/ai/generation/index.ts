export { editSelectedImages, imageFillOf, resumeImageEdits } from "./edits";
export { generateMedia, requestMedia, resumeGenerations } from "./flows";
export {
  generatedMediaOf,
  readFirstConfig,
  readGenerationFacts,
  restoreGeneratedOriginal,
} from "./info";
export { REFUSED } from "./service";
export {
  defaultGenerationSettings,
  type GenerationMode,
  type GenerationSettings,
  MAX_IMAGE_REFERENCES,
  parseGenerationConfig,
  type SettingsOf,
} from "./settings";
