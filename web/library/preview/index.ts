export type { PreviewItem } from "./files";
export { MediaPreviewLightbox, type PreviewStep } from "./lightbox";
export { createMediaPlayer } from "./media-player";
