import { downloadFile, removeEmptyFile } from "@ground/desktop";
import { renderFileName } from "../render/timeline";

type SavePicker = (options: object) => Promise<FileSystemFileHandle>;

interface FilePlace {
  save(film: File, signal: AbortSignal): Promise<void>;
  discard(): Promise<void>;
}

/** Asks where a film goes; null when the person wants none. */
export async function askForRecordingFile(title: string): Promise<FilePlace | null> {
  const name = renderFileName(title, "mp4");
  const { showSaveFilePicker } = window as { showSaveFilePicker?: SavePicker };
  if (!showSaveFilePicker) {
    return {
      // A download ends before its film may go: the browser copies it into its own folder.
      save: async (film) => downloadFile(new File([await film.arrayBuffer()], name), name),
      discard: async () => {},
    };
  }
  try {
    const types = [{ description: "MP4 video", accept: { "video/mp4": [".mp4"] } }];
    const file = await showSaveFilePicker.call(window, { suggestedName: name, types });
    return {
      save: async (film, signal) => film.stream().pipeTo(await file.createWritable(), { signal }),
      discard: () => removeEmptyFile(file),
    };
  } catch (error) {
    if ((error as Error).name === "AbortError") return null;
    throw error;
  }
}
