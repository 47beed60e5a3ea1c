export { recordUnfinishedVideoExport, recordVideoExport } from "./record";
