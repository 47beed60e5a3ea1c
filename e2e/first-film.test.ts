import { expect } from "vitest";
import { desktopRoad } from "./desktop-driver";
import { type Person, type Pixel, road } from "./driver";
import {
  chooseGif,
  filmsAtDesk,
  filmsInBrowser,
  LONGEST_EXPORT_MS,
  lastPicture,
  type Place,
  readFilm,
} from "./films";
import { fixture } from "./fixtures.mjs";

/** The frame that the person draws, in CSS pixels of the editor at full zoom. */
const FRAME = { x: 330, y: 80, width: 480, height: 270 };

/** Where pictures are compared: a coarse grid that no outline of the editor touches. */
const PLACES = [40, 120, 200, 280, 360, 440].flatMap((x) => [40, 100, 160, 230].map((y) => ({ x, y })));
/** The video shows another picture at its end than a frame before. */
const isStill = PLACES.map(({ x, y }) => x < 270 || x > 430 || y < 120 || y > 210);

const difference = (one: Pixel[], other: Pixel[]) =>
  Math.max(
    ...one.flatMap((pixel, i) => pixel.map((value, channel) => Math.abs(value - other[i]![channel]!))),
  );

/** What the editor's parts are called, and where they are. */
function editorOf(person: Person, { top }: Place) {
  const { page } = person;
  const properties = page.getByRole("complementary", { name: "Properties" });
  const layers = page.getByRole("region", { name: "Layers" });
  const timeline = page.getByRole("region", { name: "Timeline" });
  const layer = (name: string) => layers.getByText(name, { exact: true }).first();
  const inFrame = (x: number, y: number) => ({ x: FRAME.x + x, y: top + FRAME.y + y });
  return {
    person,
    page,
    properties,
    layers,
    layer,
    inFrame,
    media: (name: string) =>
      page.getByRole("region", { name: "Project media" }).getByText(name, { exact: true }),
    async write(label: string, value: string) {
      const field = properties.getByRole("textbox", { name: label, exact: true }).first();
      await field.fill(value);
      await field.press("Enter");
    },
    /** On the ruler, or beside a layer's name. Twelve seconds are in view. */
    async onTimeline(seconds: number, name?: string) {
      const box = (await timeline.boundingBox())!;
      const row = name && (await layer(name).boundingBox());
      return {
        x: box.x + 9 + ((box.width - 9) * seconds) / 12,
        y: row ? row.y + row.height / 2 : box.y + 18,
      };
    },
    async look(): Promise<Pixel[]> {
      await person.frame();
      return Promise.all(PLACES.map(({ x, y }) => inFrame(x, y)).map(({ x, y }) => person.pixel(x, y)));
    },
  };
}
type Editor = ReturnType<typeof editorOf>;

