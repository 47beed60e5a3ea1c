export { desktopBridge, MainBridgeClient, mainBridgeClient } from "./bridge";
export { extensionOfMediaType } from "./file-extensions";
export {
  DesktopFileHandle,
  type DesktopFileHandleRecord,
  downloadFile,
  ensureFileImportInput,
  FILE_IMPORT_INPUT_ID,
  hasFileExtension,
  isDesktopFileHandleRecord,
  materializeDesktopFile,
  openFilePicker,
  removeEmptyFile,
  reviveDesktopFileHandle,
} from "./files";
