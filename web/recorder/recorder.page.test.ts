/*
 * Runs the recorder in a real page, from capture to the finished file, with painted canvases and
 * oscillators in place of screens, cameras and microphones. Takes really are encoded and stored,
 * then read back and checked by their pixels, lengths and records. Several pictures carry a clock
 * that can be read out of the film again, which ties film time to page time. The desktop process
 * is played by a stubbed `desktop` object that answers messages. What a test opens goes into
 * `closers`, and is closed after it together with the removal of its takes.
 */
import { openMediaInput } from "@document/sources/container";
import { createRecordingEdit } from "@templates/families/recording/edit";
import { EncodedPacket, VideoSampleSink } from "mediabunny";
import { afterEach, expect, test, vi } from "vitest";
import { type FilmListener, type NativeScreenCapture, openScreenCapture } from "./capture";
import { renderForStudio } from "./delivery/studio";
import { renderTake } from "./render";
import { RecorderSession } from "./session";
import {
  deleteTakeFiles,
  listTakes,
  openTakeDirectory,
  openTakeWriter,
  probeRecording,
  readCursorTrack,
  readRawTake,
  readTakeCamera,
  recoverTake,
  type TakeRecord,
  takeFiles,
  takePoster,
  takesLeftBehind,
  writeCameraMeta,
  writeCursorPiece,
  writeFile,
  writeTakeRecord,
} from "./takes";

const OWNER = "ada";
/**
 * Tells which parts of a take a project already holds: the screen for "has-it", nothing for any
 * other.
 */
const arrivedParts = async (projectId: string) => (projectId === "has-it" ? (["screen"] as const) : []);
const closers: (() => void)[] = [];
afterEach(async () => {
  vi.unstubAllGlobals();
  // Closing comes before deleting, so that sessions and timers are at rest when the files go.
  // `splice` empties the list for the next test.
  for (const close of closers.splice(0)) close();
  for (const { id } of await listTakes()) await deleteTakeFiles(id);
});

/** A tone, as a microphone gives it. */
function playTone(): MediaStream {
  const audio = new AudioContext();
  const output = audio.createMediaStreamDestination();
  const tone = new OscillatorNode(audio);
  tone.connect(output);
  tone.start();
  // An audio context goes on running until closed, also when nobody holds its stream any more.
  closers.push(() => void audio.close());
  return output.stream;
}

/** A screen that turns from red to blue after a second, with a tone. */
function stubScreen() {
  const canvas = document.createElement("canvas");
  Object.assign(canvas, { width: 320, height: 180 });
  const context = canvas.getContext("2d")!;
  const start = performance.now();
  const paint = () => {
    context.fillStyle = performance.now() - start < 1000 ? "#ff0000" : "#0000ff";
    context.fillRect(0, 0, 320, 180);
    context.fillStyle = "#ffffff";
    // A small mark wanders along the lower edge by 100 pixels a second, so the canvas changes with
    // each painting and the stream goes on sending pictures.
    context.fillRect((performance.now() / 10) % 320, 170, 10, 10);
  };
  paint();
  const timer = setInterval(paint, 30);
  closers.push(() => clearInterval(timer));
  const stream = new MediaStream([
    ...canvas.captureStream(30).getVideoTracks(),
    ...playTone().getAudioTracks(),
  ]);
  // Another call replaces the stream that the spy hands out, which lets one test share a screen
  // twice.
  vi.spyOn(navigator.mediaDevices, "getDisplayMedia").mockResolvedValue(stream);
}

async function record(ms: number) {
  stubScreen();
  const capture = await openScreenCapture(
    { systemAudio: true, microphone: false },
    new AbortController().signal,
  );
  const session = await capture.begin(null, { ownerId: OWNER });
  // `recordedMs` leaves out the lead, so the film itself is at least this long.
  await vi.waitUntil(() => session.recordedMs() >= ms, { timeout: 30_000 });
  return session;
}

