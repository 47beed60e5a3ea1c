export { createLibraryListingService, type LibraryListing, libraryListingStore } from "./listing";
export { createListingLoader } from "./listing-loader";
export { offerLibraryFiles, pullLibraryAsset, resolveProjectAsset } from "./project-import";
export { createProjectIndexCache, type SavedProject } from "./project-index-cache";
export { projectIndexCache } from "./project-media";
export { loadProjectPicture } from "./project-pictures";
export * from "./requests";
export { readStoredProjectList, storeProjectList } from "./saved-listing";
