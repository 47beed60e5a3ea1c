export { exportConfigFor } from "./config";
export { type ExportControls, ExportProvider, useExport } from "./provider";
export {
  cancelRunningExport,
  type ExportEngine,
  type ExportProgressState,
  exportProgress,
  runExport,
} from "./run-export";