test("a take is whole on disk once it ends, and is rendered as it was edited", async () => {
  const session = await record(2400);
  const take = await session.stop();
  expect(take.durationMs).toBeGreaterThan(2300);
  expect([take.width, take.height, take.hasAudio]).toEqual([320, 180, true]);
  const directory = (await openTakeDirectory())!;
  // The pieces written during the recording must be gone once the take has been stopped.
  for await (const name of directory.keys()) expect(name).not.toContain("chunk");
  expect(await listTakes(OWNER)).toMatchObject([{ id: take.id, complete: true, awaitingStudio: true }]);
  // Takes are listed for their owner alone.
  expect(await listTakes("another")).toEqual([]);

  // Shortened to round numbers for the sum below: 2000 ms, less the cut of 500, less the 250 that
  // the last 500 ms save at double speed, leaves 1250.
  const source = { ...take, durationMs: 2000 };
  const edit = {
    ...createRecordingEdit(source),
    cuts: [{ id: "a", startMs: 400, endMs: 900, source: "manual" as const }],
    speeds: [{ id: "b", startMs: 1500, endMs: 2000, rate: 2 }],
    redactions: [
      {
        id: "c",
        startMs: 0,
        endMs: 2000,
        rect: { x: 0, y: 0, width: 0.5, height: 1 },
        mode: "mosaic" as const,
        strength: 1,
      },
    ],
  };
  const fractions: number[] = [];
  const film = await renderTake(edit, (await readRawTake(take.id))!, {
    signal: new AbortController().signal,
    onProgress: (fraction) => fractions.push(fraction),
  });
  const facts = await probeRecording(film.file);
  expect(facts).toMatchObject({ width: 1280, height: 720, hasAudio: true });
  // Half a second is cut, and another takes half as long.
  expect(Math.abs(facts.durationMs - 1250)).toBeLessThan(60);
  // Progress has to arrive at exactly 1, not merely near it.
  expect(fractions.at(-1)).toBe(1);
  await film.dispose();

  // The project gets the screen all the same; whoever sends it there has to keep the camera's film.
  const torn = { file: new File(["torn"], "camera.webm"), meta: { ...source, offsetMs: 0 } };
  const own = { signal: new AbortController().signal, corner: "top-left" as const, onProgress() {} };
  // The signal isn't aborted, so the unreadable camera film takes the path that warns and goes on
  // without it.
  const sent = await renderForStudio(edit, (await readRawTake(take.id))!, torn, own);
  expect([sent.camera, sent.lacksCamera]).toEqual([null, true]);
  await sent.dispose();
});

test("what a crash leaves of a take is recovered, without a torn end", async () => {
  const session = await record(1500);
  await session.stop();
  const film = (await readRawTake(session.id))!;
  const id = "interrupted";
  const writer = await openTakeWriter(id, "webm", "video/webm");
  // While the writer is open the take counts as being recorded, and recovery must keep its hands
  // off.
  await expect(recoverTake(id, OWNER)).rejects.toThrow("still recording or being recovered");
  // The record of a whole take, turned back into what stands on disk during a recording: not
  // complete, and without a length.
  const interrupted: TakeRecord = { ...(await listTakes(OWNER))[0]!, id, complete: false, durationMs: 0 };
  await writeTakeRecord({ ...interrupted, captureStorage: "chunks-v1" });
  const half = Math.floor(film.size / 2);
  await writer.write(film.slice(0, half));
  // The last 7 bytes are missing, so the second piece breaks off in the middle of something, as
  // when a process dies while writing.
  await writer.write(film.slice(half, film.size - 7));
  await writeCursorPiece(id, 0, [{ timeMs: 10, cx: 0.1, cy: 0.2 }]);
  await writeCursorPiece(id, 1, [{ timeMs: 1000, cx: 0.3, cy: 0.4, cursorType: "text" }]);
  // Gives the take up without closing or committing it, which leaves the pieces on disk as a crash
  // would.
  await writer.release();

  // By its picture people know it again.
  const poster = await createImageBitmap((await takePoster(id, 1200))!);
  // The poster is drawn to a canvas because pixels can't be read from an image bitmap directly.
  const look = new OffscreenCanvas(poster.width, poster.height).getContext("2d")!;
  look.drawImage(poster, 0, 0);
  const [red, , blue] = look.getImageData(100, 50, 1, 1).data;
  // At 1200 ms the screen has turned blue, so little red and much blue show that the poster comes
  // from the time asked for and not from the beginning.
  expect([poster.width, poster.height, red! < 50, blue! > 200]).toEqual([224, 126, true, true]);

  const recovered = await recoverTake(id, OWNER);
  expect(recovered).toMatchObject({ complete: true, awaitingStudio: true, width: 320 });
  expect(recovered.durationMs).toBeGreaterThan(1000);
  // Smaller than what was written: the torn rest after the last usable part is dropped, not kept.
  expect((await readRawTake(id))!.size).toBeLessThan(film.size - 7);
  // Both pointer pieces are joined, in the order of their numbers.
  expect(await readCursorTrack(id)).toMatchObject({
    provider: "native",
    samples: [{ cx: 0.1 }, { cx: 0.3 }],
  });
  await expect(openTakeWriter(id, "webm", "video/webm")).rejects.toThrow("This take already exists.");

  // It was killed when the countdown had just gone.
  await deleteTakeFiles(id);
  const early = await openTakeWriter(id, "webm", "video/webm");
  // With a lead of 60 s, longer than the film, all that was saved comes from before the beginning.
  // Recovery has nothing to give back and says so.
  await writeTakeRecord({ ...interrupted, captureStorage: "chunks-v1", leadMs: 60_000 });
  await early.write(film.slice(0, half));
  await early.release();
  await expect(recoverTake(id, OWNER)).rejects.toThrow("before anything of this recording was saved");
  // The refused take isn't offered either; just the whole one from the start of the test is left.
  expect(await takesLeftBehind([OWNER], arrivedParts)).toMatchObject([{ id: session.id }]);
});

