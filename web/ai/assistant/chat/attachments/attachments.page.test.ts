/*
 * Checks how picked or dropped files become something an assistant can take: the reading of
 * pictures and videos, the sheets of frames, and the strip that holds them until they are sent. It
 * needs a real browser, since canvases, video decoding and drag events are used as they are. The
 * strip is shared by all tests here, so what one of them leaves there has to be cleared before the
 * next.
 */
import { createStage } from "@canvas/offline/testing";
import { clearProjectCaches } from "@ground/basics";
import { offerLibraryFiles } from "@library/account";
import { ASSET_DRAG_TYPE } from "@library/tiles";
import { fixtureAsset, fixtureFile } from "@picture/media/testing/fixtures";
import { signInHere } from "@service/session/testing";
import { beforeEach, expect, test, vi } from "vitest";
import { velkVideoFrameSheets } from "./frame-sheets";
import { velkReadFileAttachment, videoKeyFrameTimes } from "./read-attachment";
import {
  attachFiles,
  attachments,
  hasReadingAttachments,
  openAttachments,
  removeAttachment,
  restoreAttachments,
  takeReadyAttachments,
  useAttachmentDrop,
} from "./strip";

beforeEach(clearProjectCaches);

async function drawing(width: number, height: number, ground: string, type = "image/png"): Promise<File> {
  const context = new OffscreenCanvas(width, height).getContext("2d")!;
  // "clear" is no CSS colour, so the canvas ignores it and keeps its black. The left half is then
  // erased, which gives a picture with transparent pixels; for other grounds the erased width is
  // 0.
  context.fillStyle = ground;
  context.fillRect(0, 0, width, height);
  context.clearRect(0, 0, ground === "clear" ? width / 2 : 0, height);
  return new File([await context.canvas.convertToBlob({ type })], "drawing.png", { type });
}
const svg = (text: string) => new File([text], "a.svg", { type: "image/svg+xml" });

test("photos are read at a size and in a format that an assistant takes", async () => {
  const read = async (file: File) => {
    const { images, width, height, thumb } = await velkReadFileAttachment("a", file);
    expect(thumb).toMatch(/^data:image\/jpeg;base64,/);
    const [image] = images as ((typeof images)[0] & { width: number; height: number })[];
    return [image!.mediaType, image!.width, image!.height, width, height];
  };
  // The longer edge is brought down to 1568, and 3000 × 1568 / 4000 = 1176. The last two numbers
  // remain those of the file itself.
  expect(await read(await drawing(4000, 3000, "red"))).toEqual(["image/jpeg", 1568, 1176, 4000, 3000]);
  // Transparency keeps a picture a PNG, and a small one isn't enlarged.
  expect(await read(await drawing(40, 30, "clear"))).toEqual(["image/png", 40, 30, 40, 30]);
  const shape = `<svg xmlns="http://www.w3.org/2000/svg" width="500" height="300"><rect width="9" height="9"/></svg>`;
  // An SVG is drawn larger than it says: 500 becomes 1024, and 300 × 1024 / 500 is 614 when
  // rounded. Here the size told is the drawn one.
  expect(await read(svg(shape))).toEqual(["image/png", 1024, 614, 1024, 614]);
  expect((await read(await fixtureFile("photo.heic"))).slice(1)).toEqual([1000, 800, 1000, 800]);
  await expect(read(svg("<svg"))).rejects.toThrow();
  await expect(read(new File(["no picture"], "a.png"))).rejects.toThrow("Can't read this picture");
});

// Each picture is from the middle of an equal part: 4.5 s make three parts of 1.5 s, with middles
// at 0.75, 2.25 and 3.75.
test.each([
  [0.4, [0.2]],
  [4.5, [0.75, 2.25, 3.75]],
  [6, [0.75, 2.25, 3.75, 5.25]],
])("of a video of %d s the assistant sees the pictures at %j", (length, times) => {
  expect(videoKeyFrameTimes(length)).toEqual(times);
});

