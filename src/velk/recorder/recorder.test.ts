/*
 * Runs the desktop app on a test ground with two displays and drives its recorder with the
 * messages that a tab's page sends. A test shows an overlay from the page, presses buttons inside
 * the floating bar and then reads two things: the bounds of the floating panes, and the actions
 * that came back to the page. Much of this happens a little later, so the tests wait with until
 * before they compare. They share one ground, one array of displays and the page's list of
 * actions. A test that changes the displays or filmsItself therefore puts them back at its end.
 */
import type { RecorderActionEvent, RecorderOverlay } from "@contracts/recorder-overlay";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import type { PageView, ScreenFacts } from "../../ground";
import { evaluate, startTestGround, type TestGround, until } from "../../ground/testing";
import { startDesktop } from "../../main/start";

vi.setConfig({ testTimeout: 90_000, hookTimeout: 90_000 });

/**
 * Requests are matched to their answers by id, because several may be under way at once. The page
 * agrees to tabs:prepare-leave by itself, so that a change of tabs doesn't wait for it. film()
 * resolves in both cases: with the size of the picture, or with the name of the error, so that a
 * refusal can be compared like a value. It stops its tracks at once, since the size is all that is
 * wanted.
 */
const TAB_PAGE = `<!doctype html><title>Tab</title><script>
  const waiting = new Map();
  window.actions = [];
  desktop.on("main:response", (answer) => waiting.get(answer.id)?.(answer));
  window.call = (channel, data) => new Promise((done, failed) => {
    const id = crypto.randomUUID();
    waiting.set(id, ({ ok, data, error }) => ok ? done(data) : failed(new Error(error)));
    desktop.send("main:request", { id, channel, data });
  });
  desktop.on("main:event", ({ channel, data }) => {
    if (channel === "velk:recorder-action") actions.push(data);
    if (channel === "tabs:prepare-leave") call("tabs:leave-result", { requestId: data.requestId, result: { ok: true } });
  });
  window.film = () => navigator.mediaDevices.getDisplayMedia({ video: true }).then((stream) => {
    const { width, height } = stream.getVideoTracks()[0].getSettings();
    stream.getTracks().forEach((track) => track.stop());
    return [width, height];
  }, (error) => error.name);
  window.first = call("tabs:state").then(() => call("tabs:did-paint"));
</script>`;

/**
 * The running ground sees changes to this array, so tests move, shrink or remove a display by
 * changing it in place. Right begins at x 1920, where Left ends: a place 180 from its left edge is
 * 2100 on the desktop.
 */
const screens: ScreenFacts[] = [
  { id: "1", name: "Left", primary: true, scale: 1, bounds: { x: 0, y: 0, width: 1920, height: 1080 } },
  { id: "2", name: "Right", primary: false, scale: 2, bounds: { x: 1920, y: 0, width: 1280, height: 720 } },
];
/**
 * Written as a listing builds them: the kind, the display's id and a closing 0.
 */
const [FIRST, SECOND] = ["screen:1:0", "screen:2:0"];

let ground: TestGround;
const home = () => ground.views[0]!;
/**
 * Without data, JSON.stringify gives undefined, which the template writes out as the word
 * undefined, so the script still parses and the page sends none.
 */
const call = <T>(view: PageView, channel: string, data?: unknown) =>
  evaluate<T>(view, `call(${JSON.stringify(channel)}, ${JSON.stringify(data)})`);
/**
 * The overlay is spread last, so a test can name another source than the second display.
 */
const show = (view: PageView, overlay: Partial<RecorderOverlay>) =>
  call(view, "velk:recorder-overlay", { sourceId: SECOND, ...overlay });
/**
 * Reads the whole list since it was last emptied, which is why the tests compare lengths or take
 * the last entry.
 */
const actions = () => evaluate<RecorderActionEvent[]>(home(), "actions");
/** The set-up bar or the record bar. */
const theBar = () => ground.floating.find(({ bounds }) => [920, 284].includes(bounds.width))!;
/**
 * Looks the bar up anew at each press, as its pane may have been replaced. The closing 0 gives the
 * script a plain result.
 */
const press = (id: string) => evaluate(theBar().view, `document.getElementById("${id}").click(); 0`);
/**
 * A complete, quiet state of the bar: no microphone, no problem, picker closed. Tests override
 * just the fields they are about.
 */
