/*
 * Drives the zoomable plane of pictures in a real browser, from the whole page down to single
 * parts. The first two tests render the host with a stubbed fetch and read the canvas's pixels;
 * the others call the gesture code and the image cache directly, with a clock or loader of their
 * own. The stub reads `status` and `related` at each request, so a test sets them before the
 * action that asks. Setup resets both, and teardown disposes the page before the real fetch and
 * address return.
 */
import "@ui/theme/theme.css";
import { show } from "@ui/kit/testing";
import { createRoot } from "solid-js";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { OrvelHost } from "../app/host";
import type { MediaItem } from "../client";
import { screenToWorld } from "./camera";
import { createSpaceController } from "./controller";
import { createSpaceImageCache } from "./image-cache";
import { listenToSpace } from "./pointing";
import type { WrappedTile } from "./wrapped-grid";

const SIZE = { width: 900, height: 600 };
const address = location.href;
/** Each picture by its colour, since none of them ever comes. */
const colorOf = (id: number) => `#${(0x100000 + ((id * 48_271) % 0xe00000)).toString(16)}`;
/**
 * Heights run from 20 to 49 beside a width of 30, so wide and tall pictures mix: id 1 gets 27, id
 * 4 gets 48.
 */
const record = (id: number) => ({
  id: String(id),
  mediaType: "image",
  title: "",
  ownerId: "bo",
  ownerUsername: "bo",
  width: 30,
  height: 20 + ((id * 7) % 30),
  src: `/picture/${id}`,
  dominantColor: colorOf(id),
});
const records = (from: number, count = 60) => Array.from({ length: count }, (_, at) => record(from + at));

let status: number;
let related: object[];
let page: ReturnType<typeof show> | undefined;
beforeEach(() => {
  [status, related] = [200, records(100)];
  vi.stubGlobal("fetch", async (url: string) => {
    // A picture's request never settles, so a tile stays in its dominant colour and the pixel
    // samples can tell pictures apart.
    if (url.includes("/picture/")) return new Promise(() => {});
    const items = url.includes("/related") ? related : records(0);
    // Failures carry the same valid body, so the status alone makes them fail. `hasMore: false`
    // ends the feed at its 60 items.
    return new Response(JSON.stringify({ items, hasMore: false, nextCursor: null, seed: 0.5 }), { status });
  });
});
afterEach(() => {
  page?.dispose();
  vi.unstubAllGlobals();
  history.replaceState(null, "", address);
});

async function open(): Promise<HTMLCanvasElement> {
  // The path has to be set before rendering, so that the host already finds the plane's address
  // when it starts.
  history.replaceState(null, "", "/orvel/space");
  page = show(() => (
    <div style={{ position: "relative", width: `${SIZE.width}px`, height: `${SIZE.height}px` }}>
      <OrvelHost viewer={{ id: "ada" }} resynchronize={async () => false} />
    </div>
  ));
  return vi.waitUntil(() => page!.querySelector<HTMLCanvasElement>("canvas"));
}
/**
 * Throws while the element is missing, which `waitFor` takes as a reason to try again. The value
 * is a string, hence "60" and not 60.
 */
const count = () => page!.querySelector<HTMLElement>("[data-asset-count]")!.dataset.assetCount;
/** Without the mark that a picture has where the browser's own mouse happens to lie. */
const text = () => page!.querySelector("main")!.textContent.replace(/^Open|Open$/, "");
/** Synthetic pointers can't be captured. */
function touch(canvas: HTMLCanvasElement) {
  canvas.setPointerCapture = () => {};
  const { left, top } = canvas.getBoundingClientRect();
  return (type: string, x: number, y: number, init: PointerEventInit = {}) => {
    const at = { clientX: left + x, clientY: top + y, pointerId: 1, pointerType: "mouse" };
    // `init` is spread last, so a caller can replace the default mouse with a finger or give a
    // second pointer its own id.
    canvas.dispatchEvent(new PointerEvent(`pointer${type}`, { bubbles: true, ...at, ...init }));
  };
}
/** What is seen at some places, the press's own in the middle. */
const colorsOf = (canvas: HTMLCanvasElement) =>
  [150, 300, 450, 600, 750].flatMap((x) =>
    [100, 250, 400].map((y) => canvas.getContext("2d")!.getImageData(x, y, 1, 1).data.join()),
  );
/**
 * Down and up at one spot make a way of 0, under the 5 pixels that would turn the press into a
 * drag.
 */
function press(canvas: HTMLCanvasElement) {
  const hand = touch(canvas);
  hand("down", 450, 250);
  hand("up", 450, 250);
}

