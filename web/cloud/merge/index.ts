export { type MergeNews, type MergeSide, mergeEntityGraphs, mergeProjectDocuments } from "./documents";
