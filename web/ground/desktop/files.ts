import { MAIN_CHANNELS } from "@contracts/channels";
import { fileBaseName } from "@ground/basics";
import { desktopBridge, mainBridgeClient } from "./bridge";
import { extensionOfMediaType } from "./file-extensions";

/** Marks the stored form of a desktop file; stored projects hold it, so it must never change. */
const DESKTOP_FILE_HANDLE_KIND = "velk-desktop-file";
export const FILE_IMPORT_INPUT_ID = "velk-file-import";

export interface DesktopFileHandleRecord {
  kind: typeof DESKTOP_FILE_HANDLE_KIND;
  path: string;
  name: string;
}

/** All files pass through one input element, so only one may be on its way at a time. */
let lastTransfer: Promise<unknown> = Promise.resolve();

/** A file on disk that the page knows by its path; looks like the browser's own file handle. */
export class DesktopFileHandle {
  readonly kind = "file";
  readonly name: string;
  private filePromise: Promise<File> | null = null;

  constructor(
    readonly path: string,
    name?: string,
  ) {
    this.name = name ?? fileBaseName(path);
  }

  /** A handle whose file is already at hand. */
  static fromFile(path: string, file: File): DesktopFileHandle {
    const handle = new DesktopFileHandle(path, file.name);
    handle.filePromise = Promise.resolve(file);
    return handle;
  }

  getFile(): Promise<File> {
    if (this.filePromise) return this.filePromise;
    const file = lastTransfer.then(() => materializeDesktopFile(this.path));
    lastTransfer = file.catch(() => {});
    this.filePromise = file;
    // A failed read is tried again by the next caller.
    file.catch(() => {
      if (this.filePromise === file) this.filePromise = null;
    });
    return file;
  }

  /** The next `getFile` reads the file again. */
  invalidate(): void {
    this.filePromise = null;
  }

  async queryPermission(_mode?: unknown): Promise<PermissionState> {
    return "granted";
  }

  async requestPermission(_mode?: unknown): Promise<PermissionState> {
    return "granted";
  }

  toJSON(): DesktopFileHandleRecord {
    return { kind: DESKTOP_FILE_HANDLE_KIND, path: this.path, name: this.name };
  }
}

export const isDesktopFileHandleRecord = (value: unknown): value is DesktopFileHandleRecord =>
  !!value && typeof value === "object" && (value as { kind?: unknown }).kind === DESKTOP_FILE_HANDLE_KIND;

/**
 * The handle of a record from this device's own database. Records in anything received from elsewhere must be
 * dropped before they get here: this handle reads whatever path they name.
 */
export const reviveDesktopFileHandle = (record: DesktopFileHandleRecord): DesktopFileHandle =>
  new DesktopFileHandle(record.path, record.name);

export function ensureFileImportInput(): HTMLInputElement {
  const present = document.getElementById(FILE_IMPORT_INPUT_ID);
  if (present instanceof HTMLInputElement) return present;
  const input = document.createElement("input");
  input.type = "file";
  input.id = FILE_IMPORT_INPUT_ID;
  input.tabIndex = -1;
  input.ariaHidden = "true";
  input.style.cssText =
    "position:fixed;left:-10000px;top:-10000px;width:1px;height:1px;opacity:0;pointer-events:none";
  document.body.append(input);
  return input;
}

/** The file at a path on disk. */
export async function materializeDesktopFile(path: string): Promise<File> {
  if (!desktopBridge()) throw new Error("The desktop file handle requires the desktop bridge.");
  const input = ensureFileImportInput();
  await mainBridgeClient.call(MAIN_CHANNELS.FILE_TRANSFER, {
    selector: `#${FILE_IMPORT_INPUT_ID}`,
    absolutePath: path,
  });
  const file = input.files?.[0];
  input.value = "";
  // Of a file that is gone the browser makes an empty one.
  if (!file?.size) throw new Error(`There is no file at ${path}, or nothing in it.`);
  return file;
}

type SystemPicker = (options: { multiple: boolean; startIn: string }) => Promise<FileSystemFileHandle[]>;

/** The files that the person chooses; none after a cancel. Files on disk come as handles where they can. */
export async function openFilePicker(
  accept = "image/*,video/*,audio/*,text/*",
  multiple = true,
): Promise<(File | FileSystemFileHandle | DesktopFileHandle)[]> {
  const desktop = desktopBridge();
  const systemPicker = (window as { showOpenFilePicker?: SystemPicker }).showOpenFilePicker;
  try {
    if (!desktop && systemPicker) return await systemPicker.call(window, { multiple, startIn: "downloads" });
    const files = await new Promise<File[]>((chosen) => {
      const input = document.createElement("input");
      input.type = "file";
      input.accept = accept;
      input.multiple = multiple;
      input.onchange = () => chosen([...(input.files ?? [])]);
      input.oncancel = () => chosen([]);
      input.click();
    });
    return files.map((file) => {
      const path = desktop?.getPathForFile(file);
      return path ? DesktopFileHandle.fromFile(path, file) : file;
    });
  } catch {
    return [];
  }
}

/** Whether a name ends as names of files do: "Interview 1.5" and "A lemon. Soft light" don't. */
export const hasFileExtension = (name: string): boolean => /\.(?=\w*[a-z])[a-z0-9]{2,5}$/i.test(name);

/** Saves a file through the page's downloads. */
export async function downloadFile(
  source: Blob | FileSystemFileHandle | DesktopFileHandle,
  name?: string,
): Promise<void> {
  const blob = source instanceof Blob ? source : await source.getFile();
  let downloadName = name || (blob instanceof File ? blob.name : "untitled");
  // A plain blob keeps the name that its caller gave.
  if (name && blob instanceof File && !hasFileExtension(name))
    downloadName += extensionOfMediaType(blob.type);
  const link = document.createElement("a");
  link.target = "_blank";
  link.download = downloadName;
  link.href = URL.createObjectURL(blob);
  document.head.append(link);
  link.click();
  link.remove();
  // Large downloads go on reading the address long after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 120_000);
}

/** Browsers make an empty file as soon as a new name is chosen. */
export async function removeEmptyFile(
  handle: FileSystemFileHandle & { remove?(): Promise<void> },
): Promise<void> {
  try {
    if ((await handle.getFile()).size === 0) await handle.remove?.();
  } catch {
    // Nothing there, or not ours to remove.
  }
}
