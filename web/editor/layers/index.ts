export * from "./blending";
export * from "./controls";
