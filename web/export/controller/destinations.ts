import { factsOfFormat } from "@export/formats";
import { type ExportConfig, exportFileEnding, exportFormatLabel, isProResExport } from "@export/settings";
import { exportErrorMessage } from "@export/status";
import {
  canUseDirectoryPicker,
  canUseSaveFilePicker,
  DownloadFileTarget,
  downloadsFolder,
  type FileTarget,
  freeNameInFolder,
  isAbortError,
  lastPathComponent,
  NativeFileTarget,
  pickDirectory,
  pickNativeFolder,
  pickNativeVideoTarget,
  pickProResTarget,
  pickSaveFile,
} from "@export/targets";
import { removeEmptyFile } from "@ground/desktop";
import { toast } from "@ui/kit";
import { encoderFor } from "./run-export";

/** Where the film of one scene goes. */
export interface FilmDestination {
  target: FileTarget;
  /** Takes away what a film that was not finished leaves behind. */
  discard(): Promise<void>;
}

/** Nothing for a person who closes the picker; any other refusal is told. */
async function ask<Chosen>(pick: () => Promise<Chosen | null>): Promise<Chosen | null> {
  try {
    return await pick();
  } catch (error) {
    if (!isAbortError(error)) {
      toast.error("Couldn’t start the export", { description: exportErrorMessage(error) });
    }
    return null;
  }
}

const ofNative = (target: NativeFileTarget): FilmDestination => ({
  target,
  discard: () => target.dispose().catch(() => {}),
});

async function pickProRes(stem: string, config: ExportConfig): Promise<FilmDestination | null> {
  // Better to hear that there is no encoder before choosing a file.
  await encoderFor(config);
  const target = await pickProResTarget(`${stem}.mov`);
  return target && ofNative(target);
}

/** Asks where to save the film of a scene. */
export const pickFilmDestination = (stem: string, config: ExportConfig): Promise<FilmDestination | null> =>
  ask(async () => {
    if (isProResExport(config)) return pickProRes(stem, config);
    const { format = "mp4" } = config;
    const ending = exportFileEnding(config);
    const name = `${stem}.${ending}`;
    const native = await pickNativeVideoTarget(name, format);
    if (native.kind === "canceled") return null;
    if (native.kind === "picked") return ofNative(native.value);
    if (!canUseSaveFilePicker()) return { target: new DownloadFileTarget(name), discard: async () => {} };
    const accept = { [factsOfFormat(format).mime]: [`.${ending}`] };
    const types = [{ description: exportFormatLabel(config), accept }];
    const handle = await pickSaveFile({ suggestedName: name, types });
    return { target: handle, discard: () => removeEmptyFile(handle) };
  });

export interface FilmFolder {
  name: string;
  /** A file beside those that are there. Null when the person was asked and wants none. */
  place(stem: string, config: ExportConfig): Promise<FilmDestination | null>;
}

const nativeFolder = (path: string): FilmFolder => ({
  name: lastPathComponent(path),
  async place(stem, config) {
    const free = await freeNameInFolder(path, stem, exportFileEnding(config));
    return ofNative(new NativeFileTarget(free, { atomic: true }));
  },
});

type BrowserFolder = FileSystemDirectoryHandle | typeof downloadsFolder;

async function freeNameIn(folder: BrowserFolder, stem: string, extension: string): Promise<string> {
  const names = [`${stem}.${extension}`];
  for (let count = 2; count <= 999; count++) names.push(`${stem}-${count}.${extension}`);
  for (const name of names) {
    const isTaken = await folder.getFileHandle(name).then(
      () => true,
      // A folder of that name is in the way, too.
      (error: Error) => error.name === "TypeMismatchError",
    );
    if (!isTaken) return name;
  }
  return `${stem}-${Date.now()}.${extension}`;
}

const browserFolder = (folder: BrowserFolder): FilmFolder => ({
  name: folder.name,
  async place(stem, config) {
    if (isProResExport(config)) return pickProRes(stem, config);
    const name = await freeNameIn(folder, stem, exportFileEnding(config));
    const target: FileTarget = await folder.getFileHandle(name, { create: true });
    return { target, discard: () => folder.removeEntry(name).catch(() => {}) };
  },
});

/** Asks for a folder for the films of several scenes. */
export const pickFilmFolder = (): Promise<FilmFolder | null> =>
  ask(async () => {
    const native = await pickNativeFolder();
    if (native.kind === "canceled") return null;
    if (native.kind === "picked") return nativeFolder(native.value);
    return browserFolder(canUseDirectoryPicker() ? await pickDirectory() : downloadsFolder);
  });
