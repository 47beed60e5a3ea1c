/*
 * Mounts OrvelHost in a real browser page and drives it by address, click and scroll, while a
 * stubbed fetch plays the service; two tests call the routes and the place directly instead. The
 * variables below are the service's state: a test changes them before or after opening, and the
 * stub reads them anew for each request. The page that is mounted last is shared too, and the
 * short finders below search in it. Opening without a path mounts Orvel again at the present
 * address, which is how a reload is played. Since answers and layout come late, most checks wait
 * until they hold.
 */
import "@ui/theme/theme.css";
import { show } from "@ui/kit/testing";
import { createSignal } from "solid-js";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { page as browser } from "vitest/browser";
import { createOrvelPlace, type OrvelPlace } from "../root/place";
import { createOrvelRoutes } from "../root/routes";
import { OrvelHost } from "./host";

/**
 * Lies in the address itself, so it loads without a request. Its 30 by 40 agree with the width,
 * height and ratio of 0.75 in each record.
 */
const PICTURE = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="30" height="40"/>')}`;
/**
 * Pads the number to twelve digits, so 20 ends in 000000000020. The whole has 36 characters, as
 * the stub's pattern for an id demands.
 */
const idOf = (at: number) => `00000000-0000-4000-8000-${String(at).padStart(12, "0")}`;
const record = (at: number, more = {}) => ({
  id: idOf(at),
  mediaType: "image",
  title: `Picture ${at}`,
  width: 30,
  height: 40,
  aspectRatio: 0.75,
  src: PICTURE,
  previewUrl: PICTURE,
  dominantColor: "#8090a0",
  viewCount: 7,
  ...more,
});

/**
 * Read before any test moves the page, and put back after each one.
 */
const address = location.href;
/**
 * The HTTP status by request name, such as "GET media/ID"; a name that is absent answers with 200.
 */
let status: Record<string, number>;
let asked: string[];
/**
 * Laid over picture 0 of the wall only. The answer to "GET media/ID" doesn't take it over.
 */
let firstPicture: object;
/** So many pictures are like any other. */
let related: number;
/** What the service tells besides. */
let told: Record<string, object>;
let page: ReturnType<typeof show> | undefined;

beforeEach(() => {
  // Everything is made anew, so that nothing a test sets reaches the next one.
  [status, asked, firstPicture, related, told] = [{}, [], {}, 2, {}];
  vi.stubGlobal("fetch", async (url: string, init: RequestInit = {}) => {
    const { pathname, searchParams } = new URL(url, location.origin);
    // Gives requests for different pictures one name: a POST to /orvel/api/media/, an id and /view
    // becomes "POST media/ID/view". The query is left out, and only the first id is replaced.
    const name = `${init.method ?? "GET"} ${pathname.replace("/orvel/api/", "").replace(/[\da-f-]{36}/, "ID")}`;
    asked.push(name);
    // Without a cursor the wall begins at 0; the cursor "80" then brings pictures 80 to 159, and
    // so on without an end.
    const from = Number(searchParams.get("cursor") ?? 0);
    // What a test has told comes last and so wins over the usual answers. Some of these differ
    // from the wall's records on purpose of comparison: an opened picture has the address "/a"
    // instead of PICTURE, and a counted look answers -3 instead of 7. Similar pictures begin at
    // 1001, and a request for them without a limit gets none.
    const bodies: Record<string, object> = {
      "GET feed": {
        items: Array.from({ length: 80 }, (_, at) => record(from + at, from + at === 0 ? firstPicture : {})),
        seed: 0.5,
        hasMore: true,
        nextCursor: String(from + 80),
      },
      "GET media/ID/related": {
        items: Array.from({ length: related }, (_, at) => record(1001 + at)).slice(
          0,
          Number(searchParams.get("limit")),
        ),
      },
      "GET media/ID": { media: record(0, { id: pathname.split("/").at(-1), src: "/a", previewUrl: "/a" }) },
      "POST media/ID/view": { viewCount: -3 },
      ...told,
    };
    // An unknown request gets an empty object. A status set by a test changes the code alone; the
    // body stays.
    return new Response(JSON.stringify(bodies[name] ?? {}), { status: status[name] ?? 200 });
  });
});
afterEach(() => {
  // Goes before the stubs are removed, so that a request made while unmounting would still meet
  // the stub.
  page?.dispose();
  vi.unstubAllGlobals();
  history.replaceState(null, "", address);
});

