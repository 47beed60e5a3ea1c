export {
  type MergeNews,
  type MergeSide,
  mergeEntityGraphs,
  mergeProjectDocuments,
  nameLayer,
} from "./documents";
