export * from "./desktop-status";
export * from "./error-message";
export * from "./labels";
