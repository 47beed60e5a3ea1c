/*
 * Checks how file names are made fit and kept free, and how file targets open, write, finish and
 * drop a file. The desktop tests put a fake bridge on the window that records each request and
 * answers it at once, so that the order of requests can be compared as a list. The bridge is taken
 * away after each test, while the listener stays, because the page registers it once.
 */
import { type DesktopBridge, MAIN_CHANNELS, type MainRequestEnvelope } from "@contracts/channels";
import { Mp4OutputFormat, Output } from "mediabunny";
import { afterEach, expect, test } from "vitest";
import {
  addFileToDestination,
  DownloadFileTarget,
  finishTarget,
  freeFileName,
  imageFileName,
  lastPathComponent,
  NativeFileTarget,
  safeFileName,
  sanitizeFileStem,
  splitFileName,
} from ".";
import { ExportFileWriter } from "./writer";

type PageWithDesktop = { desktop?: DesktopBridge };
afterEach(() => {
  delete (window as PageWithDesktop).desktop;
});

/** The page listens once, for as long as it lives. */
let hear: (response: object) => void;

/** Answers as the desktop process does; gives what it was asked. */
function desktop(refuse = ""): string[] {
  const asked: string[] = [];
  // Channels that aren't listed here succeed too, with undefined as their data.
  const answers: Record<string, object> = {
    [MAIN_CHANNELS.FILE_WRITE_OPEN]: { id: "w1" },
    [MAIN_CHANNELS.FILE_WRITE_CLOSE]: { size: 4 },
  };
  (window as PageWithDesktop).desktop = {
    platform: "linux",
    tabs: true,
    getPathForFile: () => "",
    on(wire, callback) {
      // Kept outside of this function, because a bridge made for a later test may never see a
      // registration and still has to answer through the first one.
      if (wire === "main:response") hear = callback as never;
      return () => {};
    },
    async send(_wire, payload) {
      const { id, channel, data } = payload as MainRequestEnvelope;
      const { position, atomic } = (data ?? {}) as { position?: number; atomic?: boolean };
      // Parts that are missing or false fall out, but position 0 is falsy as well and has to be
      // let through: a first chunk reads as its channel and 0.
      asked.push([channel, atomic && "atomic", position].filter((part) => part || part === 0).join(" "));
      hear(
        channel === refuse ? { id, ok: false, error: "disk full" } : { id, ok: true, data: answers[channel] },
      );
    },
  };
  return asked;
}

// Ligatures are spelled out, runs of dashes shrink to one, and a name with nothing left becomes
// Export. Aux is a device name on Windows, so it gets an underscore. The mark U+202E turns the
// reading direction and would make an .exe look like a .png.
test.each([
  ["  Intro: part 1 / final.  ", "Intro- part 1 - final"],
  ["...", "Export"],
  ["a--b", "a-b"],
  ["ﬁlm\n2", "film-2"],
  ["Aux.", "_Aux"],
  ["a\u202egnp.exe", "agnp.exe"],
  ["é".repeat(200), "é".repeat(111)],
])("the name %j becomes the file name %j", (name, stem) => {
  expect(sanitizeFileStem(name)).toBe(stem);
});

// Unlike a stem, a whole file name keeps its double dashes and may come out empty. What stands
// before the first dot decides about device names: con.tar.gz is changed, console.log isn't.
// Shortening keeps the extension and cuts between joined emoji, never inside one.
test.each([
  ["C:\\films\\a--b.PNG", "C--films-a--b.PNG"],
  ["con.tar.gz", "_con.tar.gz"],
  ["console.log", "console.log"],
  ["\u200f.profile ", "profile"],
  ["..", ""],
  [`${"👩‍🚀".repeat(40)}.png`, `${"👩‍🚀".repeat(21)}.png`],
])("the file %j is saved as %j", (name, safe) => {
  expect(safeFileName(name)).toBe(safe);
});