const setup = (more = {}) => ({
  sources: [
    { value: FIRST, label: "Left", kind: "screen" as const },
    { value: SECOND, label: "Right", kind: "screen" as const },
  ],
  sourceId: SECOND,
  microphone: false,
  microphones: [],
  microphoneInput: "off",
  listeningTo: "",
  microphoneProblem: "",
  targets: [{ value: "new", label: "New project" }],
  target: "new",
  mode: "video" as const,
  busy: false,
  shortcut: null,
  picking: false,
  ...more,
});

beforeAll(async () => {
  ground = await startTestGround({ "index.html": TAB_PAGE }, {}, { screens });
  await startDesktop(ground);
  // The page can be asked for something only once its pane stands. Waiting for its first promise
  // then makes sure that the tab has read its state and reported its paint before a test begins.
  await until(() => ground.panes[0]?.visible);
  await evaluate(home(), "first");
});
afterAll(() => ground.finish());

it("shows a page the screen that it has chosen, once", async () => {
  // Nothing has been chosen yet, so the request to film is refused.
  expect(await evaluate(home(), "film()")).toBe("NotAllowedError");
  const { sources } = await call<{ sources: unknown[] }>(home(), "velk:recorder-sources");
  expect(sources).toMatchObject([
    { id: FIRST, scaleFactor: 1 },
    { id: SECOND, scaleFactor: 2, bounds: { x: 1920, y: 0, width: 1280, height: 720 } },
  ]);
  // An id of the right form that the listing didn't hold is refused, and no choice is left behind
  // by it.
  await expect(call(home(), "velk:recorder-select", { id: "screen:9:0" })).rejects.toThrow(
    "no longer available",
  );
  await call(home(), "velk:recorder-select", { id: SECOND });
  expect(await evaluate(home(), "film()")).toEqual([1280, 720]);
  // The film before used up the choice. A page that wants to film again has to choose again.
  expect(await evaluate(home(), "film()")).toBe("NotAllowedError");
});

it("hides the window behind the set-up bar, and hears its presses", async () => {
  const window = ground.panes[0]!;
  expect(await show(home(), { kind: "setup", setup: setup() })).toEqual({ shown: "setup" });
  // The bar is centred on the second display: 1920 + (1280 - 920) / 2 = 2100. Its lower edge is at
  // 636 + 56 = 692, which leaves 28 below it.
  expect([window.visible, theBar().bounds]).toEqual([false, { x: 2100, y: 636, width: 920, height: 56 }]);
  const bar = theBar().view;
  await until(() => evaluate(bar, `document.getElementById("source-label")?.textContent === "Right"`));
  // The bar doesn't open its picker alone: it tells the page, and the page answers with a set-up
  // whose picking is true. The test plays that part of the page here.
  await press("source");
  await until(async () => (await actions()).length);
  await show(home(), { kind: "setup", setup: setup({ picking: true }) });
  // It grows upwards: 240 + 452 is 692 again, so the row of buttons doesn't move under the
  // pointer.
  expect(theBar().bounds).toMatchObject({ y: 240, height: 452 });
  await until(() => evaluate(bar, `document.querySelectorAll(".tile").length === 2`));
  await evaluate(bar, `document.querySelector(".tile").click(); 0`);
  await press("record");
  // One action came from the source button. The tile adds two, the source and the closing of the
  // picker, and the record button adds the fourth.
  await until(async () => (await actions()).length === 4);
  expect(await actions()).toEqual([
    { action: "picker", value: "open" },
    { action: "source", value: FIRST },
    { action: "picker", value: "closed" },
    { action: "record" },
  ]);

  const tellLevel = () => call(home(), "velk:recorder-microphone-level", { level: 0.5 });
  await show(home(), { kind: "setup", setup: setup({ microphone: true, microphoneInput: "on" }) });
  // The answer tells whether a bar took the level, so it is true here and false at the end of the
  // test, when there is no bar.
  expect(await tellLevel()).toEqual({ shown: true });
  await until(() =>
    evaluate(bar, `document.getElementById("listen").style.getPropertyValue("--level") === "0.5"`),
  );
  await press("listen");
  await until(async () => (await actions()).length === 5);
  expect((await actions()).at(-1)).toEqual({ action: "microphone-test", value: "on" });
  // What goes wrong with it stands above the row, which stays where it is.
  const problem = setup({ microphoneProblem: "The microphone is not connected." });
  // Goes into the picker and out again with the problem still there, so that the last step shows
  // the bar returning to its smaller size. The lower edge stays at 692: 604 + 88 and 240 + 452.
  for (const [picking, y, height] of [
    [false, 604, 88],
    [true, 240, 452],
    [false, 604, 88],
  ] as const) {
    await show(home(), { kind: "setup", setup: { ...problem, picking } });
    expect(theBar().bounds).toMatchObject({ y, height });
  }
  await show(home(), { kind: "setup", setup: setup() });
  expect(theBar().bounds).toMatchObject({ y: 636, height: 56 });
  // Its lists open above the row, too.
  await press("target");
  // Unlike the picker, this list makes room without a new set-up from the page. 550 + 142 is 692
  // once more.
  await until(() => theBar().bounds.height === 142);
  expect(theBar().bounds.y).toBe(550);
  await evaluate(bar, `document.querySelector("#choices button").click(); 0`);
  // Choosing an entry both reports the target and closes the list, and the two may arrive one
  // after the other.
  await until(async () => (await actions()).at(-1)!.action === "target");
  await until(() => theBar().bounds.height === 56);
  const { bounds } = screens[1]!;
  // The display shrinks while the bar stands on it, with no message from the page. The bar has to
  // find its new place alone: 500 - 28 - 56 = 416 down, and 1920 + (1000 - 920) / 2 = 1960 across.
  screens[1] = { ...screens[1]!, bounds: { ...bounds, width: 1000, height: 500 } };
  await until(() => theBar().bounds.y === 416);
  expect(theBar().bounds).toMatchObject({ x: 1960, height: 56 });
  screens[1] = { ...screens[1]!, bounds };
  await until(() => theBar().bounds.y === 636);
  // A second launch brings it forward; the film isn't to show it.
  window.show();
  // A repeated set-up doesn't hide the window that was brought forward; the countdown, which comes
  // right before the film, does.
  await show(home(), { kind: "setup", setup: setup() });
  expect(window.visible).toBe(true);
  await show(home(), { kind: "countdown", count: 3 });
  expect(window.visible).toBe(false);
  // With nothing left to show, the window is back and the floating panes are closed.
  await show(home(), { kind: "none" });
  expect([window.visible, ground.floating.length]).toEqual([true, 0]);
  expect(await tellLevel()).toEqual({ shown: false });
});

