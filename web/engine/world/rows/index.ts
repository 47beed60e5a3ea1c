export * from "./apply";
export * from "./serialize";
