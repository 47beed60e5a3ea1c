/*
 * Runs the whole stock page in a real browser against a service held in memory. A test signs
 * somebody in, starts the service and only then opens the page, since the page asks for pictures
 * as soon as it is there. It then changes the service's fields to cut the service off or alter its
 * answers, and watches the page through roles, texts and the scroll position. Most steps poll,
 * because answers, scroll events and history changes arrive later; a plain expectation marks what
 * must hold at that very moment.
 */
import "@ui/theme/theme.css";
import type { StockBoard, StockRow } from "@contracts/stock";
import { forgetStockState } from "@library/stock";
import { currentUser } from "@service/session";
import { answer, fakeService, signInHere } from "@service/session/testing";
import { MemoryRouter, Route } from "@solidjs/router";
import { AuthContext, type AuthContextValue } from "@ui/controls";
import { show } from "@ui/kit/testing";
import { afterEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { masonryColumnCount, masonryColumnWidth, masonryRowSpan } from "./grid";
import { stockDownloadSizes } from "./menus";
import StockBrowser from "./stock-page";

/**
 * Kept outside the tests so that the page is taken down even when an expectation throws. The first
 * test opens none, hence the optional call.
 */
let shown: ReturnType<typeof open> | undefined;
afterEach(() => {
  // The page goes before the person is signed out, so it doesn't react to the change while the
  // test is being cleared away.
  shown?.dispose();
  signInHere(null);
  vi.unstubAllGlobals();
});

/**
 * The cast lets three members pass for the whole context; any other member would read as
 * undefined.
 */
const auth = { user: currentUser, isAdmin: () => false, adminRole: () => false } as AuthContextValue;
function open() {
  const root = show(() => (
    <AuthContext.Provider value={auth}>
      <MemoryRouter>
        <Route path="*" component={StockBrowser} />
      </MemoryRouter>
    </AuthContext.Provider>
  ));
  // The fixed height bounds the page, so that the inner area overflows and can scroll. Without it
  // the tests that go to the end would have nothing to scroll.
  root.style.cssText = "position: fixed; inset: 0; height: 700px";
  return root;
}

/**
 * Two full pages of 60 and a last one of 10, which is why the tests count 60, 120 and 130.
 */
const PICTURES = 130;
const row = (id: number): StockRow => ({
  id,
  title: `Picture ${id}`,
  category: ["Nature"],
  aspect_ratio: "square",
  color_tags: [],
  dominant_colors: ["#00aa44"],
  width: 1600,
  height: 1600,
  migrated_micro_url: null,
  migrated_thumbnail_url: null,
});

/**
 * Being a data URL, it loads without a request, and a test can compare the whole `src` with it.
 */
const LARGER = "data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==";

/** A service that can go away, with what one person keeps. */
function startService(thumbnail: string | null = null) {
  // `pages` is how many pages can be reached. It starts far above the three that exist, so it
  // limits nothing until a test lowers it: with 1, only the first page is answered.
  const service = { isThere: true, pages: PICTURES, saved: new Set<number>(), boards: [] as StockBoard[] };
  const all = Array.from({ length: PICTURES }, (_, index) => ({
    ...row(index + 1),
    migrated_thumbnail_url: thumbnail,
  }));
  // Wraps an answer so that the fields are checked at each request, not when the service starts.
  // `at` counts pages from 0. A failure is a thrown TypeError, as fetch gives when the network is
  // gone.
  const there =
    (told: () => unknown, at = 0) =>
    () => {
      if (!service.isThere || at >= service.pages) throw new TypeError("Failed to fetch");
      return told();
    };
  const save = ({ json }: { json: { p_image_id: number; p_saved: boolean } }) => {
    if (json.p_saved) service.saved.add(json.p_image_id);
    else service.saved.delete(json.p_image_id);
    return { data: { saved: json.p_saved, boardIds: [] } };
  };
  const asked = fakeService({
    "POST /backend/functions/v1/stock-list": (request) =>
      there(() => {
        // Pages count from 0 here: page 1 is pictures 61 to 120, page 2 the last ten. `total` is
        // the full number, not that of the slice. Related pictures and collections are always
        // empty.
        const { kind, page: at = 0, collectionId } = request.json;
        const found = kind === "related" || collectionId ? [] : all;
        return { success: true, rows: found.slice(at * 60, at * 60 + 60), total: found.length };
      }, request.json.page)(),
    // The way that is left for some minutes after the first one has failed.
    "POST /backend/rpc/get_paginated_images_grid_only": (request) =>
      there(() => {
        // This route counts pages from 1, so one is taken off both for the slice and for the check
        // above: `p_page` 2 starts at 60.
        const from = (request.json.p_page - 1) * 60;
        return { data: [{ data: all.slice(from, from + 60), pagination: { totalItems: all.length } }] };
      }, request.json.p_page - 1)(),
    "POST /backend/rpc/get_saved_images": ({ json }) =>
      there(() => {
        // Each picture is square, so any other shape sent along would empty the saved list. The
        // test of saving relies on that.
        const shape = json.p_aspect_ratio;
        const found = all.filter(
          ({ id, aspect_ratio }) => service.saved.has(id) && (!shape || shape === aspect_ratio),
        );
        return { data: [{ data: found, pagination: { totalItems: found.length } }] };
      })(),
    "POST /backend/rpc/get_saved_image_ids": there(() => ({ data: [...service.saved] })),
    "POST /backend/rpc/get_boards_with_previews": there(() => ({ data: service.boards })),
    "POST /backend/rpc/get_collections_with_previews": there(() => ({ data: [] })),
    "POST /backend/rpc/count_images_by_category": there(() => ({ data: {} })),
    "POST /backend/rpc/set_image_saved": save,
    "POST /backend/functions/v1/batch-sign-urls": ({ json }) => ({
      signedUrls: Object.fromEntries(json.urls.map((url: string) => [url, `${url}?signed`])),
    }),
    "POST /backend/functions/v1/sign-modal-url": () => ({ signedUrl: LARGER }),
  });
  // Object.assign gives back the same object that the routes read, so a test that sets `isThere`
  // or `pages` changes the next answer.
  return Object.assign(service, { asked });
}

/**
 * The anchored pattern takes the tiles alone and leaves out buttons such as "Save to board".
 */
const tiles = () => page.getByRole("button", { name: /^Picture \d+$/ });
const scroller = () => document.querySelector<HTMLElement>("main .overflow-y-auto")!;
const toEnd = () => scroller().scrollTo(0, scroller().scrollHeight);

it("packs tiles by the window's width, and offers the sizes that a picture has", () => {
  // Each pair stands on both sides of a step: five columns from 1380, four from 901, three from
  // 601, and two below that.
  expect([1380, 1379, 901, 900, 601, 600].map(masonryColumnCount)).toEqual([5, 4, 4, 3, 3, 2]);
  expect([masonryColumnWidth(1000), masonryRowSpan(239.5, 0.75)]).toEqual([239.5, 20]);
  // With no width there is a column of 0, not a negative one, and a tile still spans 2 rows.
  expect([masonryColumnWidth(0), masonryRowSpan(0, 1)]).toEqual([0, 2]);
  const hints = (width: number, height: number) =>
    stockDownloadSizes({ width, height }).map(({ id, hint }) => `${id} ${hint}`);
  // The hint gives the longer side, so 1200 by 1600 reads 1600px. The large size of 1920px is
  // missing here because the picture is smaller than that.
  expect(hints(1200, 1600)).toEqual(["small 640px", "medium 1280px", "original 1600px"]);
  expect(hints(4096, 3072).slice(2)).toEqual(["large 1920px", "original 4K"]);
});

it("keeps what it shows when the service goes away, and goes on when it is back", async () => {
  signInHere("ada");
  const service = startService();
  shown = open();
  await expect.poll(() => tiles().elements().length).toBe(60);
  // Cut off only after the first page has come, so the failure meets a page that already has
  // pictures and must keep them.
  service.isThere = false;
  toEnd();
  await expect.element(page.getByText("Couldn’t load more images.")).toBeVisible();
  expect(tiles().elements()).toHaveLength(60);
  service.isThere = true;
  await page.getByRole("button", { name: "Try again" }).click();
  await expect.poll(() => tiles().elements().length).toBe(120);
  toEnd();
  await expect.poll(() => tiles().elements().length).toBe(PICTURES);
});

it("asks once more for a small picture that has failed", async () => {
  signInHere("eve");
  startService("/gone.png");
  shown = open();
  await expect.poll(() => tiles().elements().length).toBe(60);
  // Only the route `sign-modal-url` answers with this address, so finding it on a tile proves that
  // the page asked again after the small picture failed.
  await expect.poll(() => shown?.querySelector<HTMLImageElement>("main img")?.src).toBe(LARGER);
});

it("closes a picture by the browser's Back, and stays", async () => {
  signInHere("fay");
  startService();
  shown = open();
  await expect.poll(() => tiles().elements().length).toBe(60);
  const isOpen = () => page.getByRole("region", { name: "Picture 2", exact: true }).elements().length;
  // Measured before the first opening, to be compared after both rounds.
  const { length } = history;
  for (const leave of [() => history.back(), () => page.getByRole("button", { name: "Back" }).click()]) {
    await page.getByRole("button", { name: "Picture 2", exact: true }).click();
    await expect.poll(isOpen).toBe(1);
    await leave();
    await expect.poll(isOpen).toBe(0);
    // Going back in history takes effect later. Opening the picture again before the entry is
    // really left would mix the two rounds.
    await expect.poll(() => history.state?.covers).toBeUndefined();
  }
  // Opening adds one entry, and leaving goes back over it. The second opening replaces that
  // forward entry, so two rounds add one and not two.
  expect(history.length).toBe(length + 1);
});

it("goes on for somebody who came to the end while pictures were still coming", async () => {
  signInHere("gil");
  startService();
  shown = open();
  await expect.poll(() => tiles().elements().length).toBe(60);
  toEnd();
  // Lets the page hear of one scroll to the end, which a listener added now still catches, as
  // scroll events are sent with a later frame.
  await new Promise((told) => scroller().addEventListener("scroll", told, { once: true }));
  const hush = new AbortController();
  // From here on, scroll events are stopped at the window before they reach the page. Further
  // pages can only come if the page looks for itself where it stands once a load is done.
  addEventListener("scroll", (event) => event.stopPropagation(), { capture: true, signal: hush.signal });
  await expect
    .poll(() => {
      toEnd();
      return tiles().elements().length;
    })
    .toBe(PICTURES);
  hush.abort();
});

it("shows a board that was made elsewhere when the person comes back", async () => {
  signInHere("cleo");
  const service = startService();
  shown = open();
  await page.getByText("Saved", { exact: true }).click();
  await expect.element(page.getByText("New board")).toBeVisible();
  service.boards = [{ id: "b", name: "Harbours", cover: "", count: 0 }];
  // The event is sent again at every try, so the test doesn't hang on a single one being heard.
  await vi.waitFor(() => {
    dispatchEvent(new Event("focus"));
    expect(document.body.textContent).toContain("Harbours");
  });
});

it("says when the stock can't be reached, and tries again when asked", async () => {
  signInHere("bob");
  const service = startService();
  // Gone before the page opens, so there are no pictures to keep and the full-page message appears
  // in place of the notice.
  service.isThere = false;
  shown = open();
  await expect.element(page.getByText("Stock is unavailable right now")).toBeVisible();
  service.isThere = true;
  await page.getByRole("button", { name: "Try again" }).click();
  await expect.poll(() => tiles().elements().length).toBe(60);
});

it("comes back to the same pictures at the same place without asking for them", async () => {
  signInHere("cleo");
  const service = startService();
  shown = open();
  await expect.poll(() => tiles().elements().length).toBe(60);
  toEnd();
  await expect.poll(() => tiles().elements().length).toBe(120);
  scroller().scrollTop = 900;
  shown.dispose();
  // Emptied in place, because the fake service goes on writing to this same array.
  service.asked.length = 0;
  shown = open();
  // Not polled on purpose: the pictures must be there with the first drawing, which leaves no time
  // for a request.
  expect(tiles().elements()).toHaveLength(120);
  await expect.poll(() => scroller().scrollTop).toBe(900);
  // The pattern covers both routes that list the library; other requests may still be made.
  expect(service.asked.filter((name) => /list|grid/.test(name))).toEqual([]);
});

it("leaves people where they have scrolled while the way back to their place was cut off", async () => {
  signInHere("fay");
  const service = startService();
  shown = open();
  await expect.poll(() => tiles().elements().length).toBe(60);
  toEnd();
  await expect.poll(() => tiles().elements().length).toBe(120);
  toEnd();
  shown.dispose();
  // Drops what the library keeps in memory, so the pictures have to be fetched again. It follows
  // the disposal, so that a page still open can't fill it anew.
  forgetStockState();
  // Only the first page answers now, so the way back to a place in the second one stops halfway.
  service.pages = 1;
  shown = open();
  await expect.element(page.getByText("Couldn’t load more images.")).toBeInTheDocument();
  scroller().scrollTop = 300;
  await new Promise((done) => scroller().addEventListener("scroll", done, { once: true }));
  service.pages = PICTURES;
  const goOnline = () => dispatchEvent(new Event("online"));
  // dispatchEvent returns true here, so each try sends the event and then counts the tiles.
  await expect.poll(() => goOnline() && tiles().elements().length).toBe(120);
  // Whoever is led back has been there by now.
  for (let frames = 0; frames < 5; frames++) await new Promise(requestAnimationFrame);
  expect(scroller().scrollTop).toBe(300);
});

it("saves with one press, and takes a picture out of the saved ones once its menu has closed", async () => {
  signInHere("dora");
  const service = startService();
  shown = open();
  await tiles().first().hover();
  await page.getByRole("button", { name: "Save to board" }).click();
  await expect.poll(() => service.saved.size).toBe(1);
  await userEvent.keyboard("{Escape}");
  // The focus returning to the button shows that the menu has closed, which the next clicks need.
  await expect.poll(() => document.activeElement?.getAttribute("aria-label")).toBe("Save to board");
  // What is saved has no button that would bring back the others.
  await page.getByRole("button", { name: "Landscape only" }).click();
  // The shape chosen just before must not go along: the saved picture is square and would be
  // missing under "Landscape only".
  await page.getByRole("button", { name: "Saved", exact: true }).click();
  await expect.element(page.getByText("1 asset", { exact: true })).toBeVisible();
  await expect.poll(() => tiles().elements().length).toBe(1);
  await tiles().first().hover();
  await page.getByRole("button", { name: "Save to board" }).click();
  const allAssets = page.getByRole("dialog").getByRole("button", { name: "All assets" });
  await expect.element(allAssets).toHaveAttribute("aria-pressed", "true");
  await allAssets.click();
  await expect.poll(() => service.saved.size).toBe(0);
  // The service has already forgotten the picture, but its tile has to stay while the menu that
  // belongs to it is open. Closing the menu removes it.
  expect(tiles().elements()).toHaveLength(1);
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByText("Images you save will show up here.")).toBeVisible();
});

it("leaves the focus where it is when another filter closes a picture", async () => {
  signInHere("emil");
  startService();
  shown = open();
  await tiles().first().click();
  await expect.element(page.getByRole("button", { name: "Back" })).toHaveFocus();
  const filter = page.getByRole("button", { name: "Portrait only" });
  await filter.click();
  await expect.element(page.getByRole("button", { name: "Back" })).not.toBeInTheDocument();
  // Closing a picture may hand the focus back to its tile; here the person has moved on to the
  // filter, and the focus must stay there.
  await expect.element(filter).toHaveFocus();
});

it("shows people without an account what they can have, and where to get the rest", async () => {
  // Nobody is signed in, so only the demo's list is answered, with two pictures.
  fakeService({
    "GET /stock-service/demo/list": () => ({ images: [row(1), row(2)], collections: [] }),
    "GET /backend/status": () => answer(200, { configured: true }),
  });
  shown = open();
  await expect.poll(() => tiles().elements().length).toBe(2);
  await expect.element(page.getByText(/Sign in to see and to save them all/)).toBeVisible();
});
