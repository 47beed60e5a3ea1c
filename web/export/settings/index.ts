export * from "./codecs";
export * from "./device-support";
export * from "./export-prefs";
export * from "./presets";
export * from "./scene-settings";
export * from "./sizes";
export * from "./still-settings";
