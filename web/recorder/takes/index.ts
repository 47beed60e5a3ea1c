export * from "./directory";
export * from "./edit-writer";
export * from "./files";
export * from "./film";
export * from "./locks";
export * from "./recover";
export * from "./take-record";
export * from "./writer";
