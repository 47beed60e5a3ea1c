export * from "./job";
export * from "./progress";
export * from "./scene-video";