test("only recordings that can still reach a project are offered", async () => {
  const session = await record(1200);
  await session.stop();
  const [take] = await listTakes(OWNER);
  // It was killed before its first piece was written.
  const withoutFilm = { ...take!, id: "without-film", complete: false };
  // A record alone, with no film beside it, is nothing to offer.
  await writeTakeRecord(withoutFilm);
  expect(await takesLeftBehind([OWNER], arrivedParts)).toMatchObject([{ id: session.id }]);
  expect(await takesLeftBehind(["another"], arrivedParts)).toEqual([]);
  // It was killed on its way into a project, and may have arrived.
  await writeTakeRecord({ ...take!, projectId: "lacks-it" });
  // The two differ only in their project: one doesn't have the screen yet, so its take is offered
  // again; the other does, so its take is cleared away.
  await writeTakeRecord({ ...take!, id: "arrived-unseen", projectId: "has-it" });
  expect(await takesLeftBehind([OWNER], arrivedParts)).toMatchObject([
    { id: session.id, projectId: "lacks-it" },
  ]);
  // Asking what was left behind has also removed the arrived take from the list, not just hidden
  // it.
  expect(await listTakes(OWNER)).not.toContainEqual(expect.objectContaining({ id: "arrived-unseen" }));
  // It was killed when the countdown had just gone.
  const early = { ...take!, id: "countdown", complete: false, captureStorage: "chunks-v1" as const };
  const writer = await openTakeWriter(early.id, "webm", "video/webm");
  // There is a readable film here, unlike above, but the lead of 60 s puts all of it before the
  // beginning.
  await writer.write((await readRawTake(session.id))!);
  await writer.release();
  await writeTakeRecord({ ...early, leadMs: 60_000 });
  expect(await takesLeftBehind([OWNER], arrivedParts)).toMatchObject([{ id: session.id }]);
  // The camera's film is only here: the screen's held still, or went into the project alone.
  const directory = (await openTakeDirectory())!;
  const film = (await readRawTake(session.id))!;
  for (const id of ["still-screen", "screen-alone"]) {
    await writeFile(directory, takeFiles.camera(id), film);
    // An offset of 0 lets the camera's film start together with the screen's.
    await writeCameraMeta(id, { offsetMs: 0, width: 320, height: 180, durationMs: 1000 });
  }
  // One take has a screen film that lies wholly before its beginning, the other a screen that has
  // arrived. In both the camera's film is the reason to keep them.
  await writeFile(directory, takeFiles.chunk("still-screen", 0), film);
  await writeTakeRecord({ ...early, id: "still-screen", leadMs: 60_000 });
  await writeTakeRecord({ ...take!, id: "screen-alone", projectId: "has-it" });
  const left = await takesLeftBehind([OWNER], arrivedParts);
  // The screen is in the project, so what the offer has to say is that the camera is missing
  // there.
  expect(left.find(({ id }) => id === "screen-alone")).toMatchObject({ lacksCamera: true });
  // The take from the start of the test and the two with a camera.
  expect(left).toHaveLength(3);
  await deleteTakeFiles("still-screen");
  await deleteTakeFiles("screen-alone");
  // It was killed between its arrival and the removal of its files.
  const { awaitingStudio: _, ...rest } = take!;
  // Delivered and no longer awaited: the next look at what was left behind finishes the removal,
  // so the film is gone as well.
  await writeTakeRecord({ ...rest, delivered: true });
  expect(await takesLeftBehind([OWNER], arrivedParts)).toEqual([]);
  expect(await readRawTake(session.id)).toBeNull();
});

