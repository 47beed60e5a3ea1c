import { pause } from "@engine/basics";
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
const REVOKE_AFTER_MS = 60_000;

function hand(address: string, name: string, isOpened = false): void {
  const link = document.createElement("a");
  link.href = address;
  if (isOpened) Object.assign(link, { target: "_blank", rel: "noopener" });
  else link.download = name;
  link.click();
}

async function fetchOutput(url: string): Promise<Response & { body: ReadableStream<Uint8Array> }> {
  const answer = await fetch(url, { credentials: "omit", redirect: "error" });
  if (!answer.ok || !answer.body) throw new Error(`Download failed (HTTP ${answer.status}).`);
  return answer as Response & { body: ReadableStream<Uint8Array> };
}

/** Hands over a file on the disk, and keeps it until the browser has copied it. */
async function downloadThroughFile(body: ReadableStream<Uint8Array>, name: string): Promise<void> {
  const folder = await navigator.storage.getDirectory();
  await folder.removeEntry(PENDING_FILE).catch(() => {});
  const handle = await folder.getFileHandle(PENDING_FILE, { create: true });
  await body.pipeTo(await handle.createWritable());
  const address = URL.createObjectURL(await handle.getFile());
  hand(address, name);
  await pause(REVOKE_AFTER_MS);
  URL.revokeObjectURL(address);
  await folder.removeEntry(PENDING_FILE).catch(() => {});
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
    const { body } = await fetchOutput(output.url);
    await body.pipeTo(await handle.createWritable());
    return "saved";
  }
  const answer = await fetchOutput(output.url);
  const length = Number(answer.headers.get("Content-Length") ?? Number.NaN);
  if (length <= MAX_IN_MEMORY) {
    const address = URL.createObjectURL(await answer.blob());
    hand(address, name);
    setTimeout(() => URL.revokeObjectURL(address), REVOKE_AFTER_MS);
    return "saved";
  }
  return new Promise((done) => {
    const save = () =>
      // The file is needed for longer than the person has to wait.
      downloadThroughFile(answer.body, name).then(
        () => done("saved"),
        () => {
          answer.body.cancel().catch(() => {});
          hand(output.url, name, true);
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
