export * from "./features";
export * from "./settings-store";
