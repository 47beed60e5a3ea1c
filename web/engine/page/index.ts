export * from "./file-permissions";
export * from "./graphics";
export * from "./leave-guard";
export * from "./notices";
export * from "./tab-state";
export * from "./turns";
export * from "./typing-target";
export * from "./unload-guard";
