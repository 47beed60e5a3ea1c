export { createGifEncoder } from "./encoder";
