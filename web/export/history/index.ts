export {
  recordStillExport,
  recordUnfinishedVideoExport,
  recordVideoExport,
  type SavedStills,
} from "./record";
