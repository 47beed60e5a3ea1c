export * from "./client";
export { ShareButton, ShareDialog } from "./share-button";
export { isShareToken } from "./token";
export { noteSharedView, noteSharedViewEnded } from "./visits";
