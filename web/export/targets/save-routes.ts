/*
 * Asks the person where exported output should go and gives back a target, a path or a destination
 * to write to. With a desktop bridge the desktop's dialogs come first; for images and sets of
 * files the browser's pickers follow, and last a plain download or an archive. A cancel ends the
 * search, while a failed dialog lets it move on to the next route. ProRes has no browser route.
 */
import { MAIN_CHANNELS } from "@contracts/channels";
import type { ExportFormat, StillFormat } from "@contracts/export-files";
import { stillFormatLabel } from "@export/settings";
import { desktopBridge, mainBridgeClient } from "@ground/desktop";
import { lastPathComponent, splitFileName, stillFormatMime } from "./file-names";
import { NativeFileTarget } from "./file-targets";

interface SaveFilePickerOptions {
  suggestedName?: string;
  types?: { description: string; accept: Record<string, string[]> }[];
}
interface PickerWindow {
  showSaveFilePicker?(options: SaveFilePickerOptions): Promise<FileSystemFileHandle>;
  showDirectoryPicker?(options: { mode: "readwrite"; startIn: string }): Promise<FileSystemDirectoryHandle>;
}
const pickers = () => globalThis as PickerWindow;

/**
 * Has to be true before pickSaveFile is called, which assumes that the picker exists and has no
 * fallback.
 */
export const canUseSaveFilePicker = (): boolean => typeof pickers().showSaveFilePicker === "function";
export const canUseDirectoryPicker = (): boolean => typeof pickers().showDirectoryPicker === "function";

/** How the browser's pickers tell that the person closed them. */
export const isAbortError = (error: unknown): boolean => (error as Error | null)?.name === "AbortError";

/** Call it before any long wait: the browser asks for a recent click. */
export const pickSaveFile = (options: SaveFilePickerOptions): Promise<FileSystemFileHandle> =>
  pickers().showSaveFilePicker!(options);
/**
 * Needs canUseDirectoryPicker to be true. The readwrite mode asks for leave to write together with
 * the choice of the folder.
 */
export const pickDirectory = (): Promise<FileSystemDirectoryHandle> =>
  pickers().showDirectoryPicker!({ mode: "readwrite", startIn: "downloads" });

/**
 * A cancel is an answer, so the caller stops there. Unavailable means that no answer was had, so
 * the caller may try another route.
 */
export type Picked<Value> = { kind: "picked"; value: Value } | { kind: "canceled" } | { kind: "unavailable" };

const askSavePath = (suggestedName: string, format: ExportFormat | StillFormat) =>
  mainBridgeClient.call(MAIN_CHANNELS.EXPORT_VIDEO_SAVE_DIALOG, { suggestedName, format });

/**
 * An empty path counts as a cancel just as null does, and the value function runs only when there
 * is a path.
 */
const pickedOrCanceled = <Value>(path: string | null, value: (path: string) => Value): Picked<Value> =>
  path ? { kind: "picked", value: value(path) } : { kind: "canceled" };

export async function pickNativeVideoTarget(
  suggestedName: string,
  format: ExportFormat,
): Promise<Picked<NativeFileTarget>> {
  if (!desktopBridge()) return { kind: "unavailable" };
  try {
    const { path } = await askSavePath(suggestedName, format);
    // An atomic target takes its place only when it is finished. Dispose of it even if nothing was
    // written, since that gives back the leave to replace the file.
    return pickedOrCanceled(path, (chosen) => new NativeFileTarget(chosen, { atomic: true }));
  } catch (error) {
    console.warn("[velk] native export dialog failed — using the browser save dialog", error);
    return { kind: "unavailable" };
  }
}

/**
 * Null stands both for a cancel and for a missing desktop. Nothing is caught here, so a dialog
 * that fails rejects to the caller.
 */
