/*
 * Draws screens on real canvases and judges them by the pixels that come out. Four tests go
 * through draw, which opens a painter, lets it prepare, paints one moment and hands back a
 * function that reads single pixels. The ground it paints on is half black and half white, so a
 * see-through part can be told from one that covers. The hosted screen and the post are called
 * directly, because those tests look at canvas identity or at a strip of text.
 */
import { expect, test } from "vitest";
import type { SlotPicture } from "../draw/paint";
import { deviceByKey } from "../scenes/rigs/rigs";
import { createHostedScreen, openChrome } from ".";
import { drawPost } from "./post";

const [WIDTH, HEIGHT] = [402, 874];
/**
 * Serves as the default slot picture and as whatever picture the settings name, so 255,0,0 in a
 * result points to a picture.
 */
const red = new OffscreenCanvas(40, 80);
const paint = red.getContext("2d")!;
paint.fillStyle = "#ff0000";
paint.fillRect(0, 0, 40, 80);

async function draw(
  device: string,
  settings: object,
  time: number,
  pictures: (SlotPicture | null)[] = [red],
) {
  const context = new OffscreenCanvas(WIDTH, HEIGHT).getContext("2d", { willReadFrequently: true })!;
  // Half black, half white.
  context.fillRect(0, 0, WIDTH, HEIGHT);
  context.fillStyle = "#ffffff";
  context.fillRect(WIDTH / 2, 0, WIDTH / 2, HEIGHT);
  const params = { ...deviceByKey(device)!.defaultParams, device, ...settings };
  const painter = openChrome({ mode: "offline", repaint() {}, picture: () => red });
  await painter.prepare?.(params, time);
  const slots = pictures.map((picture) => picture && { width: 40, height: 80 });
  painter.draw(context, { params, slots, time, width: WIDTH, height: HEIGHT }, pictures);
  const { data } = context.getImageData(0, 0, WIDTH, HEIGHT);
  // Four bytes to a pixel, row by row: x 62, y 122 starts at 4 × (122 × 402 + 62) = 196424. Alpha
  // is left out.
  return (x: number, y: number) => [...data.slice(4 * (y * WIDTH + x), 4 * (y * WIDTH + x) + 3)].join();
}

test("an application opens over the whole home screen, and is an icon again after that", async () => {
  const settings = {
    homeAnim: "open",
    storyAvatar: "own",
    homeWallpaperColor: "#0000ff",
    homeWallpaperMode: "color",
  };
  // Time 0 lies before the opening and 5 after it: the blue wallpaper at 200, 600 has given way to
  // red by then.
  const [shut, open] = [await draw("appicon", settings, 0), await draw("appicon", settings, 5)];
  expect([shut(62, 122), shut(200, 600)]).toEqual(["255,0,0", "0,0,255"]);
  expect([open(62, 122), open(200, 600)]).toEqual(["255,0,0", "255,0,0"]);
});

test("what lies behind a dock shows through its bar, blurred or bent by glass", async () => {
  for (const dockMaterial of ["frosted", "liquid"]) {
    const at = await draw("dock", { dockMaterial, dockBlur: 20 }, 0, []);
    // Red alone tells black from white. The row is the last but one, within the bar.
    const lightness = (x: number) => Number(at(x, HEIGHT - 2).split(",")[0]);
    expect(lightness(60), dockMaterial).toBeLessThan(lightness(340) - 60);
    expect(at(100, 400)).toBe("0,0,0");
  }
});

test("settings that can't be read draw a screen all the same", async () => {
  const strange = {
    storyAvatarMode: "gradient",
    storyAvatarGradient: { stops: [{ color: "#fff" }, { color: 7 }] },
  };
  // Passing means that nothing throws; no pixel is checked.
  for (const device of ["story", "post", "dock", "appicon", "phoneflat"]) {
    await draw(
      device,
      { ...strange, homeOrder: 7, dockOrder: [null], storyCount: "x", duration: 0 },
      Number.NaN,
    );
  }
});

test("a phone's home screen is drawn anew when something else shows on it, and only then", () => {
  const show = createHostedScreen(() => null);
  // The picture's version goes in by hand, as it alone tells that the same canvas object holds
  // something new.
  const frame = (params: object, pictureVersion = "1") => ({
    ...{ params: { device: "iphone18pro", homeFrame: "device", ...params }, slots: [], time: 2 },
    ...{ width: WIDTH, height: HEIGHT, pictureVersion },
  });
  const number = () => [{ placeholder: 1, width: 400, height: 500 }];
  const still = show(frame({}), number());
  expect(show(frame({}), number())).toBe(still);
  // Devices read a still once: what moves from now on needs another canvas.
  const open = { homeAnim: "open", homeProgress: 100 };
  const opened = show(frame(open), [red]);
  expect(opened).not.toBe(still);
  const film = new OffscreenCanvas(40, 80);
  const shown = (colour: string, version: string) => {
    const context = film.getContext("2d")!;
    context.fillStyle = colour;
    context.fillRect(0, 0, 40, 80);
    const screen = show(frame(open, version), [film])!;
    return [...screen.getContext("2d")!.getImageData(600, 1300, 1, 1).data].join();
  };
  expect([shown("#ff0000", "2"), shown("#0000ff", "3")]).toEqual(["255,0,0,255", "0,0,255,255"]);
});

test("a post shows what is written below it, also where words have no blanks between them", () => {
  const inkOf = (postText: string) => {
    const context = new OffscreenCanvas(375, 640).getContext("2d", { willReadFrequently: true })!;
    drawPost(context, 375, 640, [null], 0, { postName: "a", postText }, () => null);
    const { data } = context.getImageData(0, 560, 375, 80);
    // Looks at the red value, every fourth byte, and counts those darker than 128 as ink.
    return data.filter((value, at) => at % 4 === 0 && value < 128).length;
  };
  // One letter gives the measure. A sentence without blanks must leave more than three times its
  // ink in the lowest 80 rows, so it can't have been dropped.
  const short = inkOf("あ");
  expect(
    inkOf("東京の朝は早い。今日もいい天気ですね、散歩に行きましょう。明日も晴れるでしょうか。"),
  ).toBeGreaterThan(3 * short);
});

test("long names leave room for what stands beside them", async () => {
  const long = "the.very.long.name.of.an.account.that.somebody.really.has";
  const differs = async (device: string, name: object, from: [number, number], to: [number, number]) => {
    const [short, named] = [await draw(device, {}, 0), await draw(device, name, 0)];
    // Stops at the first pixel that differs; the right and lower bounds are not included.
    for (let y = from[1]; y < to[1]; y++)
      for (let x = from[0]; x < to[0]; x++) if (short(x, y) !== named(x, y)) return true;
    return false;
  };
  expect(await differs("post", { postName: long }, [60, 10], [350, 45])).toBe(true);
  // The last 40 columns must stay as they were, however long the name.
  expect(await differs("post", { postName: long }, [362, 10], [402, 45])).toBe(false);
  const isLikedByShown = { postLikedBy: true, postCaption: false, postLikedByName: long };
  expect(await differs("post", isLikedByShown, [392, 800], [402, 874])).toBe(false);
  expect(await differs("story", { storyName: long, storyTimestamp: long }, [330, 0], [402, 100])).toBe(false);
});
