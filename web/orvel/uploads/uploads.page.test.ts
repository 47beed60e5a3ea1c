/*
 * Tests uploading from the choice of files to the end of processing, mostly through the queue and
 * the sheet with a service that lives in memory. That service records the intents and the files it
 * took, so a test can compare what was sent with what the queue reports. Tests change single
 * methods of it to refuse, hold or break a transfer. The later ones check the reading of errors,
 * the status watcher under a false clock, the placing of the board menu and the dropping of files.
 */
import { createRoot } from "solid-js";
import { afterEach, expect, it, vi } from "vitest";
import type { BoardRecord } from "../boards/record";
import type { MediaItem, OrvelClient } from "../client";
import { buildBoardChooserOptions, placeBoardMenu } from "./board-chooser";
import { createFileDropTarget } from "./drop";
import { uploadFailure, uploadIssueFromResponse } from "./issue";
import { createUploadQueue, type UploadQueueOptions } from "./queue";
import { type DuplicateInfo, type UploadIntent, uploadCompletionMessage } from "./records";
import { createUploadSheet } from "./sheet";
import { createUploadStatusWatcher, mergeUploadStatus, type UploadStatusItem } from "./status";
import type { UploadIntentRequest, UploadTransport } from "./transport";

/**
 * Ends the Solid root of the queue opened last. Tests that open none through openQueue call the
 * empty function or an earlier disposer.
 */
let dispose = () => {};
afterEach(() => {
  dispose();
  vi.useRealTimers();
});

/**
 * Names depend only on the position, so two calls give different File objects with the same names:
 * "Wall 0.png", "Wall 1.png" and so on.
 */
const filesOf = (count: number, type = "image/png") =>
  Array.from({ length: count }, (_, at) => new File([`${at}`], `Wall ${at}.png`, { type }));

/** A service that keeps what arrives; `fate` may cut a transfer before or after its bytes are taken. */
function createService(fate: () => "arrives" | "breaks" | "unconfirmed" = () => "arrives") {
  const intents: UploadIntentRequest[] = [];
  const taken: string[] = [];
  const transport = {
    async intent(request: UploadIntentRequest) {
      intents.push(request);
      // The file's name serves as its id, which lets tests compare created items and taken files
      // with names directly.
      const payload = { id: request.fileName, method: "PUT", uploadUrl: "/up" };
      return { ok: true, status: 200, payload };
    },
    async transfer({ id }: UploadIntent) {
      const end = fate();
      // The order is the point: "breaks" throws before the file is noted as taken, "unconfirmed"
      // after it, as when only the answer is lost.
      if (end === "breaks") throw uploadFailure("upload_connection_failed");
      taken.push(id);
      if (end === "unconfirmed") throw uploadFailure("upload_confirmation_failed");
      return null;
    },
    prepare: async (file: File) => file,
    dimensions: async () => ({ width: 3, height: 2 }),
    hash: async ({ name }: File) => name,
    previewUrl: () => "blob:a",
    revokePreviewUrl() {},
    // Pauses between attempts end at once, so retries cost the tests no time.
    wait: async () => {},
    random: () => 0,
  };
  // The cast hides that importUrl is absent; a test that saves a link has to add it.
  return { transport: transport as unknown as UploadTransport, intents, taken };
}

function openQueue(transport: UploadTransport, more: Partial<UploadQueueOptions> = {}) {
  const created: MediaItem[] = [];
  const completed: [number, DuplicateInfo][] = [];
  // Gives the queue's reactive state an owner outside any component. Opening another queue
  // overwrites dispose, so a test that opens several ends each itself.
  const queue = createRoot((end) => {
    dispose = end;
    return createUploadQueue(transport, {
      details: () => ({}),
      perAssetDetails: () => false,
      onCreate: (item) => created.push(item),
      onComplete: (count, _, info) => completed.push([count, info]),
      onAuthRequired() {},
      ...more,
    });
  });
  return { queue, created, completed };
}

