/*
 * Runs the tab manager against fake page views and a fake pane, so that no real window is needed.
 * Tests play the page by telling its signals, and read back what the manager did from the recorded
 * events, the public state and the stack, which lists the mounted view ids from bottom to top.
 * Each test starts with setUp, which leaves a painted home view on top. The clock is fake, so a
 * wait ends only when a test moves the time on.
 */
import type { DesktopTabsState } from "@contracts/tabs";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { type KeyPress, type ProcessGone, signalSource } from "../../ground";
import type { Hold } from "../../ground/pane";
import type { TabView } from "./tab";
import { DesktopTabs } from "./tabs";

/**
 * Counts on through the whole run, so tests compare with a view's id and not with fixed numbers.
 * It starts at 1 because the state uses 0 for no active tab.
 */
let lastId = 0;

/** A page view whose page does what the test says. */
function fakeView() {
  // The manager gets the on side of these signals as the view's events; the tests fire the tell
  // side.
  const sources = {
    newDocument: signalSource(),
    loaded: signalSource(),
    refused: signalSource<{ address: string; redirect: boolean }>(),
    wantsPane: signalSource<string>(),
    processGone: signalSource<ProcessGone>(),
    stays: signalSource(),
    gone: signalSource(),
    key: signalSource<KeyPress>(),
  };
  const view = {
    id: ++lastId,
    gone: false,
    crashed: false,
    stubborn: false,
    address: "",
    claimed: [] as readonly KeyPress[],
    events: [] as { channel: string; data: unknown }[],
    /** What the page answers when it is asked to leave; null: nothing. */
    leaves: { ok: true } as unknown,
    mayGo: null,
    open: async (address: string) => {
      view.address = address;
    },
    reload: vi.fn(async () => {}),
    leave: async (how: "ask" | "force") => {
      // Only a polite request can be held up; force always gets through. Where the page does go,
      // gone is set before the signal, so that listeners already see a dead view.
      if (how === "ask" && view.stubborn) return sources.stays.tell();
      view.gone = true;
      sources.gone.tell();
    },
    tell: () => true,
    // Keeps just the latest claim, since a tab claims its keys anew whenever its description
    // changes.
    claimKeys: (keys: readonly KeyPress[]) => {
      view.claimed = keys;
    },
    onNewDocument: sources.newDocument.on,
    onMoved: signalSource<string>().on,
    onLoaded: sources.loaded.on,
    onRefused: sources.refused.on,
    onWantsPane: sources.wantsPane.on,
    onProcessGone: sources.processGone.on,
    onStays: sources.stays.on,
    onGone: sources.gone.on,
    onKey: sources.key.on,
    sources,
  };
  return view satisfies TabView;
}
type FakeView = ReturnType<typeof fakeView>;

function setUp() {
  const views: FakeView[] = [];
  const brokenPages = { next: false };
  const outside: string[] = [];
  const boxes: string[] = [];
  const stack: number[] = [];
  const closeWanted = signalSource<Hold>();
  const closed = signalSource();
  const pane = {
    gone: false,
    fullscreen: false,
    // Pushing to the end puts a view on top, unshifting slides it beneath the others: with home 1
    // showing, tab 2 put under gives [2, 1].
    put: ({ id }: FakeView, where: "top" | "under") => (where === "top" ? stack.push(id) : stack.unshift(id)),
    // Relies on the stage taking only what it has mounted: an unknown id would give index -1 and
    // cut off the topmost view.
    take: ({ id }: FakeView) => stack.splice(stack.indexOf(id), 1),
    focus() {},
    // Listeners must call hold while the signal is being told, as held is read right after. A held
    // close leaves the pane open; otherwise gone is true before the closed listeners run.
    close() {
      let held = false;
      closeWanted.tell({ hold: () => (held = true) });
      if (held) return;
      pane.gone = true;
      closed.tell();
    },
    onCloseWanted: closeWanted.on,
    onClosed: closed.on,
    onFullscreen: signalSource<boolean>().on,
  };
  const tabs: DesktopTabs<FakeView> = new DesktopTabs<FakeView>({
    pane: pane as never,
    appUrl: "file:///app/web/index.html",
    platform: "linux",
    openView() {
      const view = fakeView();
      // Read when a view is made, so it breaks the tabs opened from then on and leaves earlier
      // ones alone.
      if (brokenPages.next) view.open = () => Promise.reject(new Error("no page"));
      views.push(view);
      return view;
    },
    emit(view, channel, data) {
      view.events.push({ channel, data });
      const { requestId } = (data ?? {}) as { requestId?: string };
      if (channel === "tabs:prepare-leave" && view.leaves) {
        // The answer waits for a microtask, so emit has returned before it arrives, as with a page
        // in another process.
        queueMicrotask(() => tabs.answerLeave(view, requestId!, view.leaves));
      }
    },
    onCreated() {},
    onActivated() {},
    openExternal: (address) => outside.push(address),
    showMessage: (message) => boxes.push(message),
  });
  tabs.createHome();
  const paint = (view: FakeView) => {
    // The order matters: didPaint ignores a page that has not asked for its state yet.
    tabs.ready(view);
    tabs.didPaint(view);
  };
  paint(views[0]!);
  /** A tab that has drawn itself. */
  const open = (route: string) => {
    // For a project that is open already, create gives back the existing id, and painting that tab
    // again changes nothing.
    const id = tabs.create(route);
    const view = views.find((one) => one.id === id)!;
    paint(view);
    return view;
  };
  const heard = (view: FakeView, channel: string) =>
    view.events.filter((event) => event.channel === channel).map(({ data }) => data);
  const state = () => tabs.state(0);
  return {
    tabs,
    views,
    brokenPages,
    home: views[0]!,
    pane,
    stack,
    outside,
    boxes,
    open,
    paint,
    heard,
    state,
  };
}

