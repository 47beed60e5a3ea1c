export type { StockBoard, StockSaveState } from "./boards";
export * from "./browse-memory";
export * from "./download";
export type { StockImage, StockOrientation } from "./image";
export type { StockCollectionEntry, StockFilter, StockImagePage } from "./page";
export * from "./page-cache";
export { thumbSigningDown, thumbsSigned } from "./signing";
export { apiStockSource, setStockShuffleSeed, stockShuffleSeed } from "./source";