test("a take begins when the countdown goes, also when its microphone is slow", async () => {
  const picture = clockPicture();
  const audio = new AudioContext();
  // Nothing is connected to this output yet, so the microphone's stream exists but carries no tone
  // until after the beginning.
  const output = audio.createMediaStreamDestination();
  closers.push(() => void audio.close());
  vi.spyOn(navigator.mediaDevices, "getDisplayMedia").mockResolvedValue(picture);
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockResolvedValue(output.stream);
  const capture = await openScreenCapture(
    { systemAudio: false, microphone: true },
    new AbortController().signal,
  );
  let clearedAt = 0;
  const session = await capture.begin(null, {
    ownerId: OWNER,
    async clear() {
      clearedAt = performance.now();
    },
  });
  // `begin` must come back without waiting for sound; the tone starts only below.
  expect(performance.now() - clearedAt).toBeLessThan(1500);
  const tone = new OscillatorNode(audio);
  tone.connect(output);
  tone.start();
  await vi.waitUntil(() => session.recordedMs() >= 1200, { timeout: 30_000 });
  expect(await session.stop()).toMatchObject({ hasAudio: true });
  const { leadMs = 0 } = (await listTakes(OWNER))[0]!;
  // The picture at `leadMs` is the first that counts as recorded.
  const [shown] = await clockIn((await readRawTake(session.id))!, [leadMs]);
  // The clock starts over every 4000 ms, hence the remainder: 100 shown against 3950 gives 150. A
  // picture from just before the clearing comes out near 4000, so being too early fails the test
  // too.
  const lateMs = (shown! - (clearedAt % 4000) + 4000) % 4000;
  expect(lateMs).toBeLessThan(250);
});

test("a recording is saved as a file, as it was cut and named", async () => {
  const { id } = await (await record(2400)).stop();
  const session = new RecorderSession(OWNER, {
    projects: async () => [],
    // A project must not be asked for when a film goes to the device, so asking for one is an
    // error here.
    openDestination: () => Promise.reject(new Error("Nobody asks for a project.")),
    trackRecorderEvent() {},
  });
  closers.push(() => session.dispose());
  await session.refreshTakes();
  expect(await session.openTake(id)).toBe(true);
  const { startMs } = session.state.document!.trim;
  session.edits.setTrim(startMs, startMs + 1000);
  // Not awaited: the export right after has to use the new name all the same. The colon and the
  // spare spaces must not reach the file name.
  void session.renameTake(id, " Short:  one ");
  const root = await navigator.storage.getDirectory();
  const asked: object[] = [];
  vi.stubGlobal("showSaveFilePicker", async (options: object) => {
    asked.push(options);
    // A file in the page's private storage serves as the one chosen, so the test can read back
    // what was saved.
    return root.getFileHandle("short.mp4", { create: true });
  });
  expect(await session.exportToDevice()).toBe(true);
  expect(asked).toMatchObject([{ suggestedName: "Short one.mp4" }]);
  const saved = await probeRecording(await (await root.getFileHandle("short.mp4")).getFile());
  // The screen's own size is kept, unlike in the first test, where the edit is rendered at 1280 ×
  // 720.
  expect(saved).toMatchObject({ width: 320, height: 180, hasAudio: true });
  expect(Math.abs(saved.durationMs - 1000)).toBeLessThan(60);
  // It can still go into a project.
  expect([session.state.phase, session.state.busy]).toEqual(["editing", false]);

  // The browser reports a closed file dialog as an AbortError. That is a choice and not a failure,
  // so the export answers false instead of throwing.
  vi.stubGlobal("showSaveFilePicker", () => Promise.reject(new DOMException("", "AbortError")));
  expect(await session.exportToDevice()).toBe(false);
  const full = session.saveToLibrary(() => Promise.reject(new Error("The library is full.")));
  await expect(full).rejects.toThrow("The library is full.");
  // After a failed saving the session has to be usable again.
  expect(session.state.busy).toBe(false);
});

/** A page begins to listen to the desktop process once. */
const listeners = new Map<string, (payload: never) => void>();

