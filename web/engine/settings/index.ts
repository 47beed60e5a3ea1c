export * from "./build";
export * from "./features";
export * from "./preferences";
export * from "./settings-store";
