export { holdCaptionPlace } from "./box";
export {
  accentColor,
  CAPTION_PRESETS,
  type CaptionMoment,
  type CaptionPreset,
  captionColor,
  captionPresetOf,
} from "./presets";
export { applyCaptionLook, CaptionStyle, setCaptionColor, setCaptionType } from "./style";