it("brings what is similar to a picture, deeper and deeper, and leads back to the same place", async () => {
  const canvas = await open();
  const colors = () => colorsOf(canvas);
  await vi.waitFor(() => expect(count()).toBe("60"));
  await vi.waitFor(() => expect(new Set(colors()).size).toBeGreaterThan(8));
  const before = colors();
  // Starting at 100, 200 and 300 with 60 items each, the lists share no id with each other or with
  // the feed's 0 to 59.
  for (const from of [100, 200, 300]) {
    related = records(from);
    press(canvas);
    await vi.waitFor(() => expect(text()).toContain("Showing similar"));
    // The 60 similar pictures and the pressed one itself.
    await vi.waitFor(() => expect(count()).toBe("61"));
    // The picture itself stays under the hand, and the others have come.
    await vi.waitFor(() => expect(new Set(colors()).size).toBeGreaterThan(8));
    // Samples go column by column, three to each: x 450 is column 2 and y 250 row 1, so 2 * 3 + 1
    // = 7 is the pressed spot.
    expect(colors()[7]).toBe(before[7]);
  }
  related = [];
  press(canvas);
  page!.querySelector<HTMLElement>("[aria-label='Close similar search']")!.click();
  // One close has to undo all the searches at once. Equal samples at all 15 places show that the
  // camera is back too, not just the pictures.
  await vi.waitFor(() => expect(colors()).toEqual(before));
  expect([text(), count()]).toEqual(["", "60"]);
});

it("says what it can't load, and tries again", async () => {
  status = 500;
  const canvas = await open();
  await vi.waitFor(() => expect(text()).toContain("Space couldn't load."));
  status = 200;
  page!.querySelector<HTMLElement>(".space-notice-action")!.click();
  await vi.waitFor(() => expect([count(), text()]).toEqual(["60", ""]));
  status = 500;
  // A press where no tile lies does nothing, so the pictures must be drawn before the hand comes
  // down.
  await vi.waitFor(() => expect(new Set(colorsOf(canvas)).size).toBeGreaterThan(8));
  press(canvas);
  await vi.waitFor(() => expect(text()).toContain("Couldn't load similar images"));
});

it("keeps under a hand what it holds, however it drags, pinches and zooms", () => {
  const canvas = document.createElement("canvas");
  // With its corner at the viewport's, the canvas has the same coordinates as the client, so the
  // wheel events below need no offset.
  Object.assign(canvas.style, { position: "fixed", inset: "0", width: "900px", height: "600px" });
  document.body.append(canvas);
  const hand = touch(canvas);
  const client = { feed: () => new Promise<never>(() => {}), related: async () => [] as MediaItem[] };
  createRoot((dispose) => {
    const space = createSpaceController(client, () => "ada", { isStill: () => true });
    const listeners = new AbortController();
    const nothing = () => {};
    const view = { hover: () => null, setHover: nothing, onOpen: nothing, onPrewarm: nothing };
    listenToSpace(canvas, space, { ...view, signal: listeners.signal });
    // A fixed seed makes each run take the same turns, so a failure can be repeated. Products stay
    // below 2^53 and therefore exact; the first result is 7 * 48271 / 2147483647, about 0.00016.
    let state = 7;
    const random = () => {
      state = (state * 48_271) % 2_147_483_647;
      return state / 2_147_483_647;
    };
    const somewhere = () => [random() * SIZE.width, random() * SIZE.height] as const;
    const under = ([x, y]: readonly [number, number]) => screenToWorld(space.camera.view(), SIZE, { x, y });
    const expectSame = (before: ReturnType<typeof under>, after: ReturnType<typeof under>) => {
      // Times the scale, a distance in the world becomes one in screen pixels, so the tolerance is
      // the same at every zoom.
      const apart = Math.hypot(after.x - before.x, after.y - before.y) * space.camera.view().scale;
      expect(apart).toBeLessThan(1);
    };
    // The view isn't reset between turns, so each gesture starts wherever the earlier ones left
    // the plane. Nothing is awaited, so no animation frame can move it between a measurement and
    // its check.
    for (let turn = 0; turn < 300; turn++) {
      const [first, second] = [somewhere(), somewhere()];
      const held = under(first);
      if (turn % 3 === 0) {
        hand("down", ...first);
        hand("move", ...somewhere());
        hand("move", ...second);
        expectSame(held, under(second));
        hand("up", ...second);
      } else if (turn % 3 === 1) {
        const [deltaY, clientX, clientY] = [random() * 200 - 100, ...first];
        canvas.dispatchEvent(new WheelEvent("wheel", { deltaY, ctrlKey: true, clientX, clientY }));
        expectSame(held, under(first));
      } else {
        const finger = { pointerId: 2, pointerType: "touch" };
        const middle = (a: typeof first, b: typeof first) => [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2] as const;
        hand("down", ...first, { pointerType: "touch" });
        hand("down", ...second, finger);
        // The plane doesn't turn with the fingers, so what lies under each may slip; the point
        // midway between them is what has to stay.
        const between = under(middle(first, second));
        const [toFirst, toSecond] = [somewhere(), somewhere()];
        hand("move", ...toFirst, { pointerType: "touch" });
        hand("move", ...toSecond, finger);
        expectSame(between, under(middle(toFirst, toSecond)));
        hand("up", ...toSecond, finger);
        hand("up", ...toFirst, { pointerType: "touch" });
      }
    }
    listeners.abort();
    dispose();
  });
  canvas.remove();
});

