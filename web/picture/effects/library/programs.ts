export * as shaders from "@paper-design/shaders";
// Not among the package's exports, yet its fragment shaders are written for this stage. The version is pinned.
export { vertexShaderSource } from "../../../../node_modules/@paper-design/shaders/dist/vertex-shader.js";
