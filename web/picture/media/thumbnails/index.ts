export { drawVideoClipThumbnails } from "./strip";
export {
  clearThumbnailCaches,
  dropClipThumbnails,
  forgetAssetThumbnails,
  pictureMoment,
  requestClipThumbnails,
  type Thumbnail,
  type ThumbnailRequest,
  thumbnailAt,
} from "./thumbnails";