/**
 * The old page goes first, so two are never mounted by it. With no path the address and the
 * history's entry stay as they are. The function for the known path is called inside the markup,
 * which lets a signal in it reach the host later.
 */
function open(path?: string, known?: () => string, width = 1000) {
  page?.dispose();
  if (path) history.replaceState(null, "", path);
  page = show(() => (
    <div style={{ position: "relative", width: `${width}px`, height: "600px" }}>
      <OrvelHost viewer={{ id: "ada" }} resynchronize={async () => false} path={known?.()} />
    </div>
  ));
}
const find = <T extends Element = HTMLElement>(selector: string) => page!.querySelector<T>(selector);
const text = () => page!.textContent;
const list = () => find(".feed-scroll")!;
/**
 * Finds the link in a tile, or null as long as the tile isn't rendered.
 */
const tile = (at: number) => find(`[data-media-id="${idOf(at)}"] a`);
/**
 * The exclamation mark checks nothing: before the button is there this gives undefined, so tests
 * wait for it where a page has just been opened.
 */
const back = () =>
  [...page!.querySelectorAll("button")].find(({ textContent }) => textContent.includes("Back"))!;

it("opens a picture over the wall, counts one look at it, and comes back to the same place", async () => {
  open("/orvel");
  await vi.waitFor(() => expect(find("[data-loaded=true]")).toBeTruthy());
  list().scrollTop = 900;
  // Waiting for the loaded tile makes sure that there is a shown picture to carry over into the
  // large view.
  await vi.waitFor(() => expect(tile(20)?.querySelector("[data-loaded=true]")).toBeTruthy());
  tile(20)!.click();
  await vi.waitFor(() => expect(text()).toContain("Picture 20"));
  expect(location.pathname).toBe(`/orvel/media/${idOf(20)}`);
  // What the tile had shown stays until the large picture is there.
  expect(find<HTMLImageElement>("article img")!.src).toBe(PICTURE);
  // Waits for similar pictures before counting, so that a second look sent meanwhile would be
  // found.
  await vi.waitFor(() => expect(page!.querySelectorAll("main [data-media-id]").length).toBeGreaterThan(1));
  expect(asked.filter((name) => name === "POST media/ID/view")).toHaveLength(1);
  // The record's 7 stays, although the stub answers the counted look with -3.
  expect(find('[title="Viewer opens"]')!.textContent).toBe("7");
  back().click();
  // Address and offset are compared as one value, so both must be right at the same moment.
  await vi.waitFor(() => expect([location.pathname, list().scrollTop]).toEqual(["/orvel", 900]));
  await vi.waitFor(() => expect(document.activeElement).toBe(tile(20)));
});

it.each([1000, 1190, 1400])(
  "shows all of a wide picture and of what is told of it on %i pixels",
  async (width) => {
    // The title is 156 characters without a space, which would push the sidebar wider if it didn't
    // break; the description is long enough to need many lines.
    const [title, description] = ["IMG_20250712_".repeat(12), "Seen from the ridge. ".repeat(60)];
    firstPicture = { width: 90, height: 30, aspectRatio: 3, title, description };
    open("/orvel", undefined, width);
    await vi.waitFor(() => expect(tile(0)).toBeTruthy());
    tile(0)!.click();
    // Hides the outer variable of the same name: here it is the sidebar's element.
    const told = await vi.waitUntil(() => find("#viewer-info-sidebar"));
    await vi.waitFor(() => {
      const picture = find("article [data-loaded]")!.getBoundingClientRect();
      // One decimal place allows a difference of less than 0.05, enough for rounded pixels.
      expect(picture.width / picture.height).toBeCloseTo(3, 1);
      expect(told.clientWidth).toBeGreaterThan(300);
      // Equal widths mean that nothing sticks out sideways.
      expect(told.scrollWidth).toBe(told.clientWidth);
    });
  },
);

