import { renderFileName } from "../render/timeline";

type SavePicker = (options: object) => Promise<FileSystemFileHandle>;

const REVOKE_AFTER_MS = 60_000;

function download(film: File, name: string): void {
  const link = document.createElement("a");
  link.href = URL.createObjectURL(film);
  link.download = name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), REVOKE_AFTER_MS);
}

/** Asks where a film goes, and answers what puts it there; null when the person wants none. */
export async function askForRecordingFile(title: string): Promise<((film: File) => Promise<void>) | null> {
  const name = renderFileName(title, "mp4");
  const { showSaveFilePicker } = window as { showSaveFilePicker?: SavePicker };
  // A download ends before its film may go: the browser copies it into its own folder.
  if (!showSaveFilePicker) return async (film) => download(new File([await film.arrayBuffer()], name), name);
  try {
    const types = [{ description: "MP4 video", accept: { "video/mp4": [".mp4"] } }];
    const file = await showSaveFilePicker.call(window, { suggestedName: name, types });
    return async (film) => film.stream().pipeTo(await file.createWritable());
  } catch (error) {
    if ((error as Error).name === "AbortError") return null;
    throw error;
  }
}
