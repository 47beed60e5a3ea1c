export { FrameCacheAtlas } from "./atlas";
export { VideoExportSource } from "./export";
export { FilmCanvas } from "./film-canvas";
export {
  filmPictures,
  holdFilmPictures,
  notePlayheadPicture,
  playheadServed,
  prepareFirstPicture,
} from "./film-pictures";
export { pictureAt } from "./frame-times";
export {
  FullFrameDecodeScheduler,
  pickFullFrame,
  registerFullFrameSource,
  releaseFullFrames,
} from "./full-frames";
export { KeyframeIndex } from "./keyframes";
export { paintSample } from "./paint-sample";
export { VideoPreviewSource } from "./preview";
export { VideoDecodeQueue } from "./queue";
export { noteShownPicture, shownPictureOf } from "./shown-picture";
export { decodeStillImage, drawingAddress } from "./still-image";
export { markMayHaveAlpha, mayHaveAlpha } from "./transparency";