test("a video gives pictures over its whole length, and notes on how it moves", async () => {
  const { images, motion, ...read } = await velkReadFileAttachment("v", await fixtureFile("clip.mp4"));
  expect(read).toMatchObject({ kind: "video", width: 640, height: 360, duration: 4, fps: 25 });
  expect(images.map(({ at }) => at)).toEqual([0.7, 2, 3.4]);
  expect(motion).toMatch(/^Motion \(measured from all 100 frames at 25 fps/);
  // Its file starts counting at two seconds.
  const late = await velkReadFileAttachment("e", await fixtureFile("edited.mp4"));
  expect(late).toMatchObject({ duration: 10 });
  expect(late.images).toHaveLength(7);
  // Of a long one only the beginning is measured.
  const long = await velkReadFileAttachment("l", await fixtureFile("long.mp4"));
  // Eight pictures for 180 s, one in each 22.5 s, close to the middles at 11.25, 33.75 and so on.
  expect(long.images.map(({ at }) => at)).toEqual([11.4, 33.8, 56.4, 78.8, 101.4, 123.6, 146.2, 168.6]);
  // 120 s at 5 fps are 600 steps, and the frames at both ends count.
  expect(long.motion).toContain("from all 601 frames at 5 fps");
  expect(long.motion).toContain("Measured the first 120 s only (the clip is 180 s)");
  const sound = new File([await fixtureFile("tone.webm")], "tone.webm");
  await expect(velkReadFileAttachment("s", sound)).rejects.toThrow("This file has no video");
});

test("a stretch of a video is shown on sheets, thinned out when it is long", async () => {
  const film = await fixtureFile("frames.mp4");
  const all = await velkVideoFrameSheets(film, 1, 1.5);
  expect(all).toMatchObject({ every: 1, fps: 30 });
  // Both ends belong to the stretch: frames 30 to 45 are 16.
  expect(all.times).toEqual(Array.from({ length: 16 }, (_, at) => Math.round((1 + at / 30) * 1000) / 1000));
  // Twelve frames fill three rows of the first sheet, the other four one row of the second. A row
  // is 198 high: 180 of picture and 18 of label.
  expect(all.sheets.map(({ height }) => height)).toEqual([3 * 198, 198]);
  // The end is cut to the clip's 10 s. About 300 frames against at most 48 means every 7th, which
  // leaves 43.
  const long = await velkVideoFrameSheets(film, 0, 99);
  expect(long).toMatchObject({ every: 7 });
  expect(long.times).toHaveLength(43);
  await expect(velkVideoFrameSheets(film, 12, 13)).rejects.toThrow("the clip is 10 s long");
});

test("ten files go with a message; what is taken away is read no further, and what isn't sent comes back", async () => {
  const photo = await drawing(20, 20, "red");
  openAttachments("harbour");
  attachFiles([new File(["text"], "notes.txt"), ...Array.from({ length: 10 }, () => photo)]);
  const [refused, second] = attachments();
  const last = attachments().at(-1)!;
  // The refused text file takes one of the ten places, so of the ten photos nine fit and the last
  // is one too many.
  expect([refused!.error, last.error]).toEqual([
    "Only photos and videos can be attached",
    "At most 10 attachments a message",
  ]);
  removeAttachment(second!.id);
  await vi.waitUntil(() => !hasReadingAttachments());
  const taken = takeReadyAttachments();
  // Nine photos less the one removed. Taking them empties the strip, the two failed tiles
  // included.
  expect(taken).toHaveLength(8);
  expect(attachments()).toEqual([]);
  attachFiles([photo]);
  restoreAttachments(taken, "harbour");
  // What comes back goes in front of what was attached meanwhile, and is the same object, not read
  // again.
  expect(attachments()[0]!.ready).toBe(taken[0]);
  expect(attachments()).toHaveLength(9);

  // They wait in their project, also those that couldn't be sent after the person had left it.
  const unsent = takeReadyAttachments();
  restoreAttachments(unsent.slice(1), "harbour");
  clearProjectCaches();
  openAttachments("lake");
  // The first is given back last and while another project is open. It must not show up there, and
  // must still be first in its own project later.
  restoreAttachments(unsent.slice(0, 1), "harbour");
  expect(attachments()).toEqual([]);
  clearProjectCaches();
  // The project is closed before this person signs in, so what was left while signed out stays
  // hidden from them. Below, "ada" signs in with it open and does get it.
  signInHere("somebody else");
  openAttachments("harbour");
  expect(attachments()).toEqual([]);
  clearProjectCaches();
  signInHere(null);
  openAttachments("harbour");
  expect(attachments().map(({ ready }) => ready)).toEqual(unsent);
  // Also for whoever signs in while the project is open.
  signInHere("ada");
  clearProjectCaches();
  openAttachments("harbour");
  expect(attachments().map(({ ready }) => ready)).toEqual(unsent);
  // Clearing the caches before each test doesn't sign anybody out, so this has to.
  signInHere(null);
});

test("files of the project and of the account's library can be dropped", async () => {
  const { world } = await createStage();
  const created_at = "2026-01-01T00:00:00.000Z";
  const file = { name: "Lake.png", mime: "image/png", path: "users/ada/lake.png", size_bytes: 9, created_at };
  const row = { ...file, id: "1", url: "", folder_id: null, thumb_url: null };
  const fields = { type: "IMAGE", mimeType: file.mime } as const;
  const ours = await fixtureAsset("picture.png", { ...fields, name: "Alps.png" });
  // As if it had been taken from there before.
  const theirs = { ...ours, id: "b", name: file.name, hash: `Lake.png-9-${Date.parse(created_at)}` };
  for (const asset of [ours, theirs]) world.assets.set(asset.id, asset);
  offerLibraryFiles([["lib:1", row]]);
  const dataTransfer = new DataTransfer();
  dataTransfer.setData(ASSET_DRAG_TYPE, `${ours.id},lib:1`);
  useAttachmentDrop(world).onDrop(new DragEvent("drop", { dataTransfer }));
  // The tiles may come some time after the drop, hence the polling; their order is that of the
  // dragged ids.
  await expect.poll(() => attachments().map(({ name }) => name)).toEqual(["Alps.png", "Lake.png"]);
});
