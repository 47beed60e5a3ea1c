export * from "./blending";
export * from "./controls";
export * from "./kinds";
export * from "./reading";
export * from "./selection";
