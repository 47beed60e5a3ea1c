/*
 * Runs the tab host with its real router and strip in a browser page, against a desktop bridge
 * made here. The bridge notes each request in asked, replies from answers and, through tell,
 * pushes events as the manager would. One host is mounted for the whole run as the home tab, so
 * the tests share its address and state; before each test the state is set back and the notes are
 * emptied. Most checks compare the requests that an action has caused.
 */
import { MAIN_WIRE, type MainRequestEnvelope } from "@contracts/channels";
import { type DesktopTabsState, describeDesktopTab } from "@contracts/tabs";
import { setPrimaryLeaveHandler } from "@ground/page";
import { HashRouter, Route } from "@solidjs/router";
import { render } from "solid-js/web";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { AuthProvider } from "../sign-in/auth-provider";
import { DesktopTabHost } from "./desktop-tab-host";
import "@ui/theme/theme.css";

const HOME = 1;
const [A, B, C] = ["aaaaaaaaaaaaaaaaaaaaa", "bbbbbbbbbbbbbbbbbbbbb", "ccccccccccccccccccccc"];
const studio = (project: string) => `/studio?project=${project}`;

/** A tab manager in miniature: remembers what the page asks and answers like the real one. */
const listeners = new Map<string, (payload: unknown) => void>();
const asked: { channel: string; data: unknown }[] = [];
/**
 * Replies by channel; one without an entry is answered with undefined. Entries set by a test stay
 * for those after it.
 */
const answers: Record<string, (data: never) => unknown> = {};
const tell = (channel: string, data?: unknown) => listeners.get(MAIN_WIRE.EVENT)?.({ channel, data });
const askedFor = (channel: string) => asked.filter((one) => one.channel === channel).map(({ data }) => data);

/**
 * Title and kind come from the route, as describeDesktopTab gives them.
 */
const tab = (id: number, route: string) => ({
  id,
  route,
  closing: false,
  pinned: id === HOME,
  ...describeDesktopTab(route),
});
/**
 * One argument makes the page's own tab the active one; a different second one leaves the page
 * pending behind another tab.
 */
const stateOf = (ownId: number, activeId = ownId): DesktopTabsState => ({
  tabs: [tab(HOME, "/"), tab(2, studio(A)), tab(3, studio(B)), tab(4, studio(C))],
  ownId,
  activeId,
  fullscreen: false,
  restore: false,
});

let unmount: () => void;
beforeAll(async () => {
  // Must be in place before render, because the host decides by it which frame to show and asks
  // for its state on mounting.
  Object.assign(globalThis, {
    desktop: {
      platform: "linux",
      tabs: true,
      on: (wire: string, listener: (payload: unknown) => void) => {
        listeners.set(wire, listener);
        return () => {};
      },
      async send(_wire: string, { id, channel, data }: MainRequestEnvelope) {
        // Noted before the reply is awaited, so a test can see a request whose answer is still
        // held back.
        asked.push({ channel, data });
        const answer = await answers[channel]?.(data as never);
        listeners.get(MAIN_WIRE.RESPONSE)?.({ id, ok: true, data: answer });
      },
    },
  });
  // Needed for mounting to finish: the host waits for this state before it reports its paint.
  answers["tabs:state"] = () => stateOf(HOME);
  location.hash = "#/";
  const Page = () => (
    <>
      <a href={`#${studio(A)}`}>Open</a>
      <a href="#/studio?project=ddddddddddddddddddddd">Open new</a>
    </>
  );
  unmount = render(
    () => (
      <HashRouter
        root={(props) => (
          <AuthProvider>
            <DesktopTabHost>{props.children}</DesktopTabHost>
          </AuthProvider>
        )}
      >
        <Route path="*" component={Page} />
      </HashRouter>
    ),
    document.body.appendChild(document.createElement("div")),
  );
  // The paint is reported two frames after the first state was set, so by then the tabs are there.
  await vi.waitUntil(() => askedFor("tabs:did-paint").length);
});
afterAll(() => {
  unmount();
  Reflect.deleteProperty(globalThis, "desktop");
  location.hash = "";
});
beforeEach(() => {
  tell("tabs:changed", stateOf(HOME));
  // Emptied after the event, so that requests it may cause don't count for the test.
  asked.length = 0;
});

const link = (name: string) => [...document.querySelectorAll("a")].find((one) => one.textContent === name)!;
const tabElement = (id: number) => document.querySelector<HTMLElement>(`[data-tab-id="${id}"]`)!;
const order = () =>
  [...document.querySelectorAll<HTMLElement>("[data-tab-id]")].map((one) => Number(one.dataset.tabId));

test("a link to a project leads to the tab that shows it, and the home view stays", async () => {
  // Project A belongs to tab 2. The page is held and the tab activated within the click itself, so
  // nothing has to be awaited.
  link("Open").click();
  expect(askedFor("tabs:activate")).toEqual([{ id: 2, focusTitlebar: false }]);
  // The route is shown by tab 5, which isn't this page's id of 1, so the page must stay where it
  // is.
  answers["tabs:navigate"] = () => 5;
  link("Open new").click();
  await vi.waitUntil(() => askedFor("tabs:navigate").length);
  // Leaves time for a mistaken navigation to show in the address.
  await new Promise((later) => setTimeout(later, 50));
  expect(location.hash).toBe("#/");
});

