/*
 * Walks through ten steps at each of three addresses, such as opening a picture, reloading or
 * losing the connection, and checks after each that a picture seen before stands at the same
 * height again. The steps come from a seeded row of numbers, so a failing run can be repeated. The
 * stubbed service can lose its connection and single pictures; reading the visible tiles before
 * and after a step gives what is compared.
 */
import "@ui/theme/theme.css";
import { show } from "@ui/kit/testing";
import { afterEach, expect, it, vi } from "vitest";
import { EDGE } from "../wall/follow";
import { OrvelHost } from "./host";

const PICTURE = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="30" height="40"/>')}`;
const idOf = (at: number) => `00000000-0000-4000-8000-${String(at).padStart(12, "0")}`;
/**
 * Ratios run from 0.6 to 1.8 in seven steps, so tiles differ in height and a wrong order would
 * move them. Ids rise with the index, which the service's cursor relies on, and each picture is
 * three hours older than the one before.
 */
const PICTURES = Array.from({ length: 1200 }, (_, at) => {
  const aspectRatio = 0.6 + (at % 7) / 5;
  return {
    ...{ id: idOf(at), mediaType: "image", title: `Picture ${at}`, src: PICTURE, previewUrl: PICTURE },
    ...{ width: 1000 * aspectRatio, height: 1000, aspectRatio, ownerId: "ben", dominantColor: "#8090a0" },
    createdAt: new Date(Date.UTC(2026, 4, 3) - at * 3 * 3_600_000).toISOString(),
  };
});

const PROFILE = {
  profile: { id: "ada", username: "ada", displayName: "Ada", initials: "A" },
  boards: [],
  followerCount: 0,
  followingCount: 0,
  isFollowing: false,
  uploadCount: PICTURES.length,
  savedCount: 0,
};

/** A service that may lose the connection, and pictures. */
function startService() {
  // Read at each request, so a test can change both while a page is open.
  const service = { isThere: true, gone: new Set<string>() };
  vi.stubGlobal("fetch", async (address: string) => {
    // The kind of error with which fetch itself rejects when it gets no connection.
    if (!service.isThere) throw new TypeError("Failed to fetch");
    const { pathname, searchParams } = new URL(address, location.origin);
    const name = pathname.replace("/orvel/api/", "");
    const left = PICTURES.filter(({ id }) => !service.gone.has(id));
    // By the last picture, as the service does it: whatever goes moves nobody from one page to the next.
    const from = left.findIndex(({ id }) => id > (searchParams.get("cursor") ?? ""));
    // After the cursor of picture 79 come 80 to 159, even if 79 itself has gone meanwhile.
    const items = left.slice(from, from + 80);
    const hasMore = from + 80 < left.length;
    const page = { items, hasMore, nextCursor: hasMore ? items.at(-1)!.id : null };
    // A seed that is sent comes back unchanged; without one a new seed is drawn.
    const bodies: Record<string, object> = {
      feed: { ...page, seed: Number(searchParams.get("seed") ?? Math.random()) },
      "social-feed": { items: [], hasMore: false, nextCursor: null },
      search: { ...page, query: searchParams.get("q"), color: null },
      "profiles/ada": PROFILE,
      "profile/library": page,
    };
    return new Response(JSON.stringify(bodies[name] ?? {}));
  });
  return service;
}

const address = location.href;
let page: ReturnType<typeof show> | undefined;
afterEach(() => {
  page?.dispose();
  vi.unstubAllGlobals();
  history.replaceState(null, "", address);
});
function open(path?: string): void {
  // As when a page is loaded anew.
  dispatchEvent(new Event("pagehide"));
  page?.dispose();
  if (path) history.replaceState(null, "", path);
  page = show(() => (
    <div style={{ position: "relative", width: "1100px", height: "700px" }}>
      <OrvelHost viewer={{ id: "ada" }} resynchronize={async () => false} />
    </div>
  ));
}
/**
 * More than one list may be mounted. The one meant has a height and holds pictures.
 */
const scroller = () =>
  [...page!.querySelectorAll(".feed-scroll")].find(
    (one) => one.clientHeight > 0 && one.querySelector("[data-media-id]"),
  );
