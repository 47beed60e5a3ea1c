export * from "./destinations";
export * from "./file-names";
export * from "./file-targets";
export * from "./save-routes";
