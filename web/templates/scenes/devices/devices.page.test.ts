import { createImageEncoder } from "@canvas/offline";
import { createStage } from "@canvas/offline/testing";
import { drawUnlessPressed } from "@ground/page";
import { fixtureAsset, paintedNumber } from "@picture/media/testing/fixtures";
import { expect, test, vi } from "vitest";
import type { TemplateFrame } from "../../draw/cards";
import { FAMILIES } from "../../families/index";
import { mountTemplatePreset } from "../../programs";
import { deviceByKey } from "../rigs/rigs";
import { modelPayloadsForTests } from "./models";
import { createDeviceSceneView, type Sampling } from "./view";

const { defaults } = FAMILIES.get("mockup01")!;

/** A picture whose middle is one colour and whose rim another. */
async function picture(): Promise<ImageBitmap> {
  const context = new OffscreenCanvas(120, 260).getContext("2d")!;
  context.fillStyle = "#0000ff";
  context.fillRect(0, 0, 120, 260);
  context.fillStyle = "#ff0000";
  context.fillRect(20, 40, 80, 180);
  return createImageBitmap(context.canvas);
}

const frameOf = (params: object): TemplateFrame => ({
  params: { ...defaults, tiltX: 0, tiltY: 0, posZ: 0.5, duration: 6, ...params },
  slots: [{ width: 120, height: 260 }],
  time: 0,
  width: 108,
  height: 144,
});

async function drawn(device: string, params: object = {}, shown?: OffscreenCanvas) {
  const view = createDeviceSceneView(deviceByKey(device)!, () => {});
  await view.whenReady();
  const context = new OffscreenCanvas(108, 144).getContext("2d", { willReadFrequently: true })!;
  const frame = frameOf({ device, ...params });
  const slots = shown ? [{ width: shown.width, height: shown.height }] : frame.slots;
  const places = view.draw(context, { ...frame, slots }, [shown ?? (await picture())], 1, {
    kind: "live",
    isPlaying: true,
  });
  const at = (x: number, y: number) => [...context.getImageData(x, y, 1, 1).data];
  return { view, at, places };
}

test("a device shows its picture as it is, and nothing beside it", async () => {
  const { view, at, places } = await drawn("iphone18pro");
  expect(at(54, 72)).toEqual([255, 0, 0, 255]);
  expect(at(3, 3)[3]).toBe(0);
  expect(places).toMatchObject([{ slot: 0 }]);
  expect(places[0].cx).toBeCloseTo(54, 0);
  // Seen from behind its screen is no place to drop a picture.
  const behind = await drawn("iphone18pro", { tiltY: 180 });
  expect(behind.places).toEqual([]);
  expect(behind.at(54, 72)[3]).toBe(255);
  expect(modelPayloadsForTests()).toBe(1);
  // Shut, a phone that folds shows the screen on its back, and takes pictures there.
  const shut = await drawn("iphoneduo", { lidAngle: 0 });
  expect(shut.places.at(-1)).toMatchObject({ slot: 1 });
  expect(shut.places.at(-1)!.cx).toBeCloseTo(54, -1);
  for (const one of [view, behind.view, shut.view]) one.release();
  expect(modelPayloadsForTests()).toBe(0);
});

test.each([
  ["long", 120, 1200, "off"],
  ["wide", 1200, 260, "auto"],
])(
  "a %s picture fills a screen with its top and middle, undistorted",
  async (_shape, width, height, statusBar) => {
    const context = new OffscreenCanvas(width, height).getContext("2d")!;
    context.fillStyle = "#0000ff";
    context.fillRect(0, 0, width, height);
    // As large as the screen, and a little less.
    context.fillStyle = "#ff0000";
    context.fillRect(width / 2 - 50, 0, 100, 250);
    const { view, at, places } = await drawn("iphone18pro", { statusBar }, context.canvas);
    const [{ cx, cy, width: seen }] = places;
    const across = [-0.3, 0, 0.3].map((share) => at(Math.round(cx + share * seen), Math.round(cy)).join());
    expect(across).toEqual(Array(3).fill("255,0,0,255"));
    view.release();
  },
);

test.each<Sampling>([
  { kind: "live", isPlaying: false },
  { kind: "film", frameRate: 30 },
])(
  "a resting screen shows what its film has come to, and nothing of what it showed before",
  async (sampling) => {
    const view = createDeviceSceneView(deviceByKey("iphone18pro")!, () => {});
    await view.whenReady();
    const film = new OffscreenCanvas(120, 260).getContext("2d")!;
    const screen = new OffscreenCanvas(108, 144).getContext("2d", { willReadFrequently: true })!;
    const shows = (colour: string, pictureVersion: string) => {
      film.fillStyle = colour;
      film.fillRect(0, 0, 120, 260);
      const frame = { ...frameOf({ device: "iphone18pro" }), pictureVersion };
      view.draw(screen, frame, [film.canvas], 1, sampling);
      return [...screen.getImageData(54, 72, 1, 1).data];
    };
    const before = [1, 2, 3].map(() => shows("#ff0000", "1"));
    expect(before).toEqual(Array(3).fill([255, 0, 0, 255]));
    expect(shows("#0000ff", "2")).toEqual([0, 0, 255, 255]);
    view.release();
  },
);