/**
 * The home view comes first in the state and is not part of the strip.
 */
const strip = (state: DesktopTabsState) => state.tabs.slice(1).map(({ id }) => id);

beforeEach(() => {
  // This replaces Date as well as the timers, so the pause between two reloads can be tested by
  // advancing time.
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it("holds 12 tabs, and finds an open project among them", () => {
  const { tabs, home, open, heard, state } = setUp();
  const first = open("/studio?project=p0");
  // Adds p1 to p11, which with p0 makes 12; the home view does not count towards the limit.
  for (let count = 1; count < 12; count++) open(`/studio?project=p${count}`);
  expect(() => tabs.create("/studio?project=p12")).toThrow(
    "You can open up to 12 tabs. Close a tab to open another.",
  );
  // A different route, but the same project. It is looked up before the limit is checked, so a
  // full strip does not matter.
  expect(tabs.create("/?project=p0")).toBe(first.id);
  expect([state().activeId, strip(state()).length]).toEqual([first.id, 12]);
  // The key runs into the same limit, but by way of tryCreate, which turns the error into a notice
  // for the visible tab.
  first.sources.key.tell({ key: "t", ctrl: true, meta: false, alt: false, shift: false });
  expect(heard(first, "tabs:notice")).toEqual([
    { message: "You can open up to 12 tabs. Close a tab to open another." },
  ]);
  expect(heard(home, "tabs:notice")).toEqual([]);
});

it("shows a new tab when it has painted, and the old one again when it cannot load", async () => {
  const { tabs, home, views, brokenPages, stack, paint, heard, state } = setUp();
  const id = tabs.create("/stock");
  // The new tab is active at once, yet lies beneath home until it paints.
  expect([stack, state().activeId]).toEqual([[id, home.id], id]);
  paint(views[1]!);
  expect(stack).toEqual([id]);
  // A new document must paint anew, but a tab that shows already stays.
  views[1]!.sources.newDocument.tell();
  // Home is painted, so the other tab is taken off and the stack is [home]. Coming back, that tab
  // is unpainted and goes underneath, which gives [id, home].
  tabs.activate(home.id);
  tabs.activate(id);
  expect(stack).toEqual([id, home.id]);
  paint(views[1]!);
  expect(stack).toEqual([id]);
  brokenPages.next = true;
  tabs.create("/orvel");
  // No time has to pass: the failed open only needs its promise callbacks to run. The manager then
  // activates the tab that was still visible, which takes the broken one off the stack.
  await vi.advanceTimersByTimeAsync(0);
  expect([stack, state().activeId]).toEqual([[id], id]);
  expect(heard(views[1]!, "tabs:notice")).toEqual([
    { message: "This tab could not load. Please close it and try again." },
  ]);
});

it("chooses the neighbour of a closed tab, and replaces a lost home view", async () => {
  const { tabs, home, open, state } = setUp();
  const [a, b, c] = [open("/stock"), open("/orvel"), open("/production")];
  tabs.activate(b.id);
  await tabs.close(b.id);
  // The right neighbour comes first; c, being the last, then gives way to a on its left.
  expect(state().activeId).toBe(c.id);
  await tabs.close(c.id);
  expect(state().activeId).toBe(a.id);
  // The gone signal fires within this call. The manager makes a new pinned view, which activates
  // itself for a moment, and then activates a again.
  home.leave("force");
  expect([state().tabs[0]!.pinned, state().tabs[0]!.id !== home.id, state().activeId]).toEqual([
    true,
    true,
    a.id,
  ]);
  await tabs.close(a.id);
  expect(state().activeId).toBe(state().tabs[0]!.id);
  await tabs.close(state().activeId);
  expect(state().tabs).toHaveLength(1);
});

it("decides where a navigation lands", () => {
  const { tabs, home, open, state } = setUp();
  const studio = open("/studio?project=a");
  const stock = open("/stock");
  // The project is open in another tab, so that one comes forward and stock keeps its route.
  expect(tabs.navigate(stock, "/studio?project=a")).toBe(studio.id);
  expect(tabs.navigate(stock, "/production")).toBe(stock.id);
  expect(state().tabs[2]).toMatchObject({ route: "/production", title: "Image", kind: "production" });
  // Home gives up its place to no other page: /stock opens a new tab, while a route of the
  // dashboard stays.
  const opened = tabs.navigate(home, "/stock");
  expect(opened).not.toBe(home.id);
  expect(tabs.navigate(home, "/?dashboard=help")).toBe(home.id);
  expect(() => tabs.navigate(stock, "//evil.example")).toThrow("This page cannot be opened in an app tab");
  // A recording's page stays where it is.
  tabs.claimRecording(stock);
  expect(tabs.navigate(stock, "/orvel")).not.toBe(stock.id);
  expect(state().tabs.find(({ id }) => id === stock.id)!.route).toBe("/production");
  expect(() => tabs.claimRecording(studio)).toThrow("A recording is already in progress.");
  // Studio does not own the recording, so its report is ignored and the phase stays as stock's
  // claim set it.
  tabs.updateRecording(studio, { kind: "none", count: 0, elapsedMs: 0, phase: "idle" });
  expect(state().recording).toMatchObject({ tabId: stock.id, phase: "preparing" });
  // A dead process ends the claim, although the tab itself stays open.
  stock.sources.processGone.tell({ reason: "crashed", exitCode: 5 });
  expect(state().recording).toBeUndefined();
});

it("closes the window only when every tab agrees", async () => {
  const { tabs, home, pane, open, heard, state } = setUp();
  const [one, two, three] = [open("/stock"), open("/orvel"), open("/production")];
  two.leaves = { ok: false, reason: "Busy" };
  // The fake pane stays open here, because the manager holds the close while it asks the tabs.
  pane.close();
  expect(() => tabs.create("/stock")).toThrow("Please wait for the current save to finish.");
  await vi.advanceTimersByTimeAsync(0);
  expect([pane.gone, state().activeId, state().tabs.some(({ closing }) => closing)]).toEqual([
    false,
    two.id,
    false,
  ]);
  expect(heard(two, "tabs:notice")).toEqual([{ message: "Busy" }]);
  // Tabs are asked one after another, and the refusal of two ends the round before three hears of
  // it.
  expect(heard(three, "tabs:prepare-leave")).toEqual([]);
  // A tab that says nothing is waited for, and an answer in another's name does not count.
  two.leaves = null;
  const closing = tabs.closeWindow();
  expect(tabs.closeWindow()).toBe(closing);
  await vi.advanceTimersByTimeAsync(0);
  const { requestId } = heard(two, "tabs:prepare-leave").at(-1) as { requestId: string };
  // Were this accepted, the close would go through and the expected false below would fail.
  tabs.answerLeave(one, requestId, { ok: true });
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await closing).toBe(false);
  expect(heard(two, "tabs:notice").at(-1)).toEqual({
    message: "The tab did not finish saving. Please try again.",
  });
  two.leaves = { ok: true };
  expect(await tabs.closeWindow()).toBe(true);
  expect([pane.gone, home.gone, one.gone, two.gone, three.gone]).toEqual([true, true, true, true, true]);
});

it("waits for no answer from a page that has gone meanwhile", async () => {
  const { tabs, pane, open } = setUp();
  const [crashing, reloading, last] = [open("/stock"), open("/orvel"), open("/production")];
  crashing.leaves = null;
  reloading.leaves = null;
  tabs.close(crashing.id);
  // The page can no longer answer, so the close that waits for it goes on without one.
  crashing.sources.processGone.tell({ reason: "crashed", exitCode: 5 });
  await vi.advanceTimersByTimeAsync(0);
  expect(crashing.gone).toBe(true);
  const closing = tabs.closeWindow();
  await vi.advanceTimersByTimeAsync(0);
  // A new document has replaced the page that was asked, so its answer is not waited for either.
  reloading.sources.newDocument.tell();
  await vi.advanceTimersByTimeAsync(0);
  expect([await closing, reloading.gone, last.gone, pane.gone]).toEqual([true, true, true, true]);
});

it("quits whatever its tabs do, also while a plain close waits", async () => {
  const { tabs, pane, open } = setUp();
  const [silent, stubborn] = [open("/stock"), open("/orvel")];
  silent.leaves = null;
  stubborn.stubborn = true;
  const plain = tabs.closeWindow();
  await vi.advanceTimersByTimeAsync(1000);
  // The quit begins while the plain close still waits for silent. It leaves the pages some time:
  // the pane is still there after 2.9 seconds and gone by 5.
  const quit = tabs.closeWindow(true);
  await vi.advanceTimersByTimeAsync(2900);
  expect(pane.gone).toBe(false);
  await vi.advanceTimersByTimeAsync(2100);
  expect(await quit).toBe(true);
  expect([pane.gone, silent.gone, stubborn.gone]).toEqual([true, true, true]);
  await vi.advanceTimersByTimeAsync(15_000);
  // The overtaken plain close must settle too, and says true because the window did go.
  expect(await plain).toBe(true);
});

it("reloads a tab whose process died, but not twice in ten seconds", async () => {
  const { open } = setUp();
  const tab = open("/stock");
  const die = async (reason: ProcessGone["reason"], laterMs: number) => {
    await vi.advanceTimersByTimeAsync(laterMs);
    tab.sources.processGone.tell({ reason, exitCode: 9 });
    // The reload is put off with setImmediate, so the clock has to move before the calls are
    // counted.
    await vi.advanceTimersByTimeAsync(1);
    return tab.reload.mock.calls.length;
  };
  // Clean exits never reload. The crash about 9 seconds after the first reload is skipped and does
  // not restart the count, so the one 2 seconds later, about 11 after that reload, goes through.
  expect([
    await die("clean", 0),
    await die("killed", 0),
    await die("crashed", 9000),
    await die("crashed", 2000),
  ]).toEqual([0, 1, 1, 2]);
});

it("opens windows and links of pages as tabs or outside", () => {
  const { home, outside, state } = setUp();
  home.sources.wantsPane.tell("file:///app/web/index.html#/stock");
  // An application address whose route no tab can show is dropped: no tab opens, and nothing goes
  // outside.
  home.sources.wantsPane.tell("file:///app/web/index.html#/view/x");
  home.sources.wantsPane.tell("file:///app/web/other.html#/stock");
  home.sources.refused.tell({ address: "https://site.example/", redirect: false });
  // A refused redirect is not passed on, as the person did not choose that address.
  home.sources.refused.tell({ address: "https://trap.example/", redirect: true });
  expect(strip(state())).toHaveLength(1);
  expect(outside).toEqual(["file:///app/web/other.html#/stock", "https://site.example/"]);
});

it("leaves the digits 1 and 2 to an open project", () => {
  const { open, state, home } = setUp();
  const [stock, studio] = [open("/stock"), open("/studio?project=a")];
  const digits = ({ claimed }: FakeView) =>
    claimed
      .map(({ key }) => key)
      .filter((key) => /\d/.test(key))
      .join("");
  expect([digits(stock), digits(studio)]).toEqual(["123456789", "3456789"]);
  const press = (key: string, shift = false) =>
    studio.sources.key.tell({ key, ctrl: true, meta: false, alt: false, shift });
  // The strip has two tabs, so there is no third and the active tab stays.
  press("3");
  expect(state().activeId).toBe(studio.id);
  // Studio is the last of home, stock and studio, so a step forward wraps round to home and a step
  // back returns.
  press("tab");
  expect(state().activeId).toBe(home.id);
  press("tab", true);
  expect(state().activeId).toBe(studio.id);
});