/** A recorder in the desktop application, with its bar open. */
async function openBar() {
  // What the desktop process answers, by channel. It is handed back to the tests, which change
  // entries while a session runs.
  const answers: Record<string, object> = {
    "velk:recorder-available": { available: true, version: 2, platform: "linux", pointer: "unsupported" },
    "velk:recorder-sources": { sources: [{ id: "screen:1:0", kind: "screen", name: "", bounds: null }] },
    "velk:recorder-select": { selected: true, bounds: null },
    "velk:recorder-microphone-level": { shown: true },
  };
  const told: { channel: string; data: unknown }[] = [];
  vi.stubGlobal("desktop", {
    platform: "linux",
    // The handlers outlive a single test, because the page registers them once. Each new `desktop`
    // object therefore goes on using the same map.
    on: (wire: string, heard: (payload: never) => void) => listeners.set(wire, heard),
    send(_: string, { id, channel, data }: { id: string; channel: string; data: unknown }) {
      told.push({ channel, data });
      // The answer comes after `send` has returned, as from another process, and carries the id by
      // which the asker knows it.
      queueMicrotask(() =>
        listeners.get("main:response")!({ id, ok: true, data: answers[channel] } as never),
      );
    },
  });
  const press = (action: string, value?: string) =>
    listeners.get("main:event")!({ channel: "velk:recorder-action", data: { action, value } } as never);
  const session = new RecorderSession(OWNER, {
    projects: async () => [],
    openDestination: () => Promise.reject(new Error("Nobody asks for a project.")),
    trackRecorderEvent() {},
  });
  closers.push(() => session.dispose());
  // The session asks for its sources by itself; the bar is opened once one of them has been
  // chosen.
  await vi.waitUntil(() => session.state.sourceId, { timeout: 30_000 });
  session.openBar();
  return { session, state: session.state, press, told, answers };
}

test("a microphone is tried out in the bar until the person does anything else", async () => {
  const tone = playTone();
  const microphone = vi.spyOn(navigator.mediaDevices, "getUserMedia");
  // Each request gets its own clone. Ending a tryout stops its track, and with a shared one the
  // next tryout would find a dead microphone.
  microphone.mockImplementation(async () => tone.clone());
  const { session, state, press, told, answers } = await openBar();
  const listen = async () => {
    // Some of the endings below close the bar or change the mode, so each round sets up all that
    // it needs.
    if (!state.barOpen) session.openBar();
    press("mode", "video");
    press("microphone", "on");
    press("microphone-test", "on");
    await vi.waitUntil(() => state.microphoneTest.status === "listening", { timeout: 30_000 });
    // The track most lately handed out, so that a test can see whether it was let go.
    return (await microphone.mock.results.at(-1)!.value).getAudioTracks()[0]!;
  };
  const levels = () =>
    told.flatMap(({ channel, data }) =>
      channel === "velk:recorder-microphone-level" ? (data as { level: number }).level : [],
    );
  await listen();
  // A tone as loud as can be has 3 dB less than the loudest sound.
  await vi.waitUntil(() => Math.abs((levels().at(-1) ?? 0) - 0.95) < 0.01, { timeout: 30_000 });
  // Levels go out on their own channel. While more than three further ones arrive, the bar's
  // picture must not be sent anew even once.
  const pictures = told.filter(({ channel }) => channel === "velk:recorder-overlay").length;
  const heard = levels().length;
  await vi.waitUntil(() => levels().length > heard + 3, { timeout: 30_000 });
  expect(told.filter(({ channel }) => channel === "velk:recorder-overlay")).toHaveLength(pictures);

  // Each way in which a tryout has to end, under the name that a failing check will show.
  const ends: Record<string, () => unknown> = {
    "another microphone": () => press("microphone", "off"),
    "a second press": () => press("microphone-test", "off"),
    "a screenshot": () => press("mode", "image"),
    "a recording": () => press("record"),
    "the bar closed": () => press("close"),
    "the application's end": () => void session.stopForShutdown(),
  };
  for (const [name, end] of Object.entries(ends)) {
    const track = await listen();
    end();
    // Looked at right after the action with no waiting between, so the microphone must be let go
    // at once.
    expect([track.readyState, state.microphoneTest.status], name).toEqual(["ended", "idle"]);
    // Pressing record starts a recording, which would be in the way of the next round.
    await session.discard();
  }
  const unseen = await listen();
  // The answer to a level can say that nobody sees it any more; that alone has to end the tryout.
  answers["velk:recorder-microphone-level"] = { shown: false };
  await vi.waitUntil(() => unseen.readyState === "ended", { timeout: 30_000 });
  answers["velk:recorder-microphone-level"] = { shown: true };

  // Stopping a track fires no "ended" event on it, so the session has to notice by other means
  // that the microphone is dead.
  (await listen()).stop();
  await vi.waitUntil(() => state.microphoneTest.status === "error", { timeout: 30_000 });
  expect(state.microphoneTest).toMatchObject({ message: expect.stringContaining("disconnected") });
  const last = await listen();
  session.dispose();
  // Disposing ends a running tryout as well. The clean-up disposes again, so a second call must do
  // no harm.
  expect(last.readyState).toBe("ended");
});

