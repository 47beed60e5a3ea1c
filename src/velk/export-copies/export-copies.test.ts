import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { type Ground, type PageView, type ProcessGone, type Sender, signalSource } from "../../ground";
import type { RequestHandler } from "../../main/main-bridge";
import { exportCopiesArea } from "./area";
import { ExportCopyList } from "./copy-list";
import { FinishedExports } from "./read-back";

const MINUTE = 60_000;
const film = (noteId: number, path = `/${noteId}.mp4`) => ({
  noteId,
  userId: "ada",
  path,
  size: 1,
  mtimeMs: 1,
});

it("hands out one copy at a time, and each no more than four times", () => {
  const list = new ExportCopyList([{ ...film(1), size: -1, at: 0, tries: 0 }, "x"], 0);
  expect(list.size).toBe(0);
  list.add(film(1), 0);
  list.add(film(2), 1);
  expect(list.next(7, "ben", 2)).toBeNull();
  expect(list.next(7, "ada", 2)?.noteId).toBe(1);
  expect([list.next(8, "ada", 3), list.leasedPath(7, 3), list.leasedPath(8, 3)]).toEqual([
    null,
    "/1.mp4",
    null,
  ]);
  // An export came in between: the try doesn't count. A line that broke waits two minutes.
  list.finish(1, 7, "busy", 3);
  expect(list.next(7, "ada", 3)).toMatchObject({ noteId: 1, tries: 1 });
  list.finish(1, 8, "done", 4);
  list.finish(1, 7, "retry", 4);
  expect(list.next(7, "ada", 5)?.noteId).toBe(2);
  list.finish(2, 7, "done", 6);
  expect(list.next(7, "ada", 4 + 2 * MINUTE - 1)).toBeNull();
  for (let time = 2; time <= 4; time++) {
    const now = time * 11 * MINUTE;
    expect(list.next(7, "ada", now)?.tries).toBe(time);
    // Nobody gives it back: after ten minutes another may try.
    expect(list.next(8, "ada", now + MINUTE)).toBeNull();
  }
  expect(list.next(8, "ada", 55 * MINUTE)).toBeNull();
  expect(list.size).toBe(0);

  // The film was saved over: the older one can't be copied any more. After a day none can.
  list.add(film(3, "/a.mp4"), 0);
  list.add(film(4, "/a.mp4"), 0);
  expect(list.toJSON().map(({ noteId }) => noteId)).toEqual([4]);
  expect(list.next(7, "ada", 24 * 60 * MINUTE)).toBeNull();
});

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "velk-copies-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

it("lets a tab read only its own film, or the one lent to it, as long as it is the same", async () => {
  const finished = new FinishedExports();
  let isExporting = false;
  const start = () => {
    const ground = { facts: { dataFolder: folder } } as Ground;
    const handlers: Record<string, RequestHandler> = {
      ...exportCopiesArea({ ground }, finished, () => isExporting).handlers,
    };
    return (id: number) => {
      const gone = signalSource();
      const view = {
        id,
        onGone: gone.on,
        onNewDocument: signalSource().on,
        onMoved: signalSource<string>().on,
        onProcessGone: signalSource<ProcessGone>().on,
      } as unknown as PageView;
      const ask = (name: string, data?: object) =>
        handlers[`velk:export-${name}`]!(data, { view } as Sender) as Promise<Record<string, unknown>>;
      return { ask, close: gone.tell };
    };
  };
  const open = start();
  const [mine, other] = [open(1), open(2)];
  const path = join(folder, "film.mp4");
  writeFileSync(path, "0123456789");
  expect(await mine.ask("read-back", { path })).toBeNull();
  finished.rememberFinishedExport(1, path);
  const { size, mtimeMs } = await mine.ask("read-back", { path });
  expect(size).toBe(10);
  for (const spelled of [path, join(folder, "x", "..", "film.mp4"), `${folder}//film.mp4`]) {
    expect(await other.ask("read-back", { path: spelled })).toBeNull();
  }
  const slice = await mine.ask("read-back", { path, start: 8, end: 99, expect: { size, mtimeMs } });
  expect(Buffer.from(slice.data as Uint8Array).toString()).toBe("89");

  const job = { noteId: 5, userId: "ada", path, size, mtimeMs };
  for (const wrong of [{ noteId: 0 }, { noteId: 1.5 }, { size: 9 }, { path: join(folder, "no.mp4") }]) {
    expect(await mine.ask("copy-add", { ...job, ...wrong })).toBe(false);
  }
  expect(await other.ask("copy-add", job)).toBe(false);
  expect(await mine.ask("copy-add", job)).toBe(true);
  isExporting = true;
  expect(await other.ask("copy-next", { userId: "ada" })).toBeNull();
  isExporting = false;
  expect(await other.ask("copy-next", { userId: "ada" })).toEqual(job);
  expect(await other.ask("read-back", { path })).toEqual({ size, mtimeMs });
  writeFileSync(path, "another film");
  expect(await other.ask("read-back", { path, start: 0, end: 5, expect: { size, mtimeMs } })).toBeNull();
  other.close();
  expect(await other.ask("read-back", { path })).toBeNull();

  // The application starts again, once the list is on the disk.
  await expect.poll(() => start()(3).ask("copy-next", { userId: "ada" })).toEqual(job);
});
