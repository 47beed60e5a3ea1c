/*
 * Runs the download hook against the browser's real private file system, with the network and the
 * save picker replaced. One test covers the way through a temporary file, the other the cleanup
 * after a failed request.
 */
import { createRoot } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { useOutputDownload } from "./download";
import type { GenerationJob } from "./jobs/record";

test("a film too large for memory is handed over at once, and kept while the browser copies it", async () => {
  vi.stubGlobal("showSaveFilePicker", undefined);
  // A response made from a stream carries no Content-Length; the size becomes NaN, fails the
  // comparison with the memory limit, and the film goes through a file.
  vi.stubGlobal("fetch", async () => new Response(new Blob(["a film"]).stream()));
  let [name, address] = ["", ""];
  vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(function (this: HTMLAnchorElement) {
    [name, address] = [this.download, this.href];
  });
  onTestFinished(() => {
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });
  const output = { url: "https://media.example/1.mp4", index: 0 };
  const job = { id: "1", mode: "video", prompt: "Waves", count: 1, outputs: [output] } as GenerationJob;
  const { download, downloading } = createRoot(useOutputDownload);
  await download(job, output);
  // The real fetch has to be back before the recorded address can be read.
  vi.unstubAllGlobals();
  expect([name, downloading(), await (await fetch(address)).text()]).toEqual(["Waves.mp4", null, "a film"]);
});

test("a download that fails leaves no empty file where the person wanted it", async () => {
  const folder = await navigator.storage.getDirectory();
  // The picker creates the file at once, so it already exists when the 404 arrives.
  vi.stubGlobal("showSaveFilePicker", () => folder.getFileHandle("Waves.mp4", { create: true }));
  vi.stubGlobal("fetch", async () => new Response(null, { status: 404 }));
  onTestFinished(() => void vi.unstubAllGlobals());
  const output = { url: "https://media.example/1.mp4", index: 0 };
  const job = { id: "1", mode: "video", prompt: "Waves", count: 1, outputs: [output] } as GenerationJob;
  await createRoot(useOutputDownload).download(job, output);
  await expect(folder.getFileHandle("Waves.mp4")).rejects.toThrow();
});
