export * from "./desktop-status";
export * from "./labels";