test("a recording waits for whoever lacks a microphone, is dropped while it counts, and ends with its screen", async () => {
  // The browser answers so when there is no microphone at all.
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockRejectedValue(new DOMException("", "NotFoundError"));
  const { session, state, press } = await openBar();
  const isIn = (phase: string) => vi.waitUntil(() => state.phase === phase, { timeout: 30_000 });
  press("microphone", "on");
  stubScreen();
  press("record");
  // Instead of failing or recording silently, the session stops here until the person agrees to go
  // on without sound.
  await isIn("audio-check");
  session.continueWithoutMissingAudio();
  await isIn("countdown");
  // The key that starts and stops also drops a recording that is still counting down, and the bar
  // stays open for another try.
  press("toggle");
  expect([state.phase, state.countdown, state.barOpen]).toEqual(["idle", 0, true]);

  press("microphone", "off");
  // A fresh stream, since the dropped recording has used the first.
  stubScreen();
  press("record");
  await isIn("recording");
  press("pause");
  expect(state.paused).toBe(true);
  press("resume");
  expect(state.paused).toBe(false);
  await vi.waitUntil(() => state.elapsedMs > 500, { timeout: 30_000 });
  const { value } = vi.mocked(navigator.mediaDevices.getDisplayMedia).mock.results.at(-1)!;
  const [picture] = ((await value) as MediaStream).getVideoTracks();
  // A page can't make a track fire this event by ending it, so it is sent by hand, as when the
  // person stops sharing in the browser.
  picture!.dispatchEvent(new Event("ended"));
  await isIn("editing");
  // The person didn't press stop, so the session has to say why the recording ended.
  expect(state.endedBecause).toMatch("screen");
  expect(state.barTake).toMatchObject({ id: state.document!.source.id, target: "new" });
});

/** A picture whose bright part grows from left to right within four seconds. */
function clockPicture(): MediaStream {
  const canvas = document.createElement("canvas");
  Object.assign(canvas, { width: 400, height: 100 });
  const context = canvas.getContext("2d")!;
  const paint = () => {
    context.fillStyle = "#000000";
    context.fillRect(0, 0, 400, 100);
    context.fillStyle = "#ffffff";
    // One pixel stands for 10 ms of `performance.now()`: 123 bright pixels mean 1230 ms. At 400
    // pixels, or 4 s, the clock starts over, so readings are compared by remainder.
    context.fillRect(0, 0, (performance.now() / 10) % 400, 100);
  };
  paint();
  const timer = setInterval(paint, 10);
  closers.push(() => clearInterval(timer));
  return canvas.captureStream(30);
}

/** Where a film is bright at these times, in milliseconds. */
async function lightOf(film: Blob, times: number[]): Promise<((x: number, y: number) => boolean)[]> {
  const input = await openMediaInput(film);
  const sink = new VideoSampleSink((await input.getPrimaryVideoTrack())!);
  const shown: ((x: number, y: number) => boolean)[] = [];
  // The sink counts in seconds, the tests in milliseconds. The answers come in the order of the
  // times asked for.
  for await (const sample of sink.samplesAtTimestamps(times.map((ms) => ms / 1000))) {
    const { displayWidth: width, displayHeight: height } = sample!;
    const context = new OffscreenCanvas(width, height).getContext("2d")!;
    sample!.draw(context, 0, 0);
    sample!.close();
    // Copied out, so the functions returned still work when the sample and the input are closed.
    const { data } = context.getImageData(0, 0, width, height);
    // Four bytes to a pixel, of which the red one is enough to tell white from black.
    shown.push((x, y) => data[4 * (y * width + x)]! > 127);
  }
  input.dispose();
  return shown;
}

