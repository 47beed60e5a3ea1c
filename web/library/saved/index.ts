export { MediaLibraryTab } from "./media-library-tab";
