export * from "./job";
export * from "./start-render";
export { renderFileName } from "./timeline";
