import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect } from "vitest";
import { type Person, type Pixel, road } from "./driver";
import { fixture } from "./fixtures.mjs";

const folder = mkdtempSync(join(tmpdir(), "velk-first-film-"));
afterAll(() => rmSync(folder, { recursive: true }));

/** The frame that the person draws, in CSS pixels of the page at full zoom. */
const FRAME = { x: 330, y: 80, width: 480, height: 270 };
const inFrame = (x: number, y: number) => ({ x: FRAME.x + x, y: FRAME.y + y });

/** Where pictures are compared: a coarse grid that no outline of the editor touches. */
const PLACES = [40, 120, 200, 280, 360, 440].flatMap((x) => [40, 100, 160, 230].map((y) => ({ x, y })));
/** The video shows another picture at its end than a frame before. */
const isStill = PLACES.map(({ x, y }) => x < 270 || x > 430 || y < 120 || y > 210);

async function look(person: Person): Promise<Pixel[]> {
  await person.page.waitForTimeout(300);
  return Promise.all(PLACES.map((place) => inFrame(place.x, place.y)).map(({ x, y }) => person.pixel(x, y)));
}
const difference = (one: Pixel[], other: Pixel[]) =>
  Math.max(
    ...one.flatMap((pixel, i) => pixel.map((value, channel) => Math.abs(value - other[i]![channel]!))),
  );

/** Takes the download that `start` brings, and reads it with another program. */
async function takeHome({ page }: Person, start: () => Promise<void>) {
  const arrival = page.waitForEvent("download", { timeout: 90_000 });
  await start();
  const download = await arrival;
  const path = join(folder, download.suggestedFilename());
  await download.saveAs(path);
  await page.getByRole("dialog").waitFor({ state: "hidden" });
  const entries = "stream=codec_name,width,height:format=duration";
  const answer = execFileSync("ffprobe", ["-v", "error", "-show_entries", entries, "-of", "json", path]);
  const { streams, format } = JSON.parse(answer.toString());
  const codecs = streams.map((stream: { codec_name: string }) => stream.codec_name).sort();
  return { path, codecs, seconds: Number(format.duration) };
}

/** How far a file's last picture is from what the person saw at the end. */
function lastPictureDiffers(path: string, seen: Pixel[]): number {
  const raw = ["-f", "rawvideo", "-pix_fmt", "rgba", "-"];
  const bytes = execFileSync("ffmpeg", [
    "-v",
    "error",
    "-i",
    path,
    "-vf",
    "reverse",
    "-frames:v",
    "1",
    ...raw,
  ]);
  const picture = PLACES.map(({ x, y }) => {
    const at = (y * FRAME.width + x) * 4;
    return [...bytes.subarray(at, at + 4)] as Pixel;
  });
  const still = (pixels: Pixel[]) => pixels.filter((_, i) => isStill[i]);
  return difference(still(picture), still(seen));
}

road(
  "someone makes a first film and takes it home",
  async (person) => {
    const { page } = person;
    // Without the system's dialogs, files come and go through the page.
    await page.addInitScript(() => {
      for (const name of ["showOpenFilePicker", "showSaveFilePicker"]) Reflect.deleteProperty(window, name);
    });
    const properties = page.getByRole("complementary", { name: "Properties" });
    const layers = page.getByRole("region", { name: "Layers" });
    const timeline = page.getByRole("region", { name: "Timeline" });
    const layer = (name: string) => layers.getByText(name, { exact: true }).first();
    const media = (name: string) =>
      page.getByRole("region", { name: "Project media" }).getByText(name, { exact: true });
    const write = async (label: string, value: string) => {
      const field = properties.getByRole("textbox", { name: label, exact: true }).first();
      await field.fill(value);
      await field.press("Enter");
    };
    const onTimeline = async (name: string, x: number) => {
      const [row, box] = [await layer(name).boundingBox(), await timeline.boundingBox()];
      return { x: box!.x + x, y: row!.y + row!.height / 2 };
    };

    await person.open();
    await page.getByRole("button", { name: "Create a project" }).click();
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
    const choice = page.waitForEvent("filechooser");
    await page.getByRole("button", { name: "Import media" }).click();
    const files = ["photo.jpg", "clip.mp4", "pulses.wav"];
    await (await choice).setFiles(await Promise.all(files.map(fixture)));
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
    await properties.getByRole("button", { name: "Font", exact: true }).click();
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
    await layers.getByRole("button", { name: "Expand" }).last().click();
    await person.press(await onTimeline("Position X", 71));
    await properties.getByText("Linear").click();
    await page.getByText("Ease In Out", { exact: true }).click();
    await person.keys("Escape");

    // The video is split, and its end trimmed.
    await layer("clip.mp4").click();
    await person.press({
      x: (await timeline.boundingBox())!.x + 100,
      y: (await timeline.boundingBox())!.y + 18,
    });
    await person.keys("Control+b");
    await layer("Sequence").waitFor();

    // Music that fades in.
    await person.drag([media("pulses.wav"), await onTimeline("Sequence", 10)]);
    await layer("pulses.wav").click();
    await properties.getByRole("button", { name: "Add keyframe" }).last().click();
    await person.keys("Home");
    await write("Volume", "-60");

    // Headline and photo become one, twice, and the copy goes behind everything.
    await layer("Text").click();
    await person.press(layer("photo.jpg"), { holding: ["Shift"] });
    await person.keys("Control+g", "Control+d", "[");
    expect(await layers.getByText("Group", { exact: true }).count()).toBe(2);

    await person.keys("Escape", "End");
    const film = await look(person);
    for (let step = 0; step < 30; step++) await page.keyboard.press("Control+z");
    expect(difference(await look(person), film)).toBeGreaterThan(50);
    for (let step = 0; step < 30; step++) await page.keyboard.press("Control+Shift+z");
    expect(difference(await look(person), film)).toBe(0);

    await page.getByRole("button", { name: "Open Studio menu" }).click();
    await page.getByRole("menuitem", { name: "Go to dashboard" }).click();
    await page.getByRole("button", { name: "Open First film", exact: true }).click();
    await layer("Group").waitFor();
    await person.keys("End");
    await expect.poll(async () => difference(await look(person), film)).toBeLessThan(4);

    // The name above the frame picks it.
    await person.press(inFrame(34, -14));
    const mp4 = await takeHome(person, () => person.keys("Control+e"));
    expect(mp4.codecs).toEqual(["aac", "h264"]);
    expect(mp4.seconds).toBeCloseTo(2, 1);
    expect(lastPictureDiffers(mp4.path, film)).toBeLessThan(30);

    await properties.getByRole("button", { name: "Export" }).click();
    const settings = page.getByRole("region", { name: "Export settings" });
    await settings.getByRole("button", { name: "Format" }).click();
    await page.getByRole("option", { name: "GIF" }).click();
    const gif = await takeHome(person, () => settings.getByRole("button", { name: "Export" }).click());
    expect(gif.codecs).toEqual(["gif"]);
    expect(gif.seconds).toBeCloseTo(2, 1);
    expect(lastPictureDiffers(gif.path, film)).toBeLessThan(60);
  },
  180_000,
);