test("file names are taken apart and kept free", () => {
  const taken = new Set(["frame.png", "frame (2).png", "notes"]);
  // Compares in lower case, so Frame.png meets frame.png, then frame (2).png, and ends at 3 with
  // its own capital kept.
  const isTaken = (name: string) => taken.has(name.toLowerCase());
  expect([freeFileName("Frame.png", isTaken), freeFileName("Notes", isTaken)]).toEqual([
    "Frame (3).png",
    "Notes (2)",
  ]);
  expect(splitFileName(".hidden")).toEqual({ stem: ".hidden", ext: "" });
  expect([imageFileName("a", 1, "png"), imageFileName("a", 3, "png")]).toEqual(["a.png", "a@3x.png"]);
  expect(lastPathComponent("/films/new/")).toBe("new");
});

test("a file of the desktop takes its place only when it is finished", async () => {
  const asked = desktop();
  const target = new NativeFileTarget("/films/a.mp4", { atomic: true });
  const writer = (await target.createWritable()).getWriter();
  await writer.write({ type: "write", data: new Uint8Array(4), position: 0 });
  await writer.close();
  // Closing the stream doesn't commit the file: no close request has gone out yet. That takes
  // finishTarget.
  expect(asked).toEqual([`${MAIN_CHANNELS.FILE_WRITE_OPEN} atomic`, `${MAIN_CHANNELS.FILE_WRITE_CHUNK} 0`]);
  await finishTarget(target);
  await target.dispose();
  // One request after the first two: disposing of a finished target neither aborts it nor releases
  // anything.
  expect([asked.slice(2), target.size]).toEqual([[MAIN_CHANNELS.FILE_WRITE_CLOSE], 4]);
});

test("a file that is not finished is dropped, and so is the leave to replace one", async () => {
  const asked = desktop();
  await new NativeFileTarget("/films/a.mp4", { atomic: true }).dispose();
  expect(asked).toEqual([MAIN_CHANNELS.EXPORT_RELEASE_GRANT]);
  const target = new NativeFileTarget("/films/a.mp4", { atomic: true });
  const writer = await ExportFileWriter.open(target);
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: false }), target: writer.target });
  await writer.abort();
  await output.cancel();
  await target.dispose();
  // Skips the release above and the opening. The writer lets go of its file on the first abort, so
  // cancelling the output and disposing add no second one.
  expect(asked.slice(2)).toEqual([MAIN_CHANNELS.FILE_WRITE_ABORT]);
});

test("a failed write says why and leaves nothing open", async () => {
  const asked = desktop(MAIN_CHANNELS.FILE_WRITE_CHUNK);
  const { writeFileNative } = await import("./destinations");
  await expect(writeFileNative("/films/a.png", new Blob(["abcd"]))).rejects.toThrow("disk full");
  // The abort comes last, so no close request followed the refused chunk.
  expect(asked.at(-1)).toBe(MAIN_CHANNELS.FILE_WRITE_ABORT);
});

test("a download holds what was written, wherever it was written", async () => {
  const target = new DownloadFileTarget("film.mp4");
  await expect(target.getFile()).rejects.toThrow("The download has not finished.");
  const writer = (await target.createWritable()).getWriter();
  // Written out of order on purpose: the end comes first and the start is filled in later. The
  // length is the furthest byte written, 3,000,000 + 2.
  await writer.write({ type: "write", data: Uint8Array.of(1, 2), position: 3_000_000 });
  await writer.write({ type: "write", data: Uint8Array.of(7), position: 0 });
  await writer.close();
  const file = await target.getFile();
  const bytes = new Uint8Array(await file.arrayBuffer());
  expect([file.type, bytes.length, bytes[0], bytes.at(-1)]).toEqual(["video/mp4", 3_000_002, 7, 2]);
});

test("files of one archive get names of their own", async () => {
  const archive = { kind: "zip" as const, name: "a.zip", files: [] };
  const names = [];
  // The same archive object is passed each time, so the second name meets the first, regardless of
  // case.
  for (const name of ["A.png", "a.png", "b.png"]) {
    names.push((await addFileToDestination(archive, name, new Blob(["x"]))).name);
  }
  expect(names).toEqual(["A.png", "a (2).png", "b.png"]);
});