it("gets every file there once with one intent each, however often the connection breaks", async () => {
  for (let seed = 1; seed <= 4; seed++) {
    let state = seed;
    // A small generator with a fixed seed, so a failing run can be repeated exactly. Seed 1 gives
    // 48271 / 2147483647, about 0.00002, and the first transfer breaks.
    const random = () => (state = (state * 48271) % 2147483647) / 2147483647;
    const service = createService(() => {
      const chance = random();
      // About 40 of 100 transfers break, 20 arrive without confirmation and 40 succeed.
      return chance < 0.4 ? "breaks" : chance < 0.6 ? "unconfirmed" : "arrives";
    });
    const { queue, created } = openQueue(service.transport);
    queue.select(filesOf(20));
    let tries = 0;
    // Each round starts the queue again for what failed, 30 rounds at most.
    do {
      await queue.start();
      for (const { stage, issue } of queue.entries()) {
        // After each round an entry is either complete or has failed in a way that can be retried
        // and says why; none may be left in between.
        expect(
          stage === "complete" || (stage === "error" && issue!.retryable && issue!.message),
        ).toBeTruthy();
      }
    } while (queue.entries().some(({ stage }) => stage === "error") && ++tries < 30);
    const names = filesOf(20).map(({ name }) => name);
    // Comparing whole lists finds a file that was created twice as well as one that was lost.
    expect(created.map(({ id }) => id).sort()).toEqual(names.sort());
    // The names are in order already, because sort() on the line above changed the array itself.
    // An intent requested anew for a retry would show here as an extra name.
    expect(service.intents.map(({ fileName }) => fileName).sort()).toEqual(names);
    dispose();
  }
});

it("keeps the others going when a file is refused, and asks for no place of a file that is there", async () => {
  const service = createService();
  // Taken out before it is replaced, so the new function can hand the other files on to it.
  const { intent } = service.transport;
  service.transport.intent = async (request, ...rest) => {
    // The service knows this file already and gives no upload address, so it has to end as a
    // duplicate without a transfer.
    if (request.fileName === "Wall 0.png") {
      const payload = { id: "known", reused: true, duplicateScope: "library", title: "Known" };
      return { ok: true, status: 200, payload };
    }
    // A full quota can't be cured by trying again, hence the false expected for retryable below.
    if (request.fileName === "Wall 1.png") return { ok: false, status: 413, payload: { quota: true } };
    return intent(request, ...rest);
  };
  const { queue, completed } = openQueue(service.transport, {
    details: () => ({ title: "A", boardId: "b" }),
  });
  queue.select([...filesOf(4), new File(["a"], "a.txt", { type: "text/plain" })]);
  await queue.start();
  // Entries keep the order of choosing, and the text file stays listed with an error.
  expect(queue.entries().map(({ stage, issue }) => [stage, issue?.retryable])).toEqual([
    ["duplicate", undefined],
    ["error", false],
    ["complete", undefined],
    ["complete", undefined],
    ["error", false],
  ]);
  // Neither the duplicate nor the refused files may have sent any bytes.
  expect(service.taken).toEqual(["Wall 2.png", "Wall 3.png"]);
  // One title can't be that of several files.
  expect(service.intents[0]).toMatchObject({ boardId: "b" });
  expect(service.intents[0]!.title).toBeUndefined();
  // The three are the duplicate and the two that were sent; both refused files are left out.
  expect(uploadCompletionMessage(...completed[0]!)).toBe("3 files processed. 1 already existed.");
  // Files with names that are listed already add nothing, not even beside entries that have
  // finished.
  expect(queue.select(filesOf(2))).toBe(0);
  expect(queue.entries()).toHaveLength(5);
});

it("stops when it is told to, keeps what has arrived, and sends the rest later", async () => {
  const service = createService();
  const { transfer } = service.transport;
  // The first file arrives as usual, while the others hang until their signal is aborted, so the
  // stop surely meets them on their way.
  service.transport.transfer = (intent, file, options) =>
    file.name === "Wall 0.png"
      ? transfer(intent, file, options)
      : new Promise((_, reject) =>
          options.signal.addEventListener("abort", () => reject(uploadFailure("upload_cancelled"))),
        );
  const { queue, completed } = openQueue(service.transport);
  const stages = () => queue.entries().map(({ stage }) => stage);
  queue.select(filesOf(3));
  const sending = queue.start();
  await vi.waitFor(() => expect(stages()).toEqual(["complete", "uploading", "uploading"]));
  queue.stop();
  await sending;
  // Stopping is no failure: the two go back to the queue and no error is shown.
  expect([queue.uploading(), stages(), queue.error()]).toEqual([
    false,
    ["complete", "queued", "queued"],
    null,
  ]);
  service.transport.transfer = transfer;
  await queue.start();
  // Each start reports only what it completed itself, first one file and then the other two.
  expect(completed.map(([count]) => count)).toEqual([1, 2]);
  // Still three after the second start, so the stopped files used the intents they had.
  expect(service.intents).toHaveLength(3);
});

it("leaves no trace of what was cancelled", async () => {
  const service = createService();
  let end = (_: unknown) => {};
  // Ignores the signal on purpose: the transfer can still succeed after it was cancelled.
  service.transport.transfer = () => new Promise((resolve) => (end = resolve));
  const { queue, created, completed } = openQueue(service.transport);
  queue.select(filesOf(1));
  const sending = queue.start();
  await vi.waitFor(() => expect(queue.entries()[0]!.stage).toBe("uploading"));
  queue.clear();
  // The success comes after clear() and must create no item, report no completion and bring back
  // no entry.
  end(null);
  await sending;
  expect([queue.uploading(), queue.entries(), queue.error(), created, completed]).toEqual([
    ...[false, [], null, [], []],
  ]);
});

