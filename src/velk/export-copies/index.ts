export { FinishedExports, registerExportReadback } from "./read-back";
