/*
 * Drives image search through the mounted page with fetch replaced, then tests the search object
 * with a made-up client and the reading of stored entries by itself. A page is mounted before
 * every test, also for those that don't look at it. The stub reads items when a request comes, so
 * a test can set them after the page is up.
 */
import "@ui/theme/theme.css";
import { show } from "@ui/kit/testing";
import { createRoot } from "solid-js";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { OrvelHost } from "../app/host";
import { readImageSearchHistory } from "./image-history";
import { createImageSearch } from "./image-search";

// The pages read it when they are loaded.
vi.hoisted(() => vi.stubEnv("VITE_IMAGE_SEARCH", "on"));

/**
 * Kept because open() replaces the address of the page that runs the tests; afterEach puts it
 * back.
 */
const address = location.href;
/**
 * The files taken from the upload requests, in order, so that a test can tell that none was sent.
 */
let sent: File[];
/** What the service finds. */
let items: object[];
let page: ReturnType<typeof show>;
const open = () => {
  history.replaceState(null, "", "/orvel");
  page = show(() => (
    <div style={{ position: "relative", width: "1200px", height: "700px" }}>
      <OrvelHost viewer={{ id: "ada" }} resynchronize={async () => false} />
    </div>
  ));
};
beforeEach(() => {
  [sent, items] = [[], []];
  // Used images are kept here and would otherwise carry over into the next test.
  localStorage.clear();
  vi.stubGlobal("fetch", async (address: string, init: RequestInit = {}) => {
    // Other requests get an empty page of items. The upload's answer needs a query of at least two
    // characters, or the search would count as failed.
    if (!address.includes("search/image")) {
      return new Response('{"items":[],"seed":0.5,"hasMore":false,"nextCursor":null}');
    }
    sent.push((init.body as FormData).get("image") as File);
    return new Response(JSON.stringify({ query: "red wall", terms: ["red"], items }));
  });
  open();
});
afterEach(() => {
  // The page goes while fetch is still the stub.
  page.dispose();
  vi.unstubAllGlobals();
  history.replaceState(null, "", address);
});

const button = (name: string) => page.querySelector<HTMLElement>(`[aria-label="${name}"]`)!;
/**
 * In spite of the mark this is null while the panel is closed, and a test below relies on that.
 */
const panel = () => page.querySelector<HTMLElement>("[role=dialog][aria-label='Search by image']")!;

/**
 * A real picture is needed, because the preview is made by decoding the file. Without options the
 * blob is a PNG.
 */
async function draw(): Promise<Blob> {
  const canvas = new OffscreenCanvas(40, 30);
  canvas.getContext("2d")!.fillRect(0, 0, 40, 30);
  return canvas.convertToBlob();
}
function drop(...files: File[]): void {
  const dataTransfer = new DataTransfer();
  for (const file of files) dataTransfer.items.add(file);
  // The zone says "Drop image" before there is a session and "Drop or choose" afterwards; the
  // pattern fits both.
  const zone = [...panel().querySelectorAll("button")].find(({ textContent }) => /Drop/.test(textContent))!;
  zone.dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true }));
}

it("searches by the picture among dropped files, and keeps it among the used ones", async () => {
  button("Image search").click();
  drop(new File(["%PDF"], "a.pdf", { type: "application/pdf" }));
  // The zone drops the PDF before the search sees it, so the message about file types doesn't come
  // up.
  expect(panel().textContent).not.toContain("Use a JPG");
  drop(
    new File(["%PDF"], "a.pdf", { type: "application/pdf" }),
    new File([await draw()], "wall.png", { type: "image/png" }),
  );
  // This text stands there only when the search is over; until then it reads "Finding similar
  // images".
  await vi.waitFor(() => expect(panel().textContent).toContain("0 matches"));
  expect([sent.map(({ name }) => name), panel().textContent]).toEqual([
    ["wall.png"],
    expect.stringContaining("Try a clearer crop or another image."),
  ]);
  // The storage isn't cleared in between, so the image found after mounting again was read back
  // from it.
  page.dispose();
  open();
  button("Image search").click();
  expect(panel().querySelector("img")?.alt).toBe("wall.png");

  // One byte more than 10 * 1024 * 1024 = 10,485,760. The file is refused before a request, so the
  // count of sent files stays at one.
  drop(new File([new Uint8Array(10_485_761)], "large.png", { type: "image/png" }));
  await vi.waitFor(() => expect(panel().textContent).toContain("Choose an image between 1 byte and 10 MB."));
  expect(sent).toHaveLength(1);
});

it("shows what it has found again to whoever comes back from one of the pictures", async () => {
  const preview = "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg'/%3E";
  items = [
    {
      ...{ id: "00000000-0000-4000-8000-000000000001", mediaType: "image", title: "Red wall" },
      ...{ src: preview, previewUrl: preview, dominantColor: "#8090a0" },
      ...{ width: 3, height: 4, aspectRatio: 0.75 },
    },
  ];
  button("Image search").click();
  drop(new File([await draw()], "mine.png", { type: "image/png" }));
  const found = await vi.waitUntil(() => button("Open Red wall"));
  found.click();
  await vi.waitFor(() => expect(location.pathname).toContain("/media/"));
  expect(panel()).toBeNull();
  // Closing the picture brings back the former address, upon which useImageSearch replays the
  // entry that the card was found by.
  document.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
  await vi.waitFor(() => expect([location.pathname, !!button("Open Red wall")]).toEqual(["/orvel", true]));
});

it("goes on with an upload while pictures like one of the wall are looked for, which stays first", async () => {
  const preview = "data:image/png;base64,a";
  // Holds the upload open: calling uploadSearch puts the promise's resolver here, and the test
  // settles it after the other search is done.
  let answer = (_found: object) => {};
  const client = {
    uploadSearch: () => new Promise((done) => (answer = done)),
    similar: async () => ({ items: [] }),
    related: async () => [],
  };
  const storage = { read: () => [], write() {}, preview: async () => preview };
  // Gives the signals and memos an owner outside a component.
  const search = createRoot(() => createImageSearch(client as never, () => "ada", storage));
  const run = search.run(new File([await draw()], "mine.png", { type: "image/png" }));
  await vi.waitFor(() => expect(search.session()?.name).toBe("mine.png"));
  const chair = { id: "chair", mediaType: "image", creator: "Half Moon", tags: [] } as never;
  await search.similar(chair, preview);
  answer({ query: "red wall", terms: [], items: [] });
  await run;
  const names = () => search.history().map(({ name }) => name);
  // The upload finished last, yet the chair keeps both the session and the first place, since its
  // entry was pinned.
  expect([search.session()?.name, names()]).toEqual(["Half Moon", ["Half Moon", "mine.png"]]);
  search.remove(search.history()[0]!.id);
  // Puts the search by the chair aside, so the finished upload shows again.
  search.show();
  expect([search.session()?.name, names()]).toEqual(["mine.png", []]);
});

it("reads back only what is a used image", () => {
  const entry = {
    createdAt: 1,
    id: "a",
    name: "A",
    previewUrl: "/a",
    query: "Red",
    resultCount: 3,
    terms: [],
  };
  // Refused in turn for a preview on another host, an id already taken, and not being records.
  const others = [{ ...entry, id: "b", previewUrl: "//b" }, { ...entry, name: "Again" }, 7, null];
  // The query is lower-cased, the missing items become an empty list, and the count of 3 stays
  // because there are none.
  expect(readImageSearchHistory([entry, ...others])).toEqual([{ ...entry, query: "red", items: [] }]);
  expect(readImageSearchHistory({})).toEqual([]);
});
