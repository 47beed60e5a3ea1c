/*
 * Draws a scene in the browser, exports it as MP4, GIF and PNG, and lets ffprobe and ffmpeg judge
 * the files. Each export goes through `exported`, which saves the download in a temporary folder
 * and returns what ffprobe read there. `middleOf` then decodes one colour of each file, to be
 * compared with what the canvas shows at the same point. Both programs have to be on the path.
 */
import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect } from "vitest";
import { type Person, road } from "./driver";

const folder = mkdtempSync(join(tmpdir(), "velk-export-"));
afterAll(() => rmSync(folder, { recursive: true }));

/** What another program reads in the file that the person gets. */
async function exported(person: Person, start: () => Promise<void>) {
  // Listening begins before the export starts, or a quick download could be missed.
  const arrival = person.page.waitForEvent("download");
  await start();
  const download = await arrival;
  const name = download.suggestedFilename();
  const path = join(folder, name);
  await download.saveAs(path);
  // The panel and the dialog of the running export may leave at the same time.
  await expect.poll(() => person.page.getByRole("dialog").count()).toBe(0);
  await person.frame();
  // With `-count_frames` ffprobe decodes the whole stream, so `nb_read_frames` counts real
  // pictures. It arrives as a string, hence "30" in the test.
  const entries = "stream=codec_name,width,height,nb_read_frames:format=duration";
  const { streams, format } = JSON.parse(
    execFileSync("ffprobe", ["-v", "error", "-count_frames", "-show_entries", entries, "-of", "json", path], {
      encoding: "utf8",
    }),
  );
  // A sound stream has no width, so this finds the pictures wherever they stand in the list.
  const picture = streams.find((stream: { width?: number }) => stream.width);
  return { name, path, seconds: Number(format.duration), ...picture };
}

/** The colour in the middle of a file's first picture. */
function middleOf(path: string, width: number, height: number) {
  // For 320 by 180 the crop starts at 160, 90. Its four pixels come out as twelve bytes, of which
  // the first three are the pixel at that point.
  const crop = `crop=2:2:${width / 2}:${height / 2}`;
  const args = [
    "-v",
    "error",
    "-i",
    path,
    "-vf",
    crop,
    "-frames:v",
    "1",
    "-f",
    "rawvideo",
    "-pix_fmt",
    "rgb24",
  ];
  return [...execFileSync("ffmpeg", [...args, "-"]).subarray(0, 3)];
}

road("someone draws a scene and takes it home as a film, a GIF and a picture", async (person) => {
  const { page } = person;
  // Without the system's dialogs, files arrive as downloads.
  await page.addInitScript(() => {
    Reflect.deleteProperty(window, "showSaveFilePicker");
  });
  // An init script only works on pages loaded after it was added, so opening comes second.
  await person.open();
  await person.startProject();
  const canvas = page.getByLabel("Canvas", { exact: true });
  await canvas.waitFor();
  await page.getByRole("button", { name: "Scene", exact: true }).click();
  const box = (await canvas.boundingBox())!;
  const at = (x: number, y: number) => ({ x: box.x + x, y: box.y + y });
  // The scene measures 420 − 100 by 280 − 100, which is the 320 by 180 expected of each file.
  await person.drag([at(100, 100), at(420, 280)]);
  await person.keys("r");
  // The rectangle's middle is 260, 190, the same as the scene's, so the colour sampled later is
  // the rectangle's.
  await person.drag([at(160, 130), at(360, 250)]);
  const length = page.getByRole("textbox", { name: "Length" });
  await length.fill("1");
  await length.press("Enter");

  const film = await exported(person, () => person.keys("Control+e"));
  expect(film).toMatchObject({ name: "Scene.mp4", codec_name: "h264", width: 320, height: 180 });
  expect([film.seconds, film.nb_read_frames]).toEqual([1, "30"]);

  await person.press(at(134, 86));
  const menu = page
    .getByRole("complementary", { name: "Properties" })
    .getByRole("button", { name: "Export" });
  const settings = page.getByRole("region", { name: "Export settings" });
  await menu.click();
  await settings.getByRole("button", { name: "Video" }).click();
  await settings.getByRole("button", { name: "Format" }).click();
  await page.getByRole("option", { name: "GIF" }).click();
  const gif = await exported(person, () => settings.getByRole("button", { name: "Export" }).click());
  expect(gif).toMatchObject({ name: "Scene.gif", codec_name: "gif", width: 320, height: 180 });
  // GIF delays are whole hundredths of a second, which thirtieths don't fit exactly; the sum may
  // be off by less than 0.005 seconds.
  expect(gif.seconds).toBeCloseTo(1, 2);

  const still = await exported(person, () => person.keys("Control+Shift+e"));
  expect(still).toMatchObject({ name: "Scene.png", codec_name: "png", width: 320, height: 180 });

  const colours = [film, gif, still].map(({ path, width, height }) => middleOf(path, width, height));
  const shown = (await person.pixel(box.x + 260, box.y + 190)).slice(0, 3);
  for (const colour of colours) {
    // Video coding and a GIF's palette can shift colours slightly, so each channel may differ by
    // up to 7 of 255.
    for (const [channel, value] of colour.entries())
      expect(Math.abs(value - shown[channel]!)).toBeLessThan(8);
  }
});
