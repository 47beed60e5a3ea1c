/*
 * Checks in a browser how the team is loaded, how seats are put into words, and what a person sees
 * when inviting, cancelling or answering an invitation. Each test starts signed in as ada and
 * gives its own answers in place of the service's routes. The team cache and the stored invitation
 * outlive a single test, so both are emptied after each one.
 */
import { answer, fakeService, signInHere } from "@service/session/testing";
import type { TeamMember } from "@service/studio";
import { Toaster } from "@ui/kit";
import { show } from "@ui/kit/testing";
import { ThemePreferenceProvider } from "@ui/theme";
import type { Component } from "solid-js";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { TeamInvitationCard } from "./invitation-card";
import { currentTeam, currentTeamView, loadTeam, resetTeamCache, seatUsageText } from "./team";
import { TeamPanel } from "./team-panel";

const INVITE_KEY = "velk.team-invite";
let shown: ReturnType<typeof show> | undefined;
beforeEach(() => signInHere("ada"));
afterEach(() => {
  shown?.dispose();
  signInHere(null);
  resetTeamCache();
  localStorage.removeItem(INVITE_KEY);
  vi.unstubAllGlobals();
});

const member = (name: string, more: Partial<TeamMember> = {}): TeamMember => ({
  ...{ id: name, name, email: `${name.toLowerCase()}@example.com`, role: "member", seat: "editor" },
  ...{ joined: true, you: false },
  ...more,
});
const ada = member("Ada", { role: "owner", you: true });
const north = (...others: TeamMember[]) => ({
  team: { name: "North", isOwner: true, seat: "editor" },
  members: [ada, ...others],
});
/** With the notices of the application. */
const showWithNotices = (Shown: Component) =>
  show(() => (
    <ThemePreferenceProvider>
      <Shown />
      <Toaster />
    </ThemePreferenceProvider>
  ));
const button = (name: string) => page.getByRole("button", { name, exact: true });

it("asks once for two who want the team, and forgets an answer for somebody who has left", async () => {
  let tell = (_: unknown) => {};
  // The answer is held back until `tell` is called, which keeps a request open while the test
  // acts. Each new request replaces `tell`.
  const asked = fakeService({ "GET /v1/studio/team": () => new Promise((told) => (tell = told)) });
  const both = [loadTeam(), loadTeam()];
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  tell(north());
  expect(await both[0]).toBe(await both[1]);
  expect(currentTeam()?.name).toBe("North");

  // `force` passes over the known view, so a second request goes out. Ben signs in while it is
  // open, and the late answer must be neither returned nor kept.
  const late = loadTeam({ force: true });
  await vi.waitFor(() => expect(asked).toHaveLength(2));
  signInHere("ben");
  tell(north());
  expect(await late).toBe(null);
  expect(currentTeamView()).toBe(null);
});

it("counts seats as people say it", () => {
  const viewer = { seat: "viewer" };
  expect(seatUsageText(null, [ada, member("Ben", viewer), member("Cleo", viewer)])).toBe(
    "1 Editor | no seat limit | 2 Viewers",
  );
  expect(seatUsageText(null, [])).toBe("0 Editors | no seat limit | 0 Viewers");
});

it("invites, says when no mail went out, and cancels an invitation on the second press only", async () => {
  // The handlers below replace this list, so the next request for the team shows what an
  // invitation or a removal did.
  let members: TeamMember[] = [];
  const asked = fakeService({
    "GET /v1/studio/team": () => north(...members),
    "POST /v1/studio/team/members": ({ json }) => {
      members = [member("", { id: "new", email: json.email, joined: false, inviteSentAt: null })];
      return { emailSent: false };
    },
    "POST /v1/studio/team/members/remove": () => {
      members = [];
      return {};
    },
  });
  shown = showWithNotices(TeamPanel);
  const field = page.getByLabelText("Add someone by email");
  await field.fill("ben@example.com");
  await userEvent.keyboard("{Enter}");
  const warning = "ben@example.com is invited as an Editor, but the email didn’t go out";
  await expect.element(page.getByText(warning)).toBeVisible();
  // The field empties even though no mail went out, since the invitation itself was made.
  await expect.element(field).toHaveValue("");

  await page.getByRole("button", { name: /Invite not sent yet/ }).click();
  await button("Cancel invite").click();
  await expect.element(button("Yes, cancel it")).toBeVisible();
  // Counted afresh at each call because `asked` grows: none after the first press, one after the
  // second.
  const removals = () => asked.filter((name) => name.endsWith("remove")).length;
  expect(removals()).toBe(0);
  await button("Yes, cancel it").click();
  await expect.element(page.getByText("People | 1")).toBeVisible();
  expect(removals()).toBe(1);
});

/**
 * Part of the address is in capitals, and the card must still leave out its line about where the
 * invite went.
 */
const invitation = { teamName: "South", invitedBy: "Ben", seat: "viewer", email: "ADA@example.com" };
/**
 * Cloned at each use, because the body of a response can be read only once.
 */
const GONE = answer(404, { error: "invalid_invite" });

it.each([
  ["another team", { expired: false, joined: false }, "Ben invited you to South"],
  ["an old one", { expired: true, joined: false }, "This invite has expired. Ask Ben to send it again."],
  ["a used one", { expired: false, joined: true }, "This invite has already been accepted."],
  ["a cancelled one", null, "This invite was canceled, or a newer one has taken its place."],
])("shows an invitation: %s", async (_, state, text) => {
  const record = { token: "a".repeat(43), at: Date.now(), opened: false };
  localStorage.setItem(INVITE_KEY, JSON.stringify(record));
  fakeService({
    "GET /v1/studio/team": () => north(),
    "POST /v1/studio/team/invite": () => (state ? { ...invitation, ...state } : GONE.clone()),
    "POST /v1/studio/team/join": () => answer(409, { error: "in_another_team", same_team: false }),
  });
  // The refusal further down names North, which the answer to joining doesn't contain, so the team
  // has to be known first.
  await loadTeam();
  shown = showWithNotices(TeamInvitationCard);
  await expect.element(page.getByText(text)).toBeVisible();
  expect(page.getByText(/The invite went to/).query()).toBeNull();
  // Three of the four cases end here, where dismissing must also remove the stored record. Only
  // the open invitation goes on to try joining.
  if (!state || state.expired || state.joined) {
    await button("Dismiss").click();
    expect(localStorage.getItem(INVITE_KEY)).toBeNull();
    return;
  }
  await button("Join South").click();
  const refusal = "You are already in North. Someone can be in one team at a time.";
  await expect.element(page.getByText(refusal)).toBeVisible();
  // A refused attempt must leave the button usable for another try.
  await expect.element(button("Join South")).toBeEnabled();
});