it("loads the wall as far as it was when somebody comes back after a reload", async () => {
  open("/orvel");
  await vi.waitFor(() => expect(tile(0)).toBeTruthy());
  // The browser cuts scrollTop down to what the list's height allows. Setting it again on each try
  // lets further pictures load until 9000 is really reached.
  await vi.waitFor(() => {
    list().scrollTop = 9000;
    expect(list().scrollTop).toBe(9000);
  });
  // Takes a tile that begins well inside the box of 600 pixels, so that the click concerns
  // something on screen.
  const isOnScreen = (element: Element) => {
    const { top } = element.getBoundingClientRect();
    return top > 100 && top < 500;
  };
  const shown = await vi.waitUntil(() =>
    [...page!.querySelectorAll(".feed-scroll [data-media-id]")].find(isOnScreen),
  );
  shown.querySelector("a")!.click();
  await vi.waitFor(() => expect(location.pathname).toContain("/media/"));
  // From here the picture itself can't be fetched, so after the reload the way back has to work
  // without it.
  status["GET media/ID"] = 404;
  open();
  await vi.waitFor(() => expect(back()).toBeTruthy());
  // Uses the browser's own history instead of the button. The newly mounted wall must load far
  // enough for 9000 to be possible again.
  history.back();
  await vi.waitFor(() => expect([location.pathname, list().scrollTop]).toEqual(["/orvel", 9000]));
});

it("shows the pictures around an opened one until those that are like it have come", async () => {
  open("/orvel");
  // Keeps the usual stub, which still answers everything but the similar pictures.
  const answers = globalThis.fetch;
  // This promise never settles, so the state before the answer lasts for as long as the test looks
  // at it.
  vi.stubGlobal("fetch", (url: string, init?: RequestInit) =>
    String(url).includes("/related") ? new Promise(() => {}) : answers(url, init),
  );
  (await vi.waitUntil(() => tile(3)))!.click();
  const around = () => [...page!.querySelectorAll("[aria-label='Expanded media view'] [data-media-id]")];
  await vi.waitFor(() => expect(around().length).toBe(24));
  expect(around().map((element) => element.getAttribute("data-media-id"))).not.toContain(idOf(3));
});

it("comes back to the same place among similar pictures also after a reload", async () => {
  related = 100;
  open(`/orvel/media/${idOf(900)}`);
  // On a picture's page the host scrolls, not the wall's list.
  const host = () => find("[data-orvel-solid-entry]")!;
  await vi.waitFor(() => {
    host().scrollTop = 3000;
    expect(host().scrollTop).toBe(3000);
  });
  // Picture 1012 is the twelfth similar one, so it appears only once that answer has come.
  (await vi.waitUntil(() => tile(1012)))!.click();
  await vi.waitFor(() => expect(location.pathname).toContain(idOf(1012)));
  open();
  await vi.waitFor(() => expect(back()).toBeTruthy());
  history.back();
  await vi.waitFor(() =>
    expect([location.pathname, host().scrollTop]).toEqual([`/orvel/media/${idOf(900)}`, 3000]),
  );
});

it("shows a film that was being prepared before a reload as soon as it is ready", async () => {
  const film = record(5000, { mediaType: "video", ownerId: "ada", status: "processing", posterUrl: PICTURE });
  // The same film under another id, which the status below reports as failed while the library
  // still calls it processing.
  const useless = { ...film, id: idOf(5001) };
  const failed = {
    id: useless.id,
    status: "failed",
    error: "No film",
    media: { ...useless, status: "failed" },
  };
  const profile = { id: "ada", displayName: "Ada", initials: "A" };
  const profileWith = (uploadCount: number) => ({
    ...{ profile, boards: [], isFollowing: false },
    ...{ followerCount: 0, followingCount: 0, uploadCount },
  });
  told = {
    "GET profiles/ada": profileWith(0),
    "GET profile/library": { items: [film, useless], hasMore: false, nextCursor: null },
    "GET uploads/status": { items: [{ id: film.id, status: "processing", media: film }, failed] },
  };
  open("/orvel/profile?tab=uploads");
  // The library says processing for both films, so a failed one shows that the first status answer
  // has arrived.
  await vi.waitFor(() => expect(find("[data-status=failed]")).toBeTruthy());
  expect(find("[data-status=processing]")).toBeTruthy();
  // Starts the count anew; only questions after this point matter below.
  asked = [];
  const ready = { ...film, status: "ready" };
  // Changed while the page is open: the stub reads it at the next request, without a reload.
  told["GET uploads/status"] = { items: [{ id: film.id, status: "ready", media: ready }, failed] };
  told["GET profiles/ada"] = profileWith(1);
  // Waits up to ten seconds, since the default of one second may end before the page asks again.
  await vi.waitFor(() => expect(find("[data-status=processing]")).toBeNull(), 10_000);
  expect(tile(5000)).toBeTruthy();
  // Nobody asks again, and tells again, what has failed.
  expect(asked.filter((name) => name === "GET uploads/status")).toHaveLength(1);
  // The label and its count stand together without a space. The 1 comes from the profile's new
  // answer, so the profile must have been asked again.
  expect(text()).toContain("My uploads1");
});

