export { type MergeSide, mergeProjectDocuments } from "./documents";
