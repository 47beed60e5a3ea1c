export { desktopBridge, MainBridgeClient, mainBridgeClient } from "./bridge";
export { extensionOfMediaType } from "./file-extensions";
export {
  DESKTOP_FILE_HANDLE_KIND,
  DesktopFileHandle,
  type DesktopFileHandleRecord,
  downloadFile,
  ensureFileImportInput,
  FILE_IMPORT_INPUT_ID,
  isDesktopFileHandleRecord,
  materializeDesktopFile,
  openFilePicker,
  reviveDesktopFileHandle,
} from "./files";
