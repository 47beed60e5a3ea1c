export { announceLibraryChange, onLibraryChange } from "./changes";
export { createLibraryListingService, type LibraryListing, libraryListingStore } from "./listing";
export { createListingLoader } from "./listing-loader";
export * from "./requests";