test("a film's screen is as bright as the one on the canvas, which has just got better", async () => {
  const { view, at } = await drawn("iphone18pro");
  const context = new OffscreenCanvas(108, 144).getContext("2d", { willReadFrequently: true })!;
  const frame = frameOf({ device: "iphone18pro" });
  const pictures = [await picture()];
  for (let sample = 0; sample < 3; sample++)
    view.draw(context, frame, pictures, 1, { kind: "live", isPlaying: false });
  context.clearRect(0, 0, 108, 144);
  view.draw(context, frame, pictures, 1, { kind: "film", frameRate: 30 });
  expect([...context.getImageData(54, 72, 1, 1).data]).toEqual(at(54, 72));
  view.release();
});

test.each(["iphone18pro", "iphoneduo"])(
  "a film on a device that stands looks as if each of its frames were the first: %s",
  async (device) => {
    const first = await picture();
    const context = new OffscreenCanvas(120, 260).getContext("2d")!;
    context.fillStyle = "#00ff80";
    context.fillRect(10, 10, 90, 200);
    const second = context.canvas;
    const film = async (pictures: readonly CanvasImageSource[], angle = 20) => {
      const view = createDeviceSceneView(deviceByKey(device)!, () => {});
      await view.whenReady();
      const to = new OffscreenCanvas(108, 144).getContext("2d", { willReadFrequently: true })!;
      for (const [at, shown] of pictures.entries()) {
        const frame = {
          ...frameOf({ device, tiltY: at === pictures.length - 1 ? 20 : angle }),
          time: at / 30,
        };
        to.clearRect(0, 0, 108, 144);
        view.draw(to, frame, [shown as ImageBitmap], 1, { kind: "film", frameRate: 30 });
      }
      view.release();
      return to.getImageData(0, 0, 108, 144).data.join();
    };
    const alone = await film([second]);
    expect((await film([first, second])) === alone).toBe(true);
    // Nothing of a body stays that has turned since.
    expect((await film([first, first, second], 60)) === alone).toBe(true);
  },
);

test("a card is printed in its picture's colours, and with foil instead where the picture is the ink", async () => {
  const flat = { render: "studio", exposure: 1, bodyColor: "#fafafa" };
  const plain = await drawn("printcard", flat);
  const [red, green, blue] = plain.at(54, 72);
  expect(red - Math.max(green, blue)).toBeGreaterThan(100);
  expect(plain.places).toMatchObject([{ slot: 0 }]);
  const foiled = await drawn("printcard", { ...flat, printInk: "silver" });
  const shades = foiled.at(54, 72).slice(0, 3);
  expect(Math.max(...shades) - Math.min(...shades)).toBeLessThan(40);
  const behind = await drawn("printcard", { ...flat, tiltY: 180 });
  expect(Math.min(...behind.at(54, 72))).toBeGreaterThan(150);
  for (const { view } of [plain, foiled, behind]) view.release();
});

test("a film's picture ends early when something is pressed, and is whole when it is drawn again", async () => {
  const view = createDeviceSceneView(deviceByKey("printcard")!, () => {});
  await view.whenReady();
  const context = new OffscreenCanvas(108, 144).getContext("2d", { willReadFrequently: true })!;
  const frame = frameOf({ device: "printcard", tiltY: 30 });
  const pictures = [await picture()];
  const draw = () => {
    context.clearRect(0, 0, 108, 144);
    const isWhole = drawUnlessPressed(() =>
      view.draw(context, frame, pictures, 1, { kind: "film", frameRate: 30 }),
    );
    return { isWhole, pixels: context.getImageData(0, 0, 108, 144).data.join() };
  };
  const whole = draw();
  expect(whole.isWhole).toBe(true);
  const { scheduling } = navigator as unknown as { scheduling: { isInputPending(): boolean } };
  const isInputPending = vi.spyOn(scheduling, "isInputPending").mockReturnValueOnce(false);
  isInputPending.mockReturnValue(true);
  expect(draw().isWhole).toBe(false);
  expect(isInputPending).toHaveBeenCalledTimes(2);
  isInputPending.mockRestore();
  expect(draw()).toEqual(whole);
  view.release();
});

test("a model that isn't there fails, so that no film is made without its device", async () => {
  const view = createDeviceSceneView({ ...deviceByKey("ipadpro")!, model: "none.glb" }, () => {});
  await expect(view.whenReady()).rejects.toThrow("iPad Pro couldn’t be loaded");
  expect(view.hasModelFailed()).toBe(true);
  view.release();
});

test("a film on a device plays by the template's time", async () => {
  const { world } = await createStage();
  const film = await fixtureAsset("frames.mp4", { width: 320, height: 180, frameRate: 30, duration: 10 });
  world.assets.set(film.id, film);
  const family = FAMILIES.get("mockup01")!;
  // A flat card that fills the frame.
  const params = {
    ...defaults,
    cardMaterial: "flat",
    cardCorner: 0,
    tiltX: 0,
    tiltY: 0,
    posZ: 3.373,
    fov: 30,
  };
  const size = { width: 320, height: 180 };
  const frame = await mountTemplatePreset(
    world,
    family,
    { slug: "universal-01", name: "Universal 01", params },
    { images: [film.id], size },
  );
  const encoder = await createImageEncoder(world, { eid: frame, frames: [0, 45], blob: true });
  const result = await encoder.render();
  if (result.type !== "success") throw new Error(JSON.stringify(result));
  const shown = result.data.map(async ({ blob }) => paintedNumber(await createImageBitmap(blob!)));
  expect(await Promise.all(shown)).toEqual([0, 45]);
});
