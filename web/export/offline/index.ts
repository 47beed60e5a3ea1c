export { assertEncoderSupports, ensureAacEncoder } from "./encoder";
export * from "./job";
export * from "./progress";
export { convertFrameCount, exportFrameRange, sceneFrameRange, sceneHasTransparency } from "./range";
export { exportSceneVideo } from "./scene-video";
