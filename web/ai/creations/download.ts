import { pause } from "@ground/basics";
import { downloadFile, removeEmptyFile } from "@ground/desktop";
import { tellFailure, toast } from "@ui/kit";
import { createSignal } from "solid-js";
import { downloadId } from "./gallery/actions";
import type { GenerationJob, GenerationOutput } from "./jobs/record";
import { outputFileName } from "./library";

/** Larger films go through a file, since not every device has room for them in memory. */
const MAX_IN_MEMORY = 256 * 2 ** 20;
const PENDING_FILE = "velk-production-download-pending";
const LOCK = "velk-production-download";
/** Slow disks take a while to copy what they are handed. */
const COPY_MS = 60_000;

async function fetchOutput(url: string): Promise<Response & { body: ReadableStream<Uint8Array> }> {
  const answer = await fetch(url, { credentials: "omit", redirect: "error" });
  if (!answer.ok || !answer.body) throw new Error(`Download failed (HTTP ${answer.status}).`);
  return answer as Response & { body: ReadableStream<Uint8Array> };
}

/** Hands over a file on the disk. Answers what removes it, once the browser has copied it. */
async function downloadThroughFile(
  body: ReadableStream<Uint8Array>,
  name: string,
): Promise<() => Promise<void>> {
  const folder = await navigator.storage.getDirectory();
  const remove = () => folder.removeEntry(PENDING_FILE).catch(() => {});
  await remove();
  try {
    const handle = await folder.getFileHandle(PENDING_FILE, { create: true });
    await body.pipeTo(await handle.createWritable());
    await downloadFile(await handle.getFile(), name);
  } catch (error) {
    await remove();
    throw error;
  }
  return () => pause(COPY_MS).then(remove);
}

function openInNewTab(address: string): void {
  const link = document.createElement("a");
  Object.assign(link, { href: address, target: "_blank", rel: "noopener" });
  link.click();
}

type SavePicker = (options: object) => Promise<FileSystemFileHandle>;

/** Puts an output on the person's computer, or opens it where that can't be done. */
async function downloadOutput(job: GenerationJob, output: GenerationOutput): Promise<"saved" | "opened"> {
  const isImage = job.mode === "image";
  const name = outputFileName(job, output, "");
  const { showSaveFilePicker } = window as { showSaveFilePicker?: SavePicker };
  if (showSaveFilePicker) {
    const accept = { [isImage ? "image/*" : "video/*"]: [] };
    const types = [{ description: isImage ? "Image" : "Video", accept }];
    const handle = await showSaveFilePicker.call(window, { suggestedName: name, types });
    try {
      const { body } = await fetchOutput(output.url);
      await body.pipeTo(await handle.createWritable());
    } catch (error) {
      await removeEmptyFile(handle);
      throw error;
    }
    return "saved";
  }
  const answer = await fetchOutput(output.url);
  const length = Number(answer.headers.get("Content-Length") ?? Number.NaN);
  if (length <= MAX_IN_MEMORY) {
    await downloadFile(await answer.blob(), name);
    return "saved";
  }
  return new Promise((done) => {
    const save = () =>
      downloadThroughFile(answer.body, name).then(
        (removeFile) => {
          // The file is needed for longer than the person has to wait.
          done("saved");
          return removeFile();
        },
        () => {
          answer.body.cancel().catch(() => {});
          openInNewTab(output.url);
          done("opened");
        },
      );
    void (navigator.locks?.request(LOCK, save) ?? save());
  });
}

/** One download at a time. */
export function useOutputDownload() {
  const [downloading, setDownloading] = createSignal<string | null>(null);
  return {
    /** Which output it is, as `downloadId` names it. */
    downloading,
    async download(job: GenerationJob, output: GenerationOutput): Promise<void> {
      if (downloading()) return;
      setDownloading(downloadId(job, output));
      try {
        if ((await downloadOutput(job, output)) === "saved") toast.success("Download started");
        else {
          toast("Opened the output in a new tab", { description: "Use your browser’s save command." });
        }
      } catch (error) {
        if ((error as Error).name === "AbortError") return;
        tellFailure("Couldn’t download")(error);
      } finally {
        setDownloading(null);
      }
    },
  };
}