/** The pictures in the window or just above its edge, from above to below, with their places. */
function look(): [id: string, top: number][] {
  const list = scroller();
  const edge = list?.getBoundingClientRect().top ?? 0;
  // Heights are measured from the list's upper edge and rounded, so fractions of a pixel don't
  // count. 700 is the height of the box.
  return [...(list?.querySelectorAll<HTMLElement>("[data-media-id]") ?? [])]
    .filter((tile) => getComputedStyle(tile).visibility === "visible")
    .map((tile): [string, number] => [
      tile.dataset.mediaId!,
      Math.round(tile.getBoundingClientRect().top - edge),
    ])
    .filter(([, top]) => top >= -EDGE && top < 700)
    .sort(([, a], [, b]) => a - b);
}

it.each([
  ["/orvel", 5],
  ["/orvel?q=rooms", 9],
  ["/orvel/profile/ada?tab=uploads", 3],
])("shows the same pictures in the same place of %s, whatever happened meanwhile", async (path, first) => {
  let seed = first;
  // Each call moves the row on, so adding or removing a call changes all later steps. From seed 5
  // the first number is 241355, which divides by 5 without rest and so picks the first step,
  // "open".
  const random = (most: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % most;
  };
  const service = startService();
  // Without the query, since it is compared with the pathname alone.
  const home = path.split("?")[0];
  open(path);
  await vi.waitFor(() => expect(look().length).toBeGreaterThan(0));
  await vi.waitFor(() => {
    const list = scroller()!;
    // Pictures that come in the same moment would take it back.
    const before = list.scrollTop;
    // Set on every try, but the check looks at the value found before. It holds only if 9017 has
    // lasted since the try before.
    list.scrollTop = 9017;
    expect(before).toBe(9017);
  });
  await vi.waitFor(() => expect(look().length).toBeGreaterThan(6));

  // Three ways out that must all end at the same place: the browser's history, the Escape key and
  // the button.
  const leave = async () => {
    const way = random(3);
    if (way === 0) history.back();
    else if (way === 1)
      document.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
    else
      [...page!.querySelectorAll("button")].find(({ textContent }) => textContent.includes("Back"))!.click();
  };
  const steps = {
    async open() {
      const [id] = look()[random(4)]!;
      page!.querySelector<HTMLElement>(`[data-media-id="${id}"] [data-media-link]`)!.click();
      await vi.waitFor(() => expect(location.pathname).toContain(id));
      // About half the time the picture's page is reloaded before it is left.
      if (random(2)) open();
      await vi.waitFor(() => expect(page!.querySelector("#viewer-info-sidebar, h1")).toBeTruthy());
      await leave();
    },
    async "open a view"() {
      [...page!.querySelectorAll("a")].find(({ textContent }) => textContent === "Feed")!.click();
      // The service has nothing for this view, so its empty text shows that it has opened.
      await vi.waitFor(() => expect(page!.textContent).toContain("Nothing here yet."));
      history.back();
    },
    async reload() {
      open();
    },
    async delete() {
      // Takes away the topmost visible picture, the hardest one to miss for whatever holds the
      // place.
      service.gone.add(look()[0]![0]);
      open();
    },
    async "reload without a connection"() {
      service.isThere = false;
      open();
      await vi.waitFor(() => expect(page!.querySelector("[role=alert]")).toBeTruthy());
      // Comes back before the button is pressed, so that the new attempt succeeds.
      service.isThere = true;
      const retry = [...page!.querySelectorAll("button")].find(({ textContent }) =>
        /Retry|again/.test(textContent),
      );
      retry!.click();
    },
  };
  const names = Object.keys(steps) as (keyof typeof steps)[];
  const told: string[] = [];
  for (let count = 0; count < 10; count++) {
    const before = look();
    const name = names[random(names.length)]!;
    told.push(name);
    await steps[name]();
    // The first picture seen before that still exists; after a deletion this is the next one down.
    const held = before.find(([id]) => !service.gone.has(id))!;
    // The steps so far stand on both sides: they can't fail, but a failure's message then shows
    // them.
    await vi.waitFor(() =>
      expect([location.pathname, told, look()]).toEqual([home, told, expect.arrayContaining([held])]),
    );
  }
});
