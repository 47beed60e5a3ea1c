export * from "./admin";
export * from "./backend";
export * from "./profile";
export * from "./projects";
export * from "./service";
export * from "./session";
export * from "./studio-api";
