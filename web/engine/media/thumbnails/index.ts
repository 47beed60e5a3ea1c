export { clipStripLayout, drawVideoClipThumbnails } from "./strip";
export {
  clearThumbnailCaches,
  copyClipThumbnails,
  dropClipThumbnails,
  forgetAssetThumbnails,
  nearestThumbnail,
  overviewThumbnails,
  requestClipThumbnails,
  type Thumbnail,
  type ThumbnailRequest,
  thumbnailsAt,
} from "./thumbnails";
