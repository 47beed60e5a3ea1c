export * from "./build";
export * from "./features";
export * from "./preferences";
export * from "./settings-store";
export * from "./template-media";
