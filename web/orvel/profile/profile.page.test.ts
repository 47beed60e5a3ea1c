/*
 * Tests following, the profile loader, the library pager and a few pure helpers against hand-made
 * clients that implement just the methods each test needs. Anything that registers cleanups is
 * created inside a Solid root, which is disposed after the test. Time is faked only where a lost
 * answer has to run into its timeout.
 */
import { createRoot, createSignal } from "solid-js";
import { afterEach, expect, it, vi } from "vitest";
import { FollowRequestError, type MediaItem, type OrvelClient } from "../client";
import { parseProfileRoute } from "../root/profile-route";
import { createOrvelRoutes } from "../root/routes";
import { formatCompactCount } from "../tiles/people";
import { createFollowController, followDisplayState } from "./follow";
import { profileLinkHost } from "./header";
import { createLibraryPager } from "./library-pager";
import { createProfileLoader } from "./loader";
import type { ProfileRecord } from "./record";
import { groupByDay } from "./timeline";

/**
 * Pads the number to twelve digits: 1 gives an id ending in 000000000001, and 900 one ending in
 * 000000000900.
 */
const idOf = (at: number) => `00000000-0000-4000-8000-${String(at).padStart(12, "0")}`;
const [ADA, BO] = [idOf(900), idOf(901)];
const item = (at: number, ownerId: string): MediaItem => ({
  ...{ id: idOf(at), mediaType: "image", title: "A", src: "/a", previewUrl: "/a", dominantColor: "#000000" },
  ...{ width: 3, height: 4, aspectRatio: 0.75, ownerId },
});
/**
 * The overrides are spread last, so a test can replace any default, even the profile itself.
 */
const profileOf = (id: string, more: Partial<ProfileRecord> = {}): ProfileRecord => ({
  profile: { id, username: id === ADA ? "ada" : "bo", displayName: "Bo", initials: "B" },
  ...{ boards: [], followerCount: 999, followingCount: 2, uploadCount: 0, isFollowing: false },
  ...more,
});

/**
 * Does nothing until a test calls within, so tests of pure functions pass through the same
 * afterEach.
 */
let dispose = () => {};
afterEach(() => {
  dispose();
  vi.useRealTimers();
});
/**
 * The root gives onCleanup an owner. Without it the loader's listeners on window and document
 * would outlive the test and react in later ones.
 */
const within = <T>(make: () => T): T =>
  createRoot((end) => {
    dispose = end;
    return make();
  });

/** Follows somebody on a service that does so, and then answers as the test says. */
function follow(answer: () => Promise<unknown>) {
  // Changed before the answer settles, so a later read of the profile shows the follow even if the
  // answer is lost or refused.
  let truth = profileOf(BO);
  const sent = vi.fn(async (_id: string, isFollowing: boolean) => {
    truth = { ...truth, isFollowing, followerCount: 1000 };
    return answer();
  });
  const settled = vi.fn();
  const client = { profile: async () => truth, followProfile: sent } as unknown as OrvelClient;
  const controller = within(() =>
    createFollowController(
      client,
      () => ADA,
      settled,
      () => {},
    ),
  );
  // Still the first record, with 999 followers: sent puts a new object in truth and leaves this
  // one alone.
  return { controller, sent, settled, before: truth };
}

it("never asks twice to follow somebody when the answer was lost", async () => {
  vi.useFakeTimers();
  // This promise never settles, which stands for a request that arrived but whose answer got lost.
  const { controller, sent, settled, before } = follow(() => new Promise(() => {}));
  void controller.start(before);
  await vi.advanceTimersByTimeAsync(100);
  const shown = followDisplayState(before, controller.state());
  // The follower is added before any answer: 999 becomes 1000, shown as "1K".
  expect([shown.isFollowing, formatCompactCount(shown.followerCount)]).toEqual([true, "1K"]);
  await vi.advanceTimersByTimeAsync(15_000);
  // After the timeout nobody knows whether the follow took effect, so neither repeating nor
  // dismissing is offered. check reads the profile instead, finds the follow and settles it, with
  // one request sent in total.
  expect(controller.state()).toMatchObject({ retryAllowed: false, dismissAllowed: false });
  await controller.check();
  expect(controller.state()).toBeUndefined();
  expect(settled).toHaveBeenCalledWith(expect.objectContaining({ isFollowing: true, followerCount: 1000 }));
  expect(sent).toHaveBeenCalledTimes(1);
});

it("follows everybody whose button was pressed, one after the other", async () => {
  const { controller, settled, before } = follow(async () => ({}));
  const ids = [1, 2, 3].map(idOf);
  for (const id of ids) void controller.start({ ...before, profile: { ...before.profile, id } });
  // Only the first is under way; the other two wait for their turn instead of being dropped.
  expect(ids.map(controller.isWaiting)).toEqual([false, true, true]);
  await vi.waitFor(() => expect(settled).toHaveBeenCalledTimes(3));
});