test("a page that can't be saved is not left", async () => {
  // Refuses to leave. The same handler meets a link, a closing tab and a quitting app below, and
  // the last of these goes ahead regardless.
  const stop = setPrimaryLeaveHandler(() => ({ ok: false, reason: "Busy" }));
  link("Open new").click();
  await new Promise((later) => setTimeout(later, 50));
  expect(askedFor("tabs:navigate")).toEqual([]);
  tell("tabs:prepare-leave", { requestId: "r", quitting: false });
  // Waits for the first result before asking again, which fixes the order of the two.
  await vi.waitUntil(() => askedFor("tabs:leave-result").length);
  tell("tabs:prepare-leave", { requestId: "q", quitting: true });
  await vi.waitUntil(() => askedFor("tabs:leave-result").length === 2);
  expect(askedFor("tabs:leave-result")).toEqual([
    { requestId: "r", result: { ok: false, reason: "Busy" } },
    { requestId: "q", result: { ok: true } },
  ]);
  // Otherwise the refusal would carry over into the tests that follow.
  stop();
});

/**
 * Presses 20 px inside the tab, moves in two steps and lets go. The click is sent by hand at the
 * end, because made-up pointer events don't bring one about as a real release does.
 */
function drag(id: number, distance: number) {
  const { left, top } = tabElement(id).getBoundingClientRect();
  const at = (x: number) => ({
    ...{ bubbles: true, cancelable: true, pointerId: 1, button: 0 },
    ...{ clientX: left + 20 + x, clientY: top + 10 },
  });
  const button = tabElement(id).querySelector("[role=tab]")!;
  button.dispatchEvent(new PointerEvent("pointerdown", at(0)));
  button.dispatchEvent(new PointerEvent("pointermove", at(distance / 2)));
  button.dispatchEvent(new PointerEvent("pointermove", at(distance)));
  button.dispatchEvent(new PointerEvent("pointerup", at(distance)));
  button.dispatchEvent(new MouseEvent("click", at(distance)));
}

test("a dragged tab takes its new place at once; a click that trembles is a click", async () => {
  // Holds back the answer to the move until the test calls it.
  let settle = () => {};
  answers["tabs:move"] = () =>
    new Promise<void>((done) => {
      settle = done;
    });
  // The steps are 2 and 4 px, both under the 5 px at which a drag begins, so the click gets
  // through and asks for the focus.
  drag(2, 4);
  expect([askedFor("tabs:move"), askedFor("tabs:activate")]).toEqual([[], [{ id: 2, focusTitlebar: true }]]);
  asked.length = 0;
  drag(2, 400);
  // The new order shows although the move hasn't been answered.
  expect([order(), askedFor("tabs:move")]).toEqual([[3, 4, 2], [{ id: 2, index: 2 }]]);
  // One activation, from the drop and without the focus: the click that followed was swallowed.
  expect(askedFor("tabs:activate")).toEqual([{ id: 2, focusTitlebar: false }]);
  // The manager has the last word.
  settle();
  // No new state was sent, so after the answer the strip returns to the old order with tab 2 in
  // front.
  await vi.waitUntil(() => order()[0] === 2);
});

test("arrow keys walk over the tabs, round their ends", () => {
  // The page owns the home tab while tab 4 is active, so it is pending as well.
  tell("tabs:changed", stateOf(HOME, 4));
  const press = (key: string) => {
    asked.length = 0;
    tabElement(4)
      .querySelector("[role=tab]")!
      .dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
    return askedFor("tabs:activate");
  };
  // The state doesn't change between presses, so each starts from tab 4, the last: right goes
  // round to 2, left to 3.
  expect(["ArrowRight", "ArrowLeft", "Home", "End", "x"].map(press)).toEqual([
    [{ id: 2, focusTitlebar: true }],
    [{ id: 3, focusTitlebar: true }],
    [{ id: 2, focusTitlebar: true }],
    [{ id: 4, focusTitlebar: true }],
    [],
  ]);
  // The covered page takes no input until the new one has painted.
  expect(document.getElementById("desktop-tab-content")!.inert).toBe(true);
});

test("what Orvel keeps of somebody goes when they have signed out", async () => {
  // Browsers send a storage event just to other documents, so it is dispatched by hand here, after
  // the session was written or removed.
  const signIn = (id: string | null) => {
    const user = { id, email: null, app_metadata: {}, user_metadata: {} };
    const session = { accessToken: `${id}`, refreshToken: "r", expiresAt: Date.now() + 1e7, user };
    if (id) localStorage.setItem("velk.session", JSON.stringify(session));
    else localStorage.removeItem("velk.session");
    dispatchEvent(new StorageEvent("storage", { key: "velk.session" }));
  };
  // Three changes clear two owners: nobody came before ann, bo replaces ann, and signing out ends
  // bo.
  for (const id of ["ann", "bo", null]) signIn(id);
  expect(askedFor("orvel-desktop:clear-owner")).toEqual([{ userId: "ann" }, { userId: "bo" }]);
});