it("has an area chosen on the display itself, and leaves it free once it is recorded", async () => {
  const wide = { x: 10, y: 20, width: 5000, height: 300 };
  await evaluate(home(), "actions.length = 0");
  // The area is far wider than the display. It is cut to the width of 1280, and then it fits only
  // with its left edge at 0, which is why the actions below begin with 0 and not 10.
  await show(home(), { kind: "setup", setup: setup(), area: wide });
  // The chooser covers the whole display and is told from the bar, 920 wide, by its width.
  const [chooser] = ground.floating.filter(({ bounds }) => bounds.width === 1280);
  expect(chooser!.bounds).toEqual({ x: 1920, y: 0, width: 1280, height: 720 });
  // This is the text of an expression, not an element: it is pasted into the scripts that run
  // inside the chooser.
  const width = `document.getElementById("width")`;
  await until(() => evaluate(chooser!.view, `${width}?.value === "1280"`));
  // A value set by a script fires no change event, so the test sends one itself.
  await evaluate(chooser!.view, `${width}.value = "500"; ${width}.dispatchEvent(new Event("change")); 0`);
  await until(async () => (await actions()).length);
  expect(await actions()).toEqual([{ action: "area", value: "0,20,500,300" }]);
  // A number that is typed counts when the field is left, also for a press beside the frame.
  await evaluate(
    chooser!.view,
    `document.documentElement.setPointerCapture = () => {};
    ${width}.focus(); ${width}.select(); document.execCommand("insertText", false, "700");
    for (const type of ["pointerdown", "pointerup"])
      document.documentElement.dispatchEvent(new PointerEvent(type, { clientX: 900, clientY: 600, bubbles: true }));`,
  );
  // The frame reaches from 0,20 to 500,320 at this point, so a press at 900,600 is beside it. Such
  // a press must deliver the typed 700 and not start another area. Pointer capture was replaced
  // because a made-up pointer can't be captured.
  await until(async () => (await actions()).length > 1);
  expect((await actions()).at(-1)).toEqual({ action: "area", value: "0,20,700,300" });
  const [, wideScreen] = screens as [ScreenFacts, ScreenFacts];
  screens[1] = { ...wideScreen, bounds: { ...wideScreen.bounds, width: 1000, height: 500 } };
  // The chooser isn't resized but replaced: the old pane is gone, and one as wide as the changed
  // display takes its place.
  await until(() => chooser!.gone && ground.floating.some(({ bounds }) => bounds.width === 1000));
  screens[1] = wideScreen;
  await until(() => ground.floating.some(({ bounds }) => bounds.width === 1280));
  await show(home(), { kind: "bar", phase: "recording", area: { x: 0, y: 20, width: 500, height: 300 } });
  // Around the area, and none of it on it.
  const outline = { x: 1918, y: 18, width: 504, height: 304 };
  // The area begins at 1920 + 0 and 20 on the desktop. The outline lies 2 outside it on each side,
  // so it begins at 1918 and 18 and is 4 wider and higher.
  expect(ground.floating.map(({ bounds }) => bounds)).toContainEqual(outline);
  // A pane over the whole display would keep the person from using what is being filmed.
  expect(ground.floating.some(({ bounds }) => bounds.width === 1280)).toBe(false);
  await show(home(), { kind: "none" });
  expect(ground.floating).toHaveLength(0);
});

