export { hasGraphicsCard } from "@ground/page";
export { coveredBox } from "./bounds";
export {
  copyForFilm,
  copySubtree,
  createOfflineWorld,
  type FilmCopy,
  liveSubtree,
  type SubtreeCopy,
} from "./copy";
export { fillEdges, paintGround } from "./ground";
export {
  createImageEncoder,
  type EncodedImage,
  type ImageEncoder,
  type ImageEncoderOptions,
  type ImagesResult,
  UnseenError,
} from "./images";
export { describeAwaitedFile, describeMissingFiles, MissingFilesError } from "./readiness";
export { OfflineScene, type OfflineSceneOptions } from "./scene";
export { isSceneStatic } from "./scene-motion";
export { OfflineSound, type SoundBlock } from "./sound";
