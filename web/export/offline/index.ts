import type { ExportEncoderFactory } from "./job";

export { takeSceneFilm } from "./film";
export * from "./job";
export * from "./progress";
export { convertFrameCount, exportFrameRange, sceneFrameRange, sceneHasTransparency } from "./range";

/** Renders a scene as a film. What encodes it is loaded with the first one. */
export const exportSceneVideo: ExportEncoderFactory = async (world, options) =>
  (await import("./scene-video")).exportSceneVideo(world, options);