it("has the camera in the film's corner where the person sees it before", async () => {
  const { filmsItself } = ground;
  Object.assign(ground, { filmsItself: true });
  const corners = async () => (await actions()).map(({ value }) => value);
  const camera = { camera: "built-in", cameraLabel: "Camera" };
  await evaluate(home(), "actions.length = 0");
  await show(home(), { kind: "setup", setup: setup(), sourceId: FIRST, ...camera });
  // The camera's bubble is the one pane here that is as wide as it is high.
  const bubble = ground.floating.find(({ bounds: { width, height } }) => width === height)!;
  bubble.setBounds({ ...bubble.bounds, x: 1600, y: 40 });
  // Setting the bounds isn't taken for a drag by the person, so the test gives the signal by hand.
  (bubble as unknown as { moved: { tell(): void } }).moved.tell();
  await until(async () => (await actions()).length === 2);
  // The first corner is reported without any drag, when the bubble appears. The drag to 1600,40 on
  // a display 1920 wide adds the second.
  expect(await corners()).toEqual(["bottom-left", "top-right"]);
  await show(home(), { kind: "setup", setup: setup(), ...camera });
  await until(async () => (await actions()).length === 3);
  // The second display has a corner of its own and begins at bottom-left, whatever was chosen on
  // the first.
  expect(await corners()).toEqual(["bottom-left", "top-right", "bottom-left"]);
  await show(home(), { kind: "setup", setup: setup(), sourceId: FIRST, ...camera });
  await until(async () => (await actions()).length === 4);
  // It stands aside for the film, on the other display.
  await show(home(), { kind: "bar", phase: "recording", sourceId: FIRST, ...camera });
  await show(home(), { kind: "none" });
  // Back on the first display its own corner, top-right, is reported again. Neither the bar nor
  // the end adds a report, though the bubble moves for the film.
  expect((await corners()).slice(3)).toEqual(["top-right"]);
  Object.assign(ground, { filmsItself });
});

it("tells before a film of the only display how it is ended", async () => {
  const { filmsItself } = ground;
  // splice takes the second display out of the shared array and hands it back, so that it can be
  // pushed in again at the end.
  const [other] = screens.splice(1);
  Object.assign(ground, { filmsItself: true });
  await call(home(), "velk:recorder-shortcut", { enabled: true });
  await show(home(), { kind: "setup", setup: setup(), sourceId: FIRST });
  const note = () => evaluate(theBar().view, `document.getElementById("note")?.textContent`);
  // The note names the shortcut, so the shortcut has to be enabled before the bar is shown.
  await until(async () => (await note()) === "Ctrl + Shift + 9 stops the recording.");
  // The note takes the same room as a microphone problem: 88 instead of 56.
  expect(theBar().bounds.height).toBe(88);
  await show(home(), { kind: "setup", setup: setup({ mode: "image" }), sourceId: FIRST });
  // A picture ends by itself, so there is nothing to explain.
  await until(async () => !(await note()));
  await show(home(), { kind: "none" });
  screens.push(other!);
  Object.assign(ground, { filmsItself });
});