export async function pickProResTarget(suggestedName: string): Promise<NativeFileTarget | null> {
  if (!desktopBridge()) {
    console.warn("ProRes export requires the desktop app");
    return null;
  }
  const { path } = await mainBridgeClient.call(MAIN_CHANNELS.EXPORT_SAVE_DIALOG, {
    suggestedName,
  });
  return path ? new NativeFileTarget(path, { atomic: true }) : null;
}

export async function pickNativeFolder(): Promise<Picked<string>> {
  if (!desktopBridge()) return { kind: "unavailable" };
  try {
    const { path } = await mainBridgeClient.call(MAIN_CHANNELS.EXPORT_FOLDER_DIALOG);
    return pickedOrCanceled(path, (folder) => folder);
  } catch (error) {
    console.warn("[velk] native folder dialog failed — using the browser folder picker", error);
    return { kind: "unavailable" };
  }
}

/** A path in a folder that the person picked, under a name that is free there. */
export async function freeNameInFolder(folder: string, stem: string, extension: string): Promise<string> {
  const request = { folder, stem, ext: extension };
  return (await mainBridgeClient.call(MAIN_CHANNELS.EXPORT_FREE_NAME, request)).path;
}

export type ImageDestination =
  | { kind: "native"; path: string; name: string }
  | { kind: "handle"; handle: FileSystemFileHandle; name: string }
  | { kind: "download"; name: string };

/** Asks where to save one image; null after a cancel. */
export async function pickImageDestination(
  fileName: string,
  format: StillFormat,
): Promise<ImageDestination | null> {
  if (desktopBridge()) {
    try {
      const { path } = await askSavePath(fileName, format);
      // A cancel ends here with null; only a dialog that throws falls through to the browser's
      // picker.
      return path ? { kind: "native", path, name: path.split("/").at(-1) || fileName } : null;
    } catch (error) {
      console.warn("[velk] native image save dialog unavailable — using the browser route", error);
    }
  }
  if (canUseSaveFilePicker()) {
    // A JPEG may carry either of its usual endings. Other formats take theirs from the name, so
    // a.png gives .png, and the name must have an extension.
    const extensions = format === "jpg" ? [".jpg", ".jpeg"] : [`.${splitFileName(fileName).ext}`];
    const type = {
      description: `${stillFormatLabel(format)} image`,
      accept: { [stillFormatMime(format)]: extensions },
    };
    try {
      const handle = await pickSaveFile({ suggestedName: fileName, types: [type] });
      // The person may have typed another name than the suggested one, so the handle's own counts.
      return { kind: "handle", handle, name: handle.name };
    } catch (error) {
      // Closing the picker must not start a download. Other errors, such as a click that is too
      // long ago, go on to one.
      if (isAbortError(error)) return null;
      console.warn("[velk] save picker refused — downloading instead", error);
    }
  }
  return { kind: "download", name: fileName };
}

export type FilesDestination =
  | { kind: "native"; path: string; name: string }
  | { kind: "handle"; handle: FileSystemDirectoryHandle; name: string }
  | { kind: "zip"; name: string; files: { name: string; blob: Blob }[] };

/** Asks where to save several files; null after a cancel. */
export async function pickFilesDestination(archiveName: string): Promise<FilesDestination | null> {
  // Without a desktop bridge this comes back without asking anything, so the click is still recent
  // for the browser's picker below.
  const folder = await pickNativeFolder();
  if (folder.kind === "canceled") return null;
  if (folder.kind === "picked") {
    return { kind: "native", path: folder.value, name: lastPathComponent(folder.value) };
  }
  if (canUseDirectoryPicker()) {
    try {
      const handle = await pickDirectory();
      return { kind: "handle", handle, name: handle.name };
    } catch (error) {
      if (isAbortError(error)) return null;
      console.warn("[velk] folder picker refused — zipping instead", error);
    }
  }
  // Each call makes a new list, so that files gathered for one archive don't turn up in another.
  return { kind: "zip", name: archiveName, files: [] };
}
