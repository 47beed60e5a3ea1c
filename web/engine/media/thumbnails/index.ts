export { drawVideoClipThumbnails } from "./strip";
export {
  clearThumbnailCaches,
  copyClipThumbnails,
  dropClipThumbnails,
  forgetAssetThumbnails,
  nearestThumbnail,
  requestClipThumbnails,
  type Thumbnail,
  type ThumbnailRequest,
  thumbnailsAt,
} from "./thumbnails";
