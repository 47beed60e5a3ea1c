export { type MergeNews, type MergeSide, mergeProjectDocuments } from "./documents";
