export * from "./blending";
export * from "./controls";
export * from "./kinds";
export * from "./pace";
export * from "./reading";
export * from "./selection";
export * from "./text-writer";
