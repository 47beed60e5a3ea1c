export * from "./graphics";
export * from "./leave-guard";
export * from "./tab-state";
export * from "./unload-guard";