it("films one window, which comes to the front with a frame around it", async () => {
  // An odd left edge and an odd height make the rounding below visible.
  const bounds = { x: 101, y: 200, width: 800, height: 601 };
  const notes = { id: "77", name: "Notes", bounds, onScreen: false };
  const raised: string[] = [];
  Object.assign(ground.screens, {
    windows: async () => [notes],
    // Gives a copy, so that a later change of the bounds can't alter what was handed out before.
    window: async (id: string) => (id === notes.id ? { ...notes } : null),
    async raiseWindow(id: string) {
      raised.push(id);
      notes.onScreen = true;
    },
  });
  const id = "window:77:0";
  const { sources } = await call<{ sources: unknown[] }>(home(), "velk:recorder-sources", {
    kinds: ["window"],
  });
  expect(sources).toEqual([
    { id, kind: "window", name: "Notes", thumbnail: null, appIcon: null, bounds: null, scaleFactor: 1 },
  ]);
  await show(home(), { kind: "setup", setup: setup(), sourceId: id });
  // The window was not on screen, and showing the set-up for it was enough to raise it, once.
  expect(raised).toEqual(["77"]);
  const outline = () => ground.floating.find(({ bounds: { width } }) => width === 804)?.bounds;
  // Drawn 2 outside the window, as with an area: 101 - 2 = 99 and 800 + 4 = 804. The outline isn't
  // rounded; the film is.
  expect(outline()).toEqual({ x: 99, y: 198, width: 804, height: 605 });
  notes.bounds = { ...bounds, x: 301 };
  await until(() => outline()?.x === 299);

  // On whole pairs of pixels, and nothing of what lies around.
  const part = { x: 302, y: 200, width: 798, height: 600 };
  // From 301 to 1101 across, the edges move inwards to 302 and 1100, which leaves 798. Downwards,
  // 200 to 801 becomes 200 to 800, which leaves 600.
  expect(await call(home(), "velk:recorder-select", { id })).toEqual({ selected: true, bounds: part });
  expect(await evaluate(home(), "film()")).toEqual([798, 600]);

  // Minimised, it leaves the bar where it is: nothing is filmed then.
  const { filmsItself } = ground;
  Object.assign(ground, { filmsItself: true });
  const record = (elapsedMs: number) =>
    show(home(), { kind: "bar", phase: "recording", sourceId: id, elapsedMs });
  await record(0);
  const place = theBar().bounds;
  notes.onScreen = false;
  await record(1000);
  expect(theBar().bounds).toEqual(place);
  Object.assign(ground, { filmsItself });
  await show(home(), { kind: "none" });
  expect(ground.floating).toHaveLength(0);
  // The window is still listed but can no longer be found. The listing therefore works, and the
  // choice fails when it tries to bring the window to the front.
  const closed = { windows: async () => [notes], window: async () => null };
  Object.assign(ground.screens, closed);
  await call(home(), "velk:recorder-sources");
  await expect(call(home(), "velk:recorder-select", { id })).rejects.toThrow("no longer available");
});

it("lets one tab record, until it ends or reloads", async () => {
  const id = await call<number>(home(), "tabs:create", { route: "/stock" });
  const other = ground.views.find((view) => view.id === id)!;
  // Waits for the new tab's own address, so that the script isn't run in a document that is about
  // to be replaced.
  await until(() => !other.loading && other.address.includes("#"));
  await evaluate(other, "first");
  await show(home(), { kind: "bar", elapsedMs: 65_000, paused: true, phase: "recording" });
  const bar = theBar().view;
  // 65,000 ms are one minute and five seconds.
  await until(() => evaluate(bar, `document.getElementById("clock")?.textContent === "1:05"`));
  await evaluate(home(), "actions.length = 0");
  await press("pause");
  // A record bar has no right to start anything.
  await evaluate(bar, `document.getElementById("stop").id = "record"; 0`);
  await until(async () => (await actions()).length);
  expect(await actions()).toEqual([{ action: "resume" }]);

  // The second tab isn't given a bar of its own: the answer names the one that belongs to the
  // recording tab.
  expect(await show(other, { kind: "setup", setup: setup() })).toEqual({ shown: "bar" });
  const claim = call(other, "velk:recorder-select", { id: FIRST });
  await expect(claim).rejects.toThrow(
    "A recording is already in progress. Stop it from the recording bar first.",
  );
  // The refusal comes before the shortcut changes hands, so the recording tab keeps it.
  expect(ground.desk.state().keys).toEqual(["CommandOrControl+Shift+9"]);

  // A page speaks on until the next one is there.
  const tick = `call("velk:recorder-overlay", { kind: "bar", sourceId: "${SECOND}", elapsedMs: Date.now(), phase: "recording" })`;
  // The page sends overlays each millisecond while it is being replaced. One that arrives late
  // must not bring the bar back for good.
  await evaluate(home(), `setInterval(() => ${tick}.catch(() => {}), 1); 0`);
  await home().reload();
  await until(() => !ground.floating.length);
  expect(ground.desk.state().keys).toEqual([]);
  // The reload has freed the recorder: the second tab can list and choose, which was refused
  // before.
  await call(other, "velk:recorder-sources");
  await call(other, "velk:recorder-select", { id: FIRST });
});
