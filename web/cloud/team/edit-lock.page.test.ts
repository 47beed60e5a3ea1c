/*
 * Runs the team edit lock of a page against a faked service. Each test decides what the service
 * says to `acquire`, then moves the faked clock or sends a window event so that the lock asks
 * again, and looks at its read-only state and the actions that arrived. Closing the page at the
 * end matters, since the lock also writes to state shared by all pages.
 */
import { answer, fakeService, signInHere } from "@service/session/testing";
import { createRoot } from "solid-js";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { isReadOnlyHere } from "../live/state";
import { isOfTeamNow } from "../sync/status";
import { createTeamEditLock } from "./edit-lock";

const ID = "p".repeat(21);
/**
 * As long as the lock's own interval, so advancing by it brings one regular attempt.
 */
const SOON_MS = 15_000;
/**
 * Longer than the ten minutes without activity after which the lock is given back.
 */
const LONG_MS = 11 * 60_000;

beforeEach(() => {
  signInHere("ada");
  // `setTimeout` stays real, so the tests can wait for pending answers while the lock's interval
  // and its idea of the time stand under their control.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "Date"] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  signInHere(null);
});

/** The lock of a page, at a service that answers as told. */
function openPage(teamId: string | null, acquire: () => unknown) {
  const actions: string[] = [];
  fakeService({
    "GET /v1/studio/project": () => ({ project: { id: ID, team_id: teamId } }),
    "POST /v1/studio/edit-lock": ({ json }) => {
      // Noted before the answer is made, so an attempt that fails counts too.
      actions.push(json.action);
      return json.action === "acquire" ? acquire() : { held: false };
    },
  });
  const onRegained = vi.fn();
  // The lock registers effects and a cleanup, which need an owner. `close` ends that owner, and
  // with it the lock.
  return createRoot((close) => ({
    readOnly: createTeamEditLock(ID, { onRegained }),
    actions,
    onRegained,
    close,
  }));
}
const editor = { id: "ben", name: "Ben" };

it("shows who is editing, and opens the project anew when they have finished", async () => {
  // Read anew at each request, so assigning to it changes what the next attempt hears.
  let told: object = { held: false, readOnly: false, reason: "editing_elsewhere", editor };
  const page = openPage("north", () => told);
  await vi.waitFor(() => expect(page.readOnly()).toMatchObject({ kind: "teammate", editor }));
  expect([isReadOnlyHere(), isOfTeamNow()]).toEqual([true, true]);
  told = { held: true, personal: false };
  vi.advanceTimersByTime(SOON_MS);
  // Called because the page was read-only before: a teammate may have changed the project
  // meanwhile.
  await vi.waitFor(() => expect(page.onRegained).toHaveBeenCalledOnce());
  expect(page.readOnly()).toBe(null);
  page.close();
  await vi.waitFor(() => expect(page.actions.at(-1)).toBe("release"));
});

it("says that there is no connection, rather than who edited when there was one", async () => {
  let told: () => object = () => ({ held: false, readOnly: false, reason: "editing_elsewhere", editor });
  const page = openPage("north", () => told());
  await vi.waitFor(() => expect(page.readOnly()).toMatchObject({ kind: "teammate", editor }));
  const known = told;
  // Throws only when the service is asked, as a fetch does without a connection. The known editor
  // has to survive this, with `isOffline` added.
  told = () => {
    throw new TypeError("Failed to fetch");
  };
  // The event forces an attempt at once, so the clock needn't move.
  dispatchEvent(new Event("offline"));
  await vi.waitFor(() => expect(page.readOnly()).toMatchObject({ isOffline: true }));
  told = known;
  dispatchEvent(new Event("online"));
  await vi.waitFor(() => expect(page.readOnly()).not.toHaveProperty("isOffline"));
  page.close();
});

// The seat is looked at first: "viewer_seat" gives `viewer`, any other read-only answer gives
// `ended`, and a 404 gives `left`.
it.each([
  ["a Viewer", { held: false, readOnly: true, reason: "viewer_seat" }, "viewer"],
  ["a team without its owner", { held: false, readOnly: true, reason: "team_ended" }, "ended"],
  ["somebody who was removed", () => answer(404, { error: "no_such_project" }), "left"],
])("keeps the project as it is for %s", async (_, told, kind) => {
  const page = openPage("north", () => (typeof told === "function" ? told() : told));
  await vi.waitFor(() => expect(page.readOnly()).toEqual({ kind }));
  page.close();
  // Both are shared beyond this page, so its end has to reset them.
  expect([isReadOnlyHere(), isOfTeamNow()]).toEqual([false, false]);
});

it("lets the person go on alone once the project is deleted", async () => {
  let told: object = { held: false, readOnly: false, reason: "editing_elsewhere", editor };
  const page = openPage("north", () => told);
  await vi.waitFor(() => expect(page.readOnly()).toMatchObject({ kind: "teammate" }));
  told = answer(410, { error: "project_deleted" });
  vi.advanceTimersByTime(SOON_MS);
  await vi.waitFor(() => expect(page.readOnly()).toBe(null));
  // The page may be edited again, but there is nothing newer to open.
  expect(page.onRegained).not.toHaveBeenCalled();
  page.close();
});

it("lets the others in after a long rest, and asks again at the next press", async () => {
  const page = openPage("north", () => ({ held: true, personal: false }));
  await vi.waitFor(() => expect(page.actions).toEqual(["acquire"]));
  // The request is noted before its answer has arrived. Until the lock has taken that in, it
  // doesn't count as held and a further attempt would be skipped.
  await new Promise((done) => setTimeout(done));
  // Setting the time fires no timers; the next tick is what notices 11 minutes without activity
  // and releases the lock.
  vi.setSystemTime(Date.now() + LONG_MS);
  vi.advanceTimersByTime(SOON_MS);
  await vi.waitFor(() => expect(page.actions).toEqual(["acquire", "release"]));
  await new Promise((done) => setTimeout(done));
  dispatchEvent(new PointerEvent("pointerdown"));
  await vi.waitFor(() => expect(page.actions).toEqual(["acquire", "release", "acquire"]));
  page.close();
});

it("asks for no lock on one's own project", async () => {
  const page = openPage(null, () => ({}));
  // Lets the lock learn first that the project has no team. The second wait leaves time for a
  // request that shouldn't come, as an empty list would pass at once.
  await new Promise((done) => setTimeout(done, 50));
  vi.advanceTimersByTime(SOON_MS);
  await new Promise((done) => setTimeout(done, 50));
  expect(page.actions).toEqual([]);
  page.close();
});
