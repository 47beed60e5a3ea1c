export { alignmentGuide, panFromSourceRect, scaleFromHandleDrag, snapCropOffset } from "./crop-drag";
export { MediaFillView, type MediaFillViewProps } from "./media-fill-view";
export { filmGrainTile, imageMaskStyle } from "./picture-look";