it("follows a link that the rest of the application opens", async () => {
  const [path, setPath] = createSignal("/orvel");
  open("/orvel", path);
  await vi.waitFor(() => expect(tile(3)).toBeTruthy());
  // pushState fires no popstate event, so Orvel learns of the new address through the path it is
  // given in the next step.
  history.pushState(null, "", `/orvel/media/${idOf(3)}`);
  setPath(location.pathname);
  await vi.waitFor(() => expect(find("h1")?.textContent).toBe("Picture 3"));
});

it("tries each address of a picture twice, then says so in its place", async () => {
  // Both addresses are the same, so one address tried twice makes two sources in all.
  firstPicture = { src: "/none/a.png", previewUrl: "/none/a.png" };
  const sources: string[] = [];
  // Notes each new source when the page changes; looking now and then could miss one that is soon
  // replaced.
  const watcher = new MutationObserver(() => {
    const source = tile(0)?.querySelector("img")?.getAttribute("src");
    if (source && !sources.includes(source)) sources.push(source);
  });
  // Begins before the page is opened, so that the first source isn't missed.
  watcher.observe(document.body, { subtree: true, childList: true, attributes: true });
  open("/orvel");
  await vi.waitFor(() => expect(text()).toContain("Could not load"));
  watcher.disconnect();
  expect(sources).toEqual(["/none/a.png", expect.stringMatching(/\/none\/a\.png\?retry=\d+$/)]);
  expect(tile(1)).toBeTruthy();
});

it("keeps its tiles while the window changes", async () => {
  const [width, setWidth] = createSignal(1000);
  history.replaceState(null, "", "/orvel");
  // Mounts by hand, because open takes a fixed width and this one has to follow a signal.
  page = show(() => (
    <div style={{ position: "relative", width: `${width()}px`, height: "600px" }}>
      <OrvelHost viewer={{ id: "ada" }} resynchronize={async () => false} />
    </div>
  ));
  const kept = await vi.waitUntil(() => tile(5));
  const before = kept.getBoundingClientRect().width;
  setWidth(900);
  // A changed width proves that the layout has run again; only then does the next check mean
  // anything.
  await vi.waitFor(() => expect(tile(5)!.getBoundingClientRect().width).not.toBe(before));
  // Compares the element itself: an equal tile built anew would not do.
  expect(tile(5)).toBe(kept);
});

it.each([
  [404, "This media is no longer available or you do not have access.", false],
  [503, "Could not load this media. Try again.", true],
])("says why a picture can't be opened after %i", async (code, sentence, canRetry) => {
  status["GET media/ID"] = code;
  // The wall's first 80 pictures don't include this one, so it is opened by its address alone.
  open(`/orvel/media/${idOf(99_999)}`);
  await vi.waitFor(() => expect(text()).toContain(sentence));
  expect(text().includes("Try again")).toBe(canRetry);
  back().click();
  await vi.waitFor(() => expect(tile(1)).toBeTruthy());
});

it.each(["boards/x", "profile/~"])("leads from the useless link %s to one's own boards", async (path) => {
  open(`/orvel/${path}`);
  await vi.waitFor(() => expect(text()).toContain("link is invalid."));
  expect(text()).not.toContain("Try again");
  [...page!.querySelectorAll("button")]
    .find(({ textContent }) => textContent === "Show your boards")!
    .click();
  // Checked without waiting: the address must have changed by the time the click returns.
  expect(location.pathname + location.search).toBe("/orvel/profile?tab=boards");
});

