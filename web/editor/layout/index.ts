export * from "./layout-provider";
