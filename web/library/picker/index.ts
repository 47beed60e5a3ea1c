export * from "./request";
export * from "./targets";
