export * from "./build";
export * from "./features";
export * from "./settings-store";
