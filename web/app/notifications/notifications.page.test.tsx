/*
 * Checks the notification code from its parsing up to the bell in a real browser page. The first
 * tests hand plain records to the functions of the feed, the items and the updates, with fixed
 * dates so that results don't depend on the clock. The last two show the popover against a fake
 * service, whose list of requests tells what was asked. Signing in comes before each test, and the
 * clean-up takes away what was shown and the stored list of seen updates.
 */
import { answer, fakeService, signInHere } from "@service/session/testing";
import { MemoryRouter, Route } from "@solidjs/router";
import { show } from "@ui/kit/testing";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { groupNotifications, type NotificationRecord, parseNotificationRow } from "./feed";
import { actorSummary, shortRelativeTime } from "./items";
import { NotificationsPopover } from "./popover";
import { notificationsSeenKey, parseUpdatesFeed, unseenUpdateSlugs } from "./updates";

let shown: ReturnType<typeof show> | undefined;
beforeEach(() => signInHere("ada"));
afterEach(() => {
  shown?.dispose();
  signInHere(null);
  localStorage.removeItem(notificationsSeenKey("ada"));
  vi.unstubAllGlobals();
});

/**
 * A whole row as the service sends it; fields in `more` win over the defaults.
 */
const row = (id: string, more: object = {}) => ({
  ...{ id, source: "teams", kind: "joined", title: "joined North", created_at: "2026-01-02T10:00:00Z" },
  ...more,
});

// Null means that the link is dropped while the notification stays. The page's own origin passes
// beside https addresses and plain paths.
it.each([
  ["//elsewhere.example", null],
  ["/a\\b", null],
  ["javascript:alert(1)", null],
  ["http://elsewhere.example/", null],
  ["/?dashboard=team", "/?dashboard=team"],
  ["https://velk.example/a", "https://velk.example/a"],
  [`${location.origin}/a`, `${location.origin}/a`],
])("follows only links that lead somewhere safe: %s", (link, kept) => {
  expect(parseNotificationRow(row("a", { link }))?.link).toBe(kept);
});

it("puts together what several people did, and names the first", () => {
  // The minute must be a single digit to give a valid time. The record of minute 1 alone is
  // unread.
  const like = (id: string, name: string, minute: number): NotificationRecord =>
    parseNotificationRow(
      row(id, {
        ...{ group_key: "shot", actor_name: name, created_at: `2026-01-02T10:0${minute}:00Z` },
        read_at: minute === 1 ? null : "2026-01-02T11:00:00Z",
      }),
    )!;
  const all = [like("a", "Ben", 1), like("b", "Cleo", 2), like("c", "Cleo", 3)];
  const [two] = groupNotifications(all);
  // The newest record, c, gives the group its id and its first name. Cleo counts once though she
  // acted twice, and one unread record makes the whole group unread.
  expect([two?.id, two?.actorCount, two?.unread, actorSummary(two!)]).toEqual(["c", 2, true, "Cleo and Ben"]);
  const [four] = groupNotifications([...all, like("d", "Dora", 4), like("e", "Emil", 5)]);
  // Four people took part, but the group keeps three actors. The summary still counts from four:
  // Emil, and 3 others.
  expect([four?.actors.length, actorSummary(four!)]).toEqual([3, "Emil and 3 others"]);
  // 61 minutes after the first time below, and 59 seconds after the second.
  const now = Date.parse("2026-01-02T11:01:00Z");
  expect(shortRelativeTime("2026-01-02T10:00:00Z", now)).toBe("1h");
  expect(shortRelativeTime("2026-01-02T11:00:01Z", now)).toBe("now");
});

it("takes updates that are whole, and calls none new that is older than all that was seen", () => {
  const entry = (slug: string, date: string) => ({ slug, date, title: slug, dateLabel: " " });
  // "Capital" fails for its upper-case letter and c for its date without leading zeros. The blank
  // labels give way to the dates.
  const found = parseUpdatesFeed({
    entries: [
      entry("b", "2026-02-01"),
      entry("Capital", "2026-02-01"),
      entry("c", "2026-2-1"),
      entry("a", "2026-01-01"),
    ],
  })!;
  expect(found.map(({ slug, dateLabel }) => [slug, dateLabel])).toEqual([
    ["b", "2026-02-01"],
    ["a", "2026-01-01"],
  ]);
  expect(parseUpdatesFeed([])).toBe(null);
  // Having seen b of February, the person gets no news of a from January; the other way round, b
  // is news.
  expect(unseenUpdateSlugs(found, ["b"])).toEqual([]);
  expect(unseenUpdateSlugs(found, ["a"])).toEqual(["b"]);
});

it("opens on personal news, marks them read for both bells, and keeps their dots until it closes", async () => {
  let readAt: string | null = null;
  const asked = fakeService({
    "POST /backend/data": () => ({ data: [row("a", { actor_name: "Ben", read_at: readAt })] }),
    "POST /backend/rpc/mark_account_notifications_read": () => {
      readAt = "2026-01-02T11:00:00Z";
      return answer(200, { data: 1 });
    },
  });
  const Bells = () => (
    <>
      <NotificationsPopover ownerId="ada" onOpen={() => {}} />
      <NotificationsPopover ownerId="ada" onOpen={() => {}} />
    </>
  );
  shown = show(() => (
    <MemoryRouter>
      <Route path="*" component={Bells} />
    </MemoryRouter>
  ));
  const withNews = page.getByRole("button", { name: "Notifications, something new" });
  await expect.element(withNews.first()).toBeVisible();
  // Two bells stand on the page, yet one request is made, since both share the owner's store.
  await vi.waitFor(() => expect(asked).toEqual(["POST /backend/data"]));
  await withNews.first().click();
  const list = page.getByRole("list", { name: "Personal notifications" });
  await expect.element(list.getByText("joined North")).toBeVisible();
  await vi.waitFor(() => expect(readAt).not.toBeNull());
  // The service has the row as read by now, but the dot must outlast that.
  await expect.element(list.getByLabelText("New", { exact: true })).toBeInTheDocument();
  await page.getByRole("button", { name: "Updates" }).click();
  await expect.element(page.getByText("Welcome to Velk")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  // Both tabs have been looked at, so neither bell has news left. The exact name matters, as the
  // longer one begins with the same word.
  await expect
    .poll(() => page.getByRole("button", { name: "Notifications", exact: true }).elements().length)
    .toBe(2);
});

it("turns to personal news that it hears of only when it opens", async () => {
  // The fake service answers with this very array, so a row pushed later is in the next answer.
  const data: object[] = [];
  const asked = fakeService({
    "POST /backend/data": () => ({ data }),
    "POST /backend/rpc/mark_account_notifications_read": () => answer(200, { data: 1 }),
  });
  // Another owner than in the test before, because what ada has seen is also kept in memory, which
  // clearing the storage doesn't undo.
  const Bell = () => <NotificationsPopover ownerId="ben" onOpen={() => {}} />;
  shown = show(() => (
    <MemoryRouter>
      <Route path="*" component={Bell} />
    </MemoryRouter>
  ));
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  data.push(row("a", { actor_name: "Ada", read_at: null }));
  // The built-in update already counts as news here. The panel thus opens on updates, and turns
  // once the refresh brings the unread row.
  await page.getByRole("button", { name: "Notifications, something new" }).click();
  await expect.element(page.getByText("joined North")).toBeVisible();
});