/** What the clock showed in a film, in milliseconds. */
const clockIn = async (film: Blob, times: number[]): Promise<number[]> =>
  (await lightOf(film, times)).map(
    (isBright) => 10 * Array.from({ length: 400 }, (_, x) => isBright(x, 50)).filter(Boolean).length,
  );

test("the camera's film runs beside the screen's from the first moment on", async () => {
  vi.spyOn(navigator.mediaDevices, "getDisplayMedia").mockResolvedValue(clockPicture());
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockResolvedValue(clockPicture());
  const options = { systemAudio: false, microphone: false, cameraDeviceId: "camera" };
  const capture = await openScreenCapture(options, new AbortController().signal);
  // Lets the prepared encoders run for a while, so that both films may have a lead and the offset
  // between them matters.
  await new Promise((later) => setTimeout(later, 1300));
  const session = await capture.begin(null, { ownerId: OWNER });
  await vi.waitUntil(() => session.recordedMs() >= 1500, { timeout: 30_000 });
  await session.stop();

  const { leadMs = 0 } = (await listTakes(OWNER))[0]!;
  const { file, meta } = (await readTakeCamera(session.id))!;
  // Close together at first, where a wrong start would show, and wider apart later on, where drift
  // would.
  const times = [0, 50, 100, 200, 400, 800, 1200].map((ms) => leadMs + ms);
  const screen = await clockIn((await readRawTake(session.id))!, times);
  const camera = await clockIn(
    file,
    times.map((ms) => ms - meta.offsetMs),
  );
  // Brings the difference into −2000 to 2000 across the clock's restart: 20 on the screen and 3980
  // in the camera make 2040 − 2000 = 40 ms.
  const apart = screen.map((ms, index) => ((ms - camera[index]! + 6000) % 4000) - 2000);
  expect(Math.max(...apart.map(Math.abs))).toBeLessThan(120);
});

/** A clock as the desktop process films it: encoded, each picture with the time at which it was taken. */
async function filmClock() {
  const size = { width: 400, height: 100 };
  const canvas = new OffscreenCanvas(size.width, size.height);
  const context = canvas.getContext("2d", { alpha: false })!;
  let told: FilmListener | null = null;
  let decoderConfig: VideoDecoderConfig | null = null;
  const encoder = new VideoEncoder({
    output(chunk, meta) {
      // The encoder tells its configuration along with a chunk; the first one is kept, as the
      // capture needs it before any film is asked for.
      decoderConfig ??= meta?.decoderConfig ?? null;
      const packet = EncodedPacket.fromEncodedChunk(chunk);
      // Chunks carry page time in microseconds. Adding the page's origin gives the time of day,
      // which is passed on in seconds. Without a listener the picture is lost, as nobody is
      // filming.
      told?.picture(packet.clone({ timestamp: (performance.timeOrigin + chunk.timestamp / 1000) / 1000 }));
    },
    error: console.error,
  });
  encoder.configure({ codec: "avc1.42001f", ...size, latencyMode: "realtime" });
  let count = 0;
  let isBehind = false;
  let behindUntil = 0;
  const timer = setInterval(() => {
    const now = performance.now();
    // However late the page comes to it, the desktop process has ended the film by then.
    if (isBehind && now > behindUntil) return;
    context.fillStyle = "#000000";
    context.fillRect(0, 0, 400, 100);
    context.fillStyle = "#ffffff";
    // The clock fills just the upper 80 rows. The lower 20 stay black and turn white only while
    // something behind the window is shown.
    context.fillRect(0, 0, (now / 10) % 400, 80);
    if (isBehind) context.fillRect(0, 80, 400, 20);
    const frame = new VideoFrame(canvas, { timestamp: 1000 * now });
    // Every tenth picture can be decoded without those before it. Setting `count` to 0 makes the
    // next one such a picture, which a listener needs to begin with.
    encoder.encode(frame, { keyFrame: count++ % 10 === 0 });
    frame.close();
  }, 30);
  closers.push(() => {
    clearInterval(timer);
    encoder.close();
  });
  // The clock runs before anybody listens, simply to learn the decoder's configuration.
  await vi.waitUntil(() => decoderConfig);
  const capture: NativeScreenCapture = {
    ...size,
    frameRate: 30,
    decoderConfig: decoderConfig!,
    film(listener) {
      told = listener;
      count = 0;
      return () => {
        told = null;
      };
    },
    onEnded() {},
    stop() {},
  };
  return {
    capture,
    /** The recorded window vanishes for a moment, and what lies behind it is filmed until that is known. */
    async vanish() {
      isBehind = true;
      behindUntil = performance.now() + 100;
      await new Promise((later) => setTimeout(later, 100));
      const listener = told!;
      // Taken away before the break is told, so that no picture reaches the listener between the
      // two. It gets pictures again 300 ms later, starting with a key frame.
      told = null;
      listener.broken();
      isBehind = false;
      await new Promise((later) => setTimeout(later, 300));
      count = 0;
      told = listener;
    },
  };
}

