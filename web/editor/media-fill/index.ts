export { cropGuideOf, panFromSourceRect, scaleFromHandleDrag, snapCropPosition } from "./crop-drag";
export { CropGestures } from "./crop-gestures";
export { useFileAddress } from "./file-address";
export { MediaFillView, type MediaFillViewProps } from "./media-fill-view";
export { filmGrainTile, imageMaskStyle } from "./picture-look";
