export {
  type MergeNews,
  type MergeSide,
  mergeProjectDocuments,
  nameLayer,
} from "./documents";
