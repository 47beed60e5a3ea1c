export { announceLibraryChange, onLibraryChange } from "./changes";
export { createLibraryListingService, type LibraryListing, libraryListingStore } from "./listing";
export { createListingLoader } from "./listing-loader";
export { createProjectIndexCache, type SavedProject } from "./project-index-cache";
export { projectIndexCache } from "./project-media";
export * from "./requests";