test("a film from the desktop process is kept with the page's sound, without pauses and what lay behind a window", async () => {
  const { capture: filmed, vanish } = await filmClock();
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockResolvedValue(playTone());
  const options = { systemAudio: false, microphone: true };
  const capture = await openScreenCapture(options, new AbortController().signal, async () => filmed);
  await new Promise((later) => setTimeout(later, 500));
  const session = await capture.begin(null, { ownerId: OWNER });
  const moments: { filmMs: number; atMs: number }[] = [];
  const goOn = async () => {
    await new Promise((later) => setTimeout(later, 500));
    // Pairs the session's own count with the page's clock at the same instant. The film must later
    // show that clock time at that place.
    moments.push({ filmMs: session.recordedMs(), atMs: performance.now() });
    await new Promise((later) => setTimeout(later, 300));
  };
  await goOn();
  await vanish();
  await goOn();
  expect(session.pause()).toBe(true);
  // Longer than the 150 ms allowed below, so a pause left in the film, or counted wrongly, would
  // show at the last moment.
  await new Promise((later) => setTimeout(later, 700));
  expect(session.resume()).toBe(true);
  await goOn();
  const { durationMs, ...take } = await session.stop();
  expect(take).toMatchObject({ width: 400, height: 100, hasAudio: true });

  const { leadMs = 0 } = (await listTakes(OWNER))[0]!;
  const film = (await readRawTake(session.id))!;
  const shown = await clockIn(
    film,
    moments.map(({ filmMs }) => leadMs + filmMs),
  );
  for (const [index, { atMs }] of moments.entries()) {
    // The difference is brought into −2000 to 2000 as in the camera's test, so a film that runs
    // ahead counts as much as one that lags.
    const lateMs = ((atMs - shown[index]! + 6000) % 4000) - 2000;
    expect(Math.abs(lateMs)).toBeLessThan(150);
  }
  // A look every 40 ms over the whole film. The point in the lower strip is bright only in
  // pictures of what lay behind, so not one of those may have been kept, though they had been sent
  // before the break was known.
  const all = Array.from({ length: Math.floor(durationMs / 40) }, (_, at) => 40 * at);
  expect((await lightOf(film, all)).some((isBright) => isBright(200, 90))).toBe(false);
});

test("an area of the screen is recorded with what it shows", async () => {
  const canvas = document.createElement("canvas");
  Object.assign(canvas, { width: 400, height: 200 });
  const context = canvas.getContext("2d")!;
  const paint = () => {
    for (let x = 0; x < 400; x += 20) {
      // At a lightness of 15 % no colour channel goes above 77 of 255, so the stripes count as
      // dark however the hue falls.
      context.fillStyle = `hsl(${360 * Math.random()} 100% 15%)`;
      context.fillRect(x, 0, 20, 200);
    }
    context.fillStyle = "#ffffff";
    // The crop below starts at 200, 100 and is 200 × 100, so this square fills exactly its left
    // half.
    context.fillRect(200, 100, 100, 100);
  };
  paint();
  const timer = setInterval(paint, 30);
  closers.push(() => clearInterval(timer));
  vi.spyOn(navigator.mediaDevices, "getDisplayMedia").mockResolvedValue(canvas.captureStream(30));
  const crop = { x: 0.5, y: 0.5, width: 0.5, height: 0.5 };
  const capture = await openScreenCapture(
    { systemAudio: false, microphone: false, crop },
    new AbortController().signal,
  );
  const session = await capture.begin(null, { ownerId: OWNER });
  await vi.waitUntil(() => session.recordedMs() >= 800, { timeout: 30_000 });
  expect(await session.stop()).toMatchObject({ width: 200, height: 100 });
  const [first] = await lightOf((await readRawTake(session.id))!, [500]);
  // Bright on the left and dark on the right: a crop moved or scaled wrongly would fail at one of
  // the two points.
  expect([first!(50, 50), first!(150, 50)]).toEqual([true, false]);
});
