export { applyClassicLook, ClassicCaptionStyle } from "./classic";
