import "@ui/theme/theme.css";
import { Toaster } from "@ui/kit";
import { show } from "@ui/kit/testing";
import { ThemePreferenceProvider } from "@ui/theme";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { OrvelHost } from "../../app/host";

const idOf = (at: number) => `00000000-0000-4000-8000-${String(at).padStart(12, "0")}`;
const [ADA, BO, CY, TRIPS] = [idOf(900), idOf(901), idOf(902), idOf(1)];
const address = location.href;

let viewer: string;
let people: { id: string; displayName: string; username: string; role: string }[];
let areMembersGone: boolean;
/** Changes are made, but nobody hears of them. */
let isSilent: boolean;
let page: ReturnType<typeof show>;

const person = (id: string, username: string) => ({
  ...{ id, username, displayName: username },
  role: id === ADA ? "owner" : "editor",
});
function answer(name: string): object | undefined {
  const viewerRole = viewer === ADA ? "owner" : "editor";
  const board = {
    ...{ id: TRIPS, slug: "trips", name: "Trips", count: 0, visibility: "private", updatedAt: "1" },
    ...{ viewerRole, ownerId: ADA, memberCount: people.length },
  };
  const roster = { boardId: TRIPS, ownerId: ADA, viewerRole, members: people };
  const counts = { followerCount: 0, followingCount: 0, uploadCount: 0, savedCount: 0 };
  const profile = { id: viewer, displayName: "Somebody", initials: "S" };
  if (name.startsWith("DELETE")) {
    people = people.filter(({ id }) => id !== BO);
    if (isSilent) return undefined;
    return { ok: true, boardId: TRIPS, userId: BO, removed: true, left: viewer === BO };
  }
  if (name.endsWith("/members")) return areMembersGone ? undefined : roster;
  if (name === "GET profiles/search") return { profiles: [person(CY, "cy")] };
  if (name.startsWith("GET profiles/")) return { profile, boards: [board], ...counts, isFollowing: false };
  if (name === "GET boards") return { boards: [board] };
  return { items: [], media: [], board, hasMore: false };
}

beforeEach(() => {
  [people, areMembersGone, isSilent] = [[person(ADA, "ada"), person(BO, "bo")], false, false];
  vi.stubGlobal("fetch", async (url: string, init: RequestInit = {}) => {
    const { pathname } = new URL(url, location.origin);
    const body = answer(`${init.method ?? "GET"} ${pathname.replace("/orvel/api/", "")}`);
    return new Response(JSON.stringify(body ?? {}), { status: body ? 200 : 503 });
  });
});
afterEach(() => {
  page.dispose();
  vi.unstubAllGlobals();
  history.replaceState(null, "", address);
});

const named = (name: string) =>
  [...document.querySelectorAll<HTMLElement>("button, input")].find(
    (one) => (one.ariaLabel ?? (one.querySelector("span") ?? one).textContent) === name,
  );
async function press(name: string) {
  (await vi.waitUntil(() => named(name))).click();
}
async function openOptions(id: string) {
  viewer = id;
  history.replaceState(null, "", "/orvel/profile?tab=boards");
  page = show(() => (
    <div style={{ position: "relative", width: "1000px", height: "600px" }}>
      <OrvelHost viewer={{ id }} resynchronize={async () => false} />
      <ThemePreferenceProvider>
        <Toaster />
      </ThemePreferenceProvider>
    </div>
  ));
  await press("Board options for Trips");
}
const type = (field: HTMLInputElement, text: string) => {
  field.value = text;
  field.dispatchEvent(new InputEvent("input", { bubbles: true }));
};

it("goes on looking for the next one while somebody is removed to make room", async () => {
  await openOptions(ADA);
  await press("People");
  await press("Add people");
  const search = (await vi.waitUntil(() => named("Search people"))) as HTMLInputElement;
  type(search, "cy");
  await vi.waitFor(() => expect(document.body.textContent).toContain("@cy"));
  await press("Remove @bo");
  await vi.waitUntil(() => document.activeElement === named("Cancel"));
  await press("Remove");
  await vi.waitFor(() => expect(named("Remove @bo")).toBeUndefined());
  expect([search.value, document.body.textContent.includes("@cy")]).toEqual(["cy", true]);
  await vi.waitFor(() => expect(document.activeElement).toBe(named("Add people")));
});

it("invites to a board that one has alone, and forgets who was removed", async () => {
  people = [person(ADA, "ada")];
  await openOptions(ADA);
  const told = () => document.querySelector(".board-settings-popover header p")?.textContent;
  expect(told()).toContain("1 person");
  people.push(person(BO, "bo"));
  await press("People");
  await vi.waitFor(() => expect(document.querySelector("[aria-label='Shared with bo']")).not.toBeNull());
  await press("Remove @bo");
  await press("Remove");
  await vi.waitFor(() => expect(document.querySelector("[aria-label='Shared with bo']")).toBeNull());
  await press("Back to board options");
  await vi.waitFor(() => expect(told()).toContain("1 person"));
});

it("lets somebody type the next name instead of removing one", async () => {
  await openOptions(ADA);
  await press("People");
  await press("Add people");
  await press("Remove @bo");
  await vi.waitUntil(() => document.activeElement === named("Cancel"));
  const search = named("Search people") as HTMLInputElement;
  search.focus();
  type(search, "c");
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect([named("Cancel"), document.activeElement, search.value]).toEqual([undefined, search, "c"]);
});

it("goes on with a removal that was left before anybody knew its end", async () => {
  isSilent = true;
  await openOptions(ADA);
  await press("People");
  await press("Remove @bo");
  await press("Remove");
  await vi.waitFor(() => expect(document.body.textContent).toContain("The result is uncertain."));
  await press("Close board options");
  await press("Continue");
  await vi.waitFor(() =>
    expect(document.body.textContent).toContain("People refreshed. Removal could not be confirmed."),
  );
  const popover = document.querySelector<HTMLElement>(".board-settings-popover")!;
  expect([popover.dataset.view, popover.dataset.placement]).toEqual(["people", "middle"]);
  await press("Close board options");
  expect(document.querySelector(".board-settings-popover")).toBeNull();
});

it("says why somebody can't leave a board yet", async () => {
  areMembersGone = true;
  await openOptions(BO);
  await press("Leave board");
  await vi.waitFor(() => expect(document.body.textContent).toContain("Could not load people. Try again."));
  areMembersGone = false;
  await press("Retry");
  await vi.waitFor(() => expect(document.body.textContent).toContain("Leave “Trips”?"));
});
