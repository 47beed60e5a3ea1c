export * from "./admin";
export * from "./backend";
export * from "./orvel-return";
export * from "./orvel-session";
export * from "./profile";
export * from "./service";
export * from "./session";
export * from "./team-invite";
