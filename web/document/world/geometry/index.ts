export * from "./arc";
export * from "./matrix";
export * from "./measure";
export * from "./path";
export { PATH_COMMAND_PARAMETERS } from "./path-text";
export * from "./resize";
export * from "./segments";
export * from "./stored-path";