it("shows the former state again when following is refused", async () => {
  const { controller, before } = follow(() => Promise.reject(new FollowRequestError(429)));
  await controller.start(before);
  // The count is back at 999 and the error stays in the state for display.
  expect(followDisplayState(before, controller.state())).toEqual({ isFollowing: false, followerCount: 999 });
  expect(controller.state()!.error).toBe("Too many requests. Wait a moment, then check again.");
});

// Handles lose their "@" and are lower-cased. An extra segment or a broken escape gives an empty
// identifier, not null, since null would mean one's own profile. A media address yields a profile
// only when it names no board.
it.each([
  ["/orvel/profile", { identifier: null, tab: "boards" }],
  ["/orvel/profile/@Bo?tab=uploads", { identifier: "bo", tab: "uploads" }],
  ["/orvel/profile/a/b", { identifier: "", tab: "boards" }],
  ["/orvel/profile/%E0%A4%A", { identifier: "", tab: "boards" }],
  [`/orvel/media/${idOf(1)}?profileId=bo&profileTab=uploads`, { identifier: "bo", tab: "uploads" }],
  [`/orvel/media/${idOf(1)}?profileId=bo&boardId=${idOf(2)}`, null],
])("reads a profile from %s", (address, route) => {
  expect(parseProfileRoute(new URL(address, location.origin), createOrvelRoutes("/orvel"))).toEqual(route);
});

it("asks for no uploads of others, and keeps the card while the tab changes", async () => {
  const uploads = vi.fn(async () => ({ items: [item(1, ADA)], hasMore: false, nextCursor: null }));
  const client = {
    profile: async (id: string) => profileOf(id === "bo" ? BO : ADA),
    profileUploads: uploads,
  } as unknown as OrvelClient;
  const loader = within(() => createProfileLoader(client, () => ADA));
  const settled = () =>
    vi.waitFor(() => expect(loader.state()).toMatchObject({ ready: true, pending: false }));
  loader.select({ identifier: "bo", tab: "uploads" });
  await settled();
  // The loader learns from the answer that the person isn't the viewer, moves to the boards tab
  // and never calls profileUploads.
  expect([loader.route()!.tab, uploads.mock.calls.length]).toEqual(["boards", 0]);
  loader.select({ identifier: null, tab: "boards" });
  await settled();
  loader.select({ identifier: null, tab: "uploads" });
  // Checked right after select, before any answer can arrive, so the data must be the card that
  // was kept.
  expect(loader.state().data?.profile.id).toBe(ADA);
  await settled();
  await vi.waitFor(() => expect(loader.uploads.items()).toHaveLength(1));
});

it("hides what was taken off all boards, but for one's own uploads", async () => {
  const lists = { saves: [item(1, BO), item(2, ADA)], uploads: [item(2, ADA)] };
  const client = {
    profileLibraryPage: async (tab: keyof typeof lists) => ({
      ...{ items: lists[tab], hasMore: false, nextCursor: null },
    }),
  } as unknown as OrvelClient;
  const [isEnabled, setEnabled] = createSignal(false);
  const library = within(() => createLibraryPager(client, () => ADA, isEnabled));
  const ids = () => library.slots().map(({ id }) => id);
  // Inserted while the pager is still disabled; it must survive the first load and stay at the
  // front.
  library.insert(item(3, ADA));
  setEnabled(true);
  await vi.waitFor(() => expect(library.state().pending).toBe(false));
  // Item 2 is both saved and uploaded but takes only one slot.
  expect(ids()).toEqual([idOf(3), idOf(1), idOf(2)]);
  library.unsaved(idOf(1), BO);
  library.unsaved(idOf(2), ADA);
  // Item 1 belongs to somebody else and goes once unsaved. Item 2 is the viewer's own upload and
  // stays.
  expect(ids()).toEqual([idOf(3), idOf(2)]);
  expect(library.saved(idOf(4), item(4, BO))).toBe(true);
  expect(ids()[0]).toBe(idOf(4));
  // Without the item there is nothing to place in the list, and false tells the caller so.
  expect(library.saved(idOf(5), undefined)).toBe(false);
});

it("groups uploads by day as they follow each other", () => {
  const days = [
    "2026-05-03T23:59:00Z",
    "2026-05-03T00:10:00Z",
    "2026-05-04T08:00:00Z",
    "2026-05-03T09:00:00Z",
    "?",
  ];
  // The third of May comes back after the fourth and gets a second group, as the list's order is
  // kept. "?" can't be parsed and ends up undated.
  const groups = groupByDay(days.map((createdAt, at) => ({ ...item(at, ADA), createdAt })));
  expect(groups.map(({ label, items }) => `${label}: ${items.length}`)).toEqual([
    ...["3 May 2026: 2", "4 May 2026: 1", "3 May 2026: 1", "Undated: 1"],
  ]);
});

it.each([
  ["https://www.example.com/a", "example.com"],
  ["www.example.com/", "example.com"],
])("labels the link %s as %s", (address, label) => expect(profileLinkHost(address)).toBe(label));