it("leads addresses of old notices to the wall, and keeps where they point", async () => {
  // Read before opening. An unchanged length shows that the old address was replaced, so going
  // back doesn't lead to it again.
  const { length } = history;
  open("/orvel/notifications/?x=1#top");
  await vi.waitFor(() => expect(tile(0)).toBeTruthy());
  expect([location.pathname + location.search + location.hash, history.length]).toEqual([
    "/orvel#top",
    length,
  ]);
});

it("notes in a picture's address what it was opened from", () => {
  const routes = createOrvelRoutes("/orvel");
  const feed = {
    path: () => routes.feed(),
    shows: (path: string) => routes.match.feed.test(path),
    carry: "feed",
  };
  // Set before the place is made, because the place reads the address as it begins.
  history.replaceState(null, "", "/orvel/feed");
  let place!: OrvelPlace;
  // Made within a component, so that its memos and cleanups have an owner that ends when the page
  // is disposed.
  page = show(() => {
    place = createOrvelPlace(routes, [feed], { viewerId: () => "ada", onReturn() {} });
    return null;
  });
  place.navigateOrvel(place.mediaHref(idOf(1)));
  expect(location.pathname + location.search).toBe(`/orvel/media/${idOf(1)}?feed=1`);
  // Null asks for the way back: the note feed=1 picks the view, and is gone from the address
  // afterwards.
  place.navigateOrvel(place.mediaHref(null));
  expect(location.pathname + location.search).toBe("/orvel/feed");
});

it.each(["/", "", "/Orvel", "/orvel/", "/orvel--x", "/-orvel", "/orvel/x"])(
  "stands at no base like %j",
  (base) => expect(() => createOrvelRoutes(base)).toThrow("Invalid Orvel route base"),
);

it("shows the person's notices in its own bar as soon as the screen is a phone's", () => {
  const [isPhone, setPhone] = createSignal(false);
  page = show(() => (
    <OrvelHost
      viewer={{ id: "ada" }}
      resynchronize={async () => false}
      notifications={isPhone() ? () => <button type="button">What is new</button> : undefined}
    />
  ));
  expect(text()).not.toContain("What is new");
  // Solid passes the change on at once, so the next line needs no wait. The window keeps its size;
  // only the notices are handed over.
  setPhone(true);
  expect(text()).toContain("What is new");
});

it("leaves a picture's way back free of the bar that scrolling back shows on a phone", async () => {
  // Set before mounting, so that the bar finds a phone's width from the start.
  await browser.viewport(400, 800);
  try {
    history.replaceState(null, "", "/orvel");
    page = show(() => (
      <div style={{ position: "relative", width: "400px", height: "600px" }}>
        <OrvelHost viewer={{ id: "ada" }} resynchronize={async () => false} phoneMenu={() => "Menu"} />
      </div>
    ));
    const bar = () => find("[data-orvel-phone-top-bar]")!.dataset.orvelPhoneTopBar;
    // Waits for the scroll event after each step, since the bar changes only with it. Each place
    // must differ from the one before, or no event comes and the test hangs.
    const scroll = async (element: Element, ...places: number[]) => {
      for (const place of places) {
        element.scrollTop = place;
        await new Promise((done) => element.addEventListener("scroll", done, { once: true }));
      }
      return bar();
    };
    await vi.waitFor(() => expect(tile(0)).toBeTruthy());
    // 200 only gives a mark, 300 is further on and hides the bar, 250 is 50 back and shows it. At
    // 0 it stays, because the wall has nothing there to leave free.
    expect([await scroll(list(), 200, 300), await scroll(list(), 250), await scroll(list(), 0)]).toEqual([
      "hidden",
      "shown",
      "shown",
    ]);
    tile(0)!.click();
    await vi.waitFor(() => expect(find("#viewer-info-sidebar")).toBeTruthy());
    const host = find(".velk-orvel-host")!;
    // The same movements on a picture's page, but at 0 the bar hides: within the first 56 pixels
    // it leaves the way back free.
    expect([await scroll(host, 200, 300), await scroll(host, 250), await scroll(host, 0)]).toEqual([
      "hidden",
      "shown",
      "hidden",
    ]);
  } finally {
    // The window is shared with later tests, so it is set back even when a check fails.
    await browser.viewport(1280, 800);
  }
});