it("loads the middle of the screen first, gives up what has left it, and closes every picture", async () => {
  const made: ImageBitmap[] = [];
  const loads: { id: number; signal: AbortSignal; finish: () => Promise<void> }[] = [];
  let time = 0;
  const cache = createSpaceImageCache({
    budget: 1e6,
    loaded: () => {},
    pacing: { limit: () => 6 },
    now: () => time,
    load: (url, signal) =>
      new Promise((settle) => {
        // Lets the test decide when a load ends. The extra await gives the cache's own
        // continuation a turn before the test looks.
        const finish = async () => {
          const image = await createImageBitmap(new ImageData(4, 4));
          made.push(image);
          settle(image);
          await Promise.resolve();
        };
        loads.push({ id: Number(/media\/(\d+)/.exec(url)![1]), signal, finish });
      }),
  });
  const tile = (id: number) =>
    ({ item: { id: String(id) }, imageSource: `/orvel/api/media/${id}/object` }) as WrappedTile;
  // Wanted in ascending order of id but with falling distances: id 9 has 0.45, id 4 has 0.7, and
  // ids 10 to 19 start at 1.5. With six loads allowed, 9 down to 4 must go first.
  for (let id = 0; id < 10; id++) cache.want(tile(id), 160, 0.9 - id / 20, time);
  for (let id = 10; id < 20; id++) cache.want(tile(id), 160, 1 + id / 20, time);
  cache.pump(time);
  expect(loads.map(({ id }) => id)).toEqual([9, 8, 7, 6, 5, 4]);

  const [first, late] = loads;
  await first!.finish();
  expect(cache.best(tile(9), 160, time)?.isSharp).toBe(true);
  // The picture loaded for 160 still serves at 320, but no longer counts as sharp.
  expect(cache.best(tile(9), 320, time)?.isSharp).toBe(false);
  time = 1100;
  // Of the running loads only tile 7 is wanted again. Tile 8, the second load, was last wanted at
  // 0 and has to be aborted.
  cache.want(tile(7), 160, 0, time);
  cache.pump(time);
  expect(late!.signal.aborted).toBe(true);
  // It had been on its way all the same.
  await late!.finish();
  expect(cache.best(tile(8), 160, time)).toBeNull();
  cache.clear();
  // A closed bitmap reports a width of 0. Both count: the one that was kept and the one that came
  // after its abort.
  expect(made.map(({ width }) => width)).toEqual([0, 0]);
});

it("tries a picture three times, and once more after the connection was lost", async () => {
  let [time, loads] = [0, 0];
  const cache = createSpaceImageCache({
    budget: 1e6,
    loaded: () => {},
    pacing: { limit: () => 6 },
    now: () => time,
    // Fetch rejects with a TypeError when the network fails; the counter goes up with each
    // attempt.
    load: () => Promise.reject(new TypeError(`${++loads}`)),
  });
  const tile = { item: { id: "1" }, imageSource: "/orvel/api/media/1/object" } as WrappedTile;
  const wait = async (ms: number) => {
    // `time` is shared, so a second wait goes on where the first ended. The tile is wanted anew at
    // each step of 100 ms, and the await lets a rejection arrive before the next.
    for (const end = time + ms; time < end; time += 100) {
      cache.want(tile, 160, 0, time);
      cache.pump(time);
      await Promise.resolve();
    }
  };
  await wait(20_000);
  expect(loads).toBe(3);
  cache.forgetFailures();
  // Two steps are enough for the one new attempt, with no long pause left over from the earlier
  // failures.
  await wait(200);
  expect(loads).toBe(4);
  cache.clear();
});
