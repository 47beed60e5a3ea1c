/*
 * Presses through the save list in a browser against a fake service that keeps its boards and
 * saves in memory. Each test gets fresh data, a stubbed `fetch` and a newly mounted page, and all
 * three are undone afterwards. The tests look at `saved` for what reached the service, and at
 * labels, aria states and page text for what the person is told. Since answers come with a delay,
 * expectations about them are waited for.
 */
import "@ui/theme/theme.css";
import { Toaster } from "@ui/kit";
import { show } from "@ui/kit/testing";
import { ThemePreferenceProvider } from "@ui/theme";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { OrvelHost } from "../app/host";

/**
 * The number fills the last group of a UUID, padded to twelve digits: `idOf(1)` ends in
 * "000000000001".
 */
const idOf = (at: number) => `00000000-0000-4000-8000-${String(at).padStart(12, "0")}`;
const [ADA, PICTURE] = [idOf(900), idOf(800)];
/**
 * The picture is contained in its own address, so showing it needs no server.
 */
const SOURCE = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="30" height="40"/>')}`;
const address = location.href;

let boards: object[];
/** On which boards the picture is. */
let saved: string[];
/**
 * While true, reads and writes of saves both reject, as a broken connection would make them.
 */
let areSavesLost: boolean;
let page: ReturnType<typeof show>;
const boardOf = (id: string, name: string, slug = "b") => ({
  ...{ id, slug, name, count: 0, visibility: "public", updatedAt: "1", viewerRole: "owner", ownerId: ADA },
});

beforeEach(async () => {
  [boards, saved, areSavesLost] = [
    [boardOf(idOf(0), "Inbox", "inbox"), boardOf(idOf(1), "Letters")],
    [],
    false,
  ];
  // What a test before asks for once more, after its end, is none of the next one's.
  const own = saved;
  // `own` and `saved` name one array, so saves must be pushed onto it; assigning a new array here
  // would hide them from the tests.
  vi.stubGlobal("fetch", async (url: string, init: RequestInit = {}) => {
    const name = new URL(url, location.origin).pathname.replace("/orvel/api/", "");
    const body = init.body ? JSON.parse(init.body as string) : null;
    // Requests with a body take 30 ms and others 5, which leaves time to press again while a write
    // is under way.
    await new Promise((resolve) => setTimeout(resolve, body ? 30 : 5));
    if (name === "saves" && areSavesLost) throw new TypeError("Lost");
    // Any request to "saves" with a body is noted as a save of its board, in the order of arrival.
    if (name === "saves" && body) own.push(body.boardId);
    // The new board takes the operation's id and goes last, where `boards.at(-1)` finds it for the
    // answer.
    if (name === "boards" && body) boards = [...boards, boardOf(body.operationId, body.name)];
    const picture = {
      ...{ id: PICTURE, mediaType: "image", title: "Gull", width: 30, height: 40, aspectRatio: 0.75 },
      ...{ src: SOURCE, previewUrl: SOURCE, tags: [] },
    };
    const answers: Record<string, object> = {
      feed: { items: [picture], seed: 0.5, hasMore: false, nextCursor: null },
      boards: body ? { board: boards.at(-1) } : { boards },
      saves: body ? { persisted: true } : { boardIds: own },
    };
    return new Response(JSON.stringify(answers[name] ?? { items: [] }));
  });
  history.replaceState(null, "", "/orvel");
  page = show(() => (
    <ThemePreferenceProvider>
      <div style={{ position: "relative", width: "1000px", height: "600px" }}>
        <OrvelHost viewer={{ id: ADA }} resynchronize={async () => false} />
        <Toaster />
      </div>
    </ThemePreferenceProvider>
  ));
});
afterEach(() => {
  // Closing the page can still send waiting saves, so it happens while the fake `fetch` is in
  // place.
  page.dispose();
  vi.unstubAllGlobals();
  history.replaceState(null, "", address);
});

/**
 * Takes the first match in document order, by exact label or by contained text.
 */
const named = (name: string) =>
  [...document.querySelectorAll<HTMLElement>("button, input")].find(
    (one) => one.ariaLabel === name || one.textContent.includes(name),
  );
const press = async (name: string) => (await vi.waitUntil(() => named(name))).click();

it("saves to a new board also while another board is still on its way", async () => {
  await press("Save Gull to board");
  await vi.waitFor(() => expect(named("Letters")?.ariaDisabled).toBe("false"));
  await press("New board");
  await userEvent.fill((await vi.waitUntil(() => named("Board name")))!, "Birds");
  // Nothing is awaited between these two presses, so the board is created while the save to
  // "Letters" is still under way.
  named("Letters")!.click();
  named("Create board")!.click();
  await vi.waitFor(() => expect(saved).toHaveLength(2));
  expect(saved[0]).toBe(idOf(1));
  await vi.waitFor(() => expect(named("Birds")?.ariaPressed).toBe("true"));
});

it("saves to each board that was pressed, however fast, and says so when it can't", async () => {
  boards.push(boardOf(idOf(2), "Posters"));
  const open = async () => {
    await press("Save Gull to board");
    await vi.waitUntil(() => named("Posters"));
  };
  await open();
  // All three presses happen in one go, so the list has closed before the first save is answered.
  for (const name of ["Letters", "Posters", "Close save picker"]) named(name)!.click();
  await vi.waitFor(() => expect(saved).toEqual([idOf(1), idOf(2)]));
  await press("Change boards for Gull");
  await vi.waitFor(() => expect(named("Posters")?.ariaPressed).toBe("true"));
  areSavesLost = true;
  for (const name of ["All saves", "Close save picker"]) named(name)!.click();
  // The list is closed by now, so the message is looked for on the whole page.
  await vi.waitFor(() => expect(document.body.textContent).toContain("Could not confirm the change."));
});

it("saves what was pressed also when Orvel closes at once", async () => {
  boards.push(boardOf(idOf(2), "Posters"));
  await press("Save Gull to board");
  await vi.waitUntil(() => named("Posters"));
  for (const name of ["Letters", "Posters"]) named(name)!.click();
  page.dispose();
  // Sorted, because saves sent together at closing may arrive in either order.
  await vi.waitFor(() => expect(saved.toSorted()).toEqual([idOf(1), idOf(2)]));
});

it("says why known boards can't be pressed, and tries again", async () => {
  await press("Save Gull to board");
  await vi.waitFor(() => expect(named("Letters")?.ariaDisabled).toBe("false"));
  await press("Close save picker");
  // The boards are known from the first opening, but where the picture is must be read again, and
  // that read now fails.
  areSavesLost = true;
  await press("Save Gull to board");
  await vi.waitFor(() => expect(document.body.textContent).toContain("Could not load your boards."));
  areSavesLost = false;
  await press("Try again");
  await vi.waitFor(() => expect(named("Letters")?.ariaDisabled).toBe("false"));
  expect(document.body.textContent).not.toContain("Could not load your boards.");
});