function openSheet(transport: UploadTransport) {
  // Only the library call is given; the cast covers the rest of the client.
  const client = { profileLibrary: async () => [] } as unknown as OrvelClient;
  const arrived: number[] = [];
  const sheet = createUploadSheet({
    ...{ transport, client, boards: async () => [], normalizeLink: (text) => text || null },
    ...{ onCreate() {}, onComplete: (count) => void arrived.push(count), onAuthRequired() {} },
  });
  return { sheet, arrived };
}

it("has what was chosen and typed there again after a press beside it, until it is thrown away", async () => {
  const service = createService();
  service.transport.importUrl = async () => ({ ok: true, status: 200, payload: { id: "linked" } });
  const { sheet } = openSheet(service.transport);
  const [first, ...others] = filesOf(3);
  sheet.open("file", [first!]);
  sheet.close();
  // Dropped on the wall.
  sheet.open("file", [first!, ...others]);
  sheet.close();
  sheet.open("url");
  sheet.setSourceUrl("https://example.com/a.png");
  await sheet.submit();
  // The link is saved; the files aren't.
  expect([sheet.isOpen(), sheet.state.mode, sheet.entries().length]).toEqual([true, "file", 3]);
  // Unlike close(), this throws away the files and the link, as the next opening shows.
  sheet.cancel();
  sheet.open();
  expect([sheet.entries().length, sheet.state.sourceUrl]).toEqual([0, ""]);
});

it("brings to their place what is on its way when Orvel is left, and counts what isn't there", async () => {
  const service = createService();
  const { transfer } = service.transport;
  let go = () => {};
  // Holds every transfer until go() is called, so the sheet is left while all are surely
  // unfinished.
  const held = new Promise<void>((resolve) => (go = resolve));
  service.transport.transfer = async (...sent) => {
    await held;
    // Fails at each attempt, so retrying can't save it and one file is missing in the end.
    if (sent[1].name === "Wall 4.png") throw uploadFailure("upload_connection_failed");
    return transfer(...sent);
  };
  const { sheet, arrived } = openSheet(service.transport);
  sheet.open("file", filesOf(5));
  // Not awaited, since it can't end before go() is called further down.
  void sheet.submit();
  await vi.waitFor(() => expect(service.intents.length).toBeGreaterThan(0));
  const left = sheet.leave();
  // Leaving closes the sheet at once, though the files are still on their way.
  expect([sheet.isOpen(), sheet.uploading()]).toEqual([false, true]);
  go();
  // The number of files that didn't arrive, here only "Wall 4.png"; the other four are reported as
  // completed.
  expect(await left).toBe(1);
  expect([arrived, service.taken.length]).toEqual([[4], 4]);
});

// Status 0 is what a request without any answer has. A quota turns retrying off even for a 500,
// and the code, message and stage in a payload go before those made from the status.
it.each([
  [503, null, { code: "upload_http_503", retryable: true }],
  [0, null, { code: "upload_connection_failed", retryable: true }],
  [500, { quota: true, error: "internal" }, { retryable: false, message: expect.stringMatching(/Retry it/) }],
  [415, { error: "no_picture", message: "No picture." }, { message: "No picture.", retryable: false }],
  [
    400,
    { code: "a", retryable: true, stage: "processing" },
    { code: "a", retryable: true, stage: "processing" },
  ],
])("reads an answer %s %o", (status, payload, issue) => {
  // The stage given here is only a fallback: the last row expects "processing" from its payload.
  // Fields that a row doesn't name aren't checked.
  expect(uploadIssueFromResponse(payload, status, "finalizing")).toMatchObject(issue);
});