async function drawFilm({ person, page, ...editor }: Editor, place: Place) {
  const { properties, layers, layer, media, inFrame, write, onTimeline } = editor;
  await page.getByLabel("Project name").fill("First film");
  await person.keys("Enter");

  // A title card: a frame, a gradient, a photo and a video.
  await page.getByRole("button", { name: "Scene", exact: true }).click();
  await person.drag([inFrame(0, 0), inFrame(FRAME.width, FRAME.height)]);
  await write("Length", "2");
  await person.keys("r");
  await person.drag([inFrame(10, 10), inFrame(470, 260)]);
  await properties.getByRole("button", { name: "Edit color" }).click();
  const picker = page.getByRole("dialog");
  await picker.getByRole("button", { name: "Gradient" }).click();
  await picker.getByRole("textbox", { name: "Stop color" }).first().fill("E8743B");
  await person.keys("Enter");
  await picker.getByRole("button", { name: "Close" }).click();
  const files = ["photo.jpg", "clip.mp4", "pulses.wav"];
  const importMedia = page.getByRole("button", { name: "Import media" });
  await place.chooseFiles(person, () => importMedia.click(), await Promise.all(files.map(fixture)));
  for (const file of files) await media(file).waitFor();
  for (const [file, x] of [
    ["photo.jpg", 130],
    ["clip.mp4", 350],
  ] as const) {
    await person.drag([media(file), inFrame(x, 170)]);
    await layer(file).waitFor();
    await write("Width", "160");
    await write("Position X", `${x - 80}`);
    await write("Position Y", "120");
  }

  // A headline in a font of the house, coming in word by word.
  await person.keys("t");
  await person.press(inFrame(60, 60));
  await page.getByRole("textbox", { name: "Text", exact: true }).waitFor();
  await person.type("Good evening");
  await person.keys("Escape");
  await properties.getByRole("button", { name: "Font Inter" }).click();
  await person.type("Outfit");
  await person.keys("ArrowDown", "Enter");
  await write("Font size", "40");
  await properties.getByRole("button", { name: "Presets" }).click();
  await page.getByRole("button", { name: "Fade by word" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Close" }).click();

  // The photo moves, and eases in and out.
  await layer("photo.jpg").click();
  await person.keys("Home");
  await properties.getByRole("button", { name: "Add keyframe" }).first().click();
  await person.keys("End");
  await write("Position X", "20");
  await person.press(await onTimeline(1, "Position X"));
  await properties.getByText("Linear").click();
  await page.getByText("Ease In Out", { exact: true }).click();
  await person.keys("Escape");

  // The video gets shorter and is split.
  await person.drag([await onTimeline(3.96, "clip.mp4"), await onTimeline(3, "clip.mp4")]);
  await layer("clip.mp4").click();
  expect(await properties.getByRole("textbox", { name: "Length", exact: true }).inputValue()).toMatch(
    /^[23]/,
  );
  await person.press(await onTimeline(1.5));
  await person.keys("Control+b");
  await layer("Sequence").waitFor();

  // Music that fades in.
  await person.drag([media("pulses.wav"), await onTimeline(0, "Sequence")]);
  await layer("pulses.wav").click();
  await properties.getByRole("button", { name: "Add keyframe" }).last().click();
  await person.keys("Home");
  await write("Volume", "-60");

  // Headline and photo become one, twice, and the copy goes behind everything.
  await layer("Good evening").click();
  await person.press(layer("photo.jpg"), { holding: ["Shift"] });
  await person.keys("Control+g", "Control+d", "[");
  expect(await layers.getByText("Group", { exact: true }).count()).toBe(2);
  await person.keys("Escape", "End");
}

/** The picture at the end. The video's exact frame comes a little later than one near it. */
async function lookAtEnd({ look }: Editor): Promise<Pixel[]> {
  let seen = await look();
  for (let since = Date.now(); Date.now() - since < 3000; ) {
    const now = await look();
    if (difference(now, seen) > 0) since = Date.now();
    seen = now;
  }
  return seen;
}

/**
 * A video is drawn from pictures that were large enough when it was first shown, so its edges can be softer at one
 * time than at another: by less than `SOFTER`.
 */
const SOFTER = 100;
const looksLike = ({ look }: Editor, film: Pixel[]) =>
  expect.poll(async () => difference(await look(), film));

async function changeMind(editor: Editor, film: Pixel[]) {
  for (let step = 0; step < 30; step++) await editor.page.keyboard.press("Control+z");
  await looksLike(editor, film).toBeGreaterThan(SOFTER);
  for (let step = 0; step < 30; step++) await editor.page.keyboard.press("Control+Shift+z");
  await looksLike(editor, film).toBeLessThan(SOFTER);
}

/** How far a file's last picture is from what the person saw at the end. */
function lastPictureDiffers(path: string, seen: Pixel[]): number {
  const bytes = lastPicture(path);
  const picture = PLACES.map(({ x, y }) => {
    const at = (y * FRAME.width + x) * 4;
    return [...bytes.subarray(at, at + 4)] as Pixel;
  });
  const still = (pixels: Pixel[]) => pixels.filter((_, i) => isStill[i]);
  return difference(still(picture), still(seen));
}

async function takeHome({ person, page, inFrame }: Editor, place: Place, film: Pixel[]) {
  const exported = async (start: () => Promise<void>) => {
    const path = await place.save(person, start);
    await expect.poll(() => page.getByRole("dialog").count(), { timeout: LONGEST_EXPORT_MS }).toBe(0);
    return { path, ...readFilm(path) };
  };
  // The name above the frame picks it.
  await person.press(inFrame(34, -14));
  const mp4 = await exported(() => person.keys("Control+e"));
  expect(mp4.codecs).toEqual(["aac", "h264"]);
  expect(mp4.seconds).toBeCloseTo(2, 1);
  expect(lastPictureDiffers(mp4.path, film)).toBeLessThan(30);

  const gif = await exported(await chooseGif(person));
  expect(gif.codecs).toEqual(["gif"]);
  expect(gif.seconds).toBeCloseTo(2, 1);
  expect(lastPictureDiffers(gif.path, film)).toBeLessThan(60);
}

async function makeFirstFilm(home: Person, place: Place) {
  const pressOnDashboard = (name: string) => () =>
    home.page.getByRole("button", { name, exact: true }).click();
  const first = editorOf(await place.enter(pressOnDashboard("Create a project")), place);
  await drawFilm(first, place);
  const film = await lookAtEnd(first);
  await changeMind(first, film);
  await place.leave(first.person, "First film");

  const later = editorOf(await place.enter(pressOnDashboard("Open First film")), place);
  await later.layer("Group").waitFor();
  await later.person.keys("End");
  await looksLike(later, film).toBeLessThan(SOFTER);
  await takeHome(later, place, film);
}

road("someone makes a first film in a browser and takes it home", async (person) => {
  const place = await filmsInBrowser(person);
  await person.open();
  await makeFirstFilm(person, place);
});

desktopRoad("someone makes a first film in the desktop application and takes it home", (person) =>
  makeFirstFilm(person.home, filmsAtDesk(person)),
);