it("asks about what is processed less and less often, and gives up on what nobody knows", async () => {
  // Starting the false clock at 0 makes the recorded times the milliseconds since the first
  // question.
  vi.useFakeTimers({ now: 0 });
  const processing = { id: "a", status: "processing", width: 3, height: 2, aspectRatio: 1.5 } as MediaItem;
  const asked: number[] = [];
  // Null stands for a failed request, which must not count as an absence however often it comes.
  let told: UploadStatusItem[] | null = null;
  const seen: UploadStatusItem[] = [];
  const watcher = createUploadStatusWatcher(
    {
      status: async () => {
        asked.push(Date.now());
        return told;
      },
      wait: (delayMs) => new Promise((done) => setTimeout(done, delayMs)),
      now: () => Date.now(),
    },
    { items: () => [processing], onUpdate: (_, item) => seen.push(item) },
  );
  watcher.watch([processing]);
  await vi.advanceTimersByTimeAsync(0);
  // A copy with the same id must not start a second cycle, which would show as another question at
  // 0.
  watcher.watch([{ ...processing }]);
  await vi.advanceTimersByTimeAsync(21_000);
  // The waits of 4000, 6400 and 10240 ms add up to these times.
  expect(asked).toEqual([0, 4000, 10_400, 20_640]);
  told = [{ id: "a", status: "processing" }];
  // The next wait is cut to 15000, so 20640 becomes 35640. The answer then is new, and the
  // following question comes 2500 later.
  await vi.advanceTimersByTimeAsync(20_000);
  // The first word of it is news.
  expect(asked.slice(4)).toEqual([35_640, 38_140]);
  told = [];
  // Questions at 42140, 48540 and 58780 each miss the item, and the third gives it up well within
  // this minute.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(seen.map(({ failure }) => failure?.code)).toEqual([undefined, "upload_status_missing"]);
  expect(watcher.pending()).toEqual([]);

  const ready = { id: "a", status: "ready", media: { width: 0, title: "New" } } as const;
  // The width of 0 is refused and the old 3 stays, while the title is taken over.
  expect(mergeUploadStatus(processing, ready)).toMatchObject({ width: 3, title: "New", status: "ready" });
  watcher.stop();
});

it("offers the library and the boards, and hangs their list where there is room", () => {
  const board = { id: "a", name: "Trips", slug: "trips", count: 1 };
  const boards: BoardRecord[] = [
    { ...board, visibility: "public" },
    { ...board, id: "b", count: 9, visibility: "private" },
  ];
  const options = buildBoardChooserOptions(boards, false);
  // The library comes first with an empty value. A public board shows its count, a private one
  // only that it is private.
  expect(options.map(({ value, meta }) => [value, meta])).toEqual([
    ["", "Your library"],
    ["a", "1 save"],
    ["b", "Private board"],
  ]);
  const field = { left: 700, top: 500, bottom: 548, width: 300 };
  // Below the field there are only 52 pixels, so the list goes up: 182 + 310 ends 8 above the
  // field's top. Its left of 488 leaves 12 to the window's right edge.
  expect(placeBoardMenu(field, { width: 800, height: 600 }, false, false)).toEqual({
    ...{ direction: "up", left: 488, top: 182, width: 300, maxHeight: 310 },
  });
  // Here the list fits below: it starts 8 under the field and 556 + 332 ends 12 above the window's
  // bottom.
  expect(placeBoardMenu(field, { width: 1200, height: 900 }, true, false)).toEqual({
    ...{ direction: "down", left: 700, top: 556, width: 300, maxHeight: 332 },
  });
});

it("takes files that are dragged over it, and leaves texts alone", () => {
  const shown: boolean[] = [];
  const dropped: string[] = [];
  const element = document.createElement("div");
  const target = createFileDropTarget(element, {
    enabled: () => true,
    onFeedback: (isShown) => shown.push(isShown),
    onDrop: (files) => dropped.push(...files.map(({ name }) => name)),
  });
  // Answers whether the target claimed the event. By default the related element is the target
  // itself, as when the pointer moves about within it.
  const drag = (name: string, file: File | null, relatedTarget: Element | null = element) => {
    const dataTransfer = new DataTransfer();
    if (file) dataTransfer.items.add(file);
    else dataTransfer.setData("text/plain", "a");
    // The event has to be cancelable, or defaultPrevented would stay false whatever the target
    // did.
    const event = new DragEvent(name, { dataTransfer, relatedTarget, bubbles: true, cancelable: true });
    element.dispatchEvent(event);
    return event.defaultPrevented;
  };
  expect([drag("dragover", null), drag("drop", null), shown]).toEqual([false, false, []]);
  const [file] = filesOf(1) as [File];
  expect([drag("dragenter", file), drag("dragleave", file), shown]).toEqual([true, false, [true]]);
  // With no related element the pointer has really left, so the feedback goes.
  drag("dragleave", file, null);
  expect(shown).toEqual([true, false]);
  drag("dragover", file);
  expect([drag("drop", file), dropped, shown]).toEqual([true, ["Wall 0.png"], [true, false, true, false]]);
  // A picture of the page itself.
  drag("dragstart", file);
  // While something from the page itself is dragged, even a file is ignored; dragend lifts that
  // again.
  expect([drag("dragover", file), drag("drop", file), shown.length]).toEqual([false, false, 4]);
  drag("dragend", file);
  expect(drag("dragover", file)).toBe(true);
  target.stop();
  // After stop() a drop is left to the browser.
  expect(drag("drop", file)).toBe(false);
});
