/*
 * Checks the recording template as a user meets it, from its zooms on the timeline to the pixels
 * that it paints. Every test but the one of the tilted screen starts from `placed`, which puts a
 * ten second film into a fresh world. Parameters, clips and zooms are then changed through the
 * same commands that the editor offers, and read back from the world. Clips count in frames and
 * zooms in milliseconds of the recording, so at 30 frames per second a clip at frame 30 belongs to
 * a zoom at 1000.
 */
import { createImageEncoder } from "@canvas/offline";
import { addScene, createStage } from "@canvas/offline/testing";
import { copySelection, pasteEntities, selectEntitiesOnly, zoomClipsOf } from "@document/clips";
import { deleteSelection } from "@document/commands";
import { activateScene, deleteEntity, setComponent } from "@document/world/core";
import { templates } from "@document/world/templates";
import { fixtureAsset, paintedNumber } from "@picture/media/testing/fixtures";
import { expect, test, vi } from "vitest";
import {
  editTemplate,
  mountTemplatePreset,
  moveShotOutOfFrame,
  moveTemplateIntoFrame,
  replaceTemplate,
  shownTemplate,
} from "../../programs";
import { addCameraBubbleLayer, cameraOf, placeCamera } from "../../programs/camera";
import { FAMILIES } from "../index";
import { openRecording } from "./draw";
import { screenrec01 } from "./family";
import { encodeCursorTrack } from "./pointer-track";
import type { ZoomRegion } from "./zoom";
import { addZoom, zoomsOf } from "./zooms";

/**
 * The helpers `zooms` and `clips` read the world anew at each call, so they can be compared before
 * and after a change. One reads the parameters, the other the timeline, and the tests expect both
 * to tell the same story.
 */
async function placed() {
  const { world } = await createStage();
  const film = await fixtureAsset("frames.mp4", { width: 320, height: 180, frameRate: 30, duration: 10 });
  world.assets.set(film.id, film);
  const preset = { slug: "screen-recording", name: "Screen recording", params: screenrec01.defaults };
  const options = { images: [film.id], size: { width: 320, height: 180 } };
  const frame = await mountTemplatePreset(world, screenrec01, preset, options);
  const zooms = () =>
    zoomsOf(shownTemplate(world, frame)!.params).map(({ startMs, endMs }) => [startMs, endMs]);
  const clips = () =>
    zoomClipsOf(world, frame).map((clip) => {
      // A clip shows from its delay plus the start of its trim to its delay plus the end of it, in
      // frames.
      const { Delay, Trim } = world.components;
      return [Delay[clip] + Trim.start[clip], Delay[clip] + Trim.end[clip]];
    });
  return { world, frame, zooms, clips };
}

test("zooms are clips on the timeline: whichever is changed, the other follows in the same step", async () => {
  const { world, frame, zooms, clips } = await placed();
  const edit = (label: string, change: Parameters<typeof editTemplate>[3]) =>
    editTemplate(world, frame, label, change);
  edit("Add zoom", ({ params }) => ({ params: addZoom(params, "a", 1, 3) }));
  edit("Add zoom", ({ params }) => ({ params: addZoom(params, "b", 6, 8) }));
  expect(clips()).toEqual([
    [30, 90],
    [180, 240],
  ]);
  const [first, second] = zoomClipsOf(world, frame);
  // This goes the other way: the clip is moved and the parameters must follow. Frame 60 is 2000
  // ms, and the length of two seconds stays.
  setComponent(world, first, world.components.Delay, 60);
  expect(zooms()).toEqual([
    [2000, 4000],
    [6000, 8000],
  ]);
  // What lies behind a cut moves up with its zoom, and the frame gets shorter.
  const segments = [
    { at: 0, in: 0, out: 5 },
    { at: 5, in: 6, out: 10, rate: 2 },
  ];
  // The second piece begins at 5 s and plays twice as fast. A zoom from 6 to 8 s of the recording
  // therefore shows from 5 to 6 s, which is frames 150 to 180. Its own times stay as they are,
  // since they count in the recording.
  edit("Cut", ({ params }) => ({ params: { ...params, __velkSlotTrims: [{ segments }] } }));
  expect(clips()).toEqual([
    [60, 120],
    [150, 180],
  ]);
  const surface = templates.getTemplateDrawingSurface(world, frame)!;
  // Five seconds at normal speed and four at double speed make 7 s, or 210 frames.
  expect(world.components.Trim.end[surface]).toBe(210);
  deleteEntity(world, second);
  expect(zooms()).toEqual([[2000, 4000]]);
  // Three steps take back the deletion, the cut and the move. Had a zoom and its clip been changed
  // in separate steps, three would not reach this state.
  for (let step = 0; step < 3; step++) world.history.undo();
  expect([zooms(), clips()]).toEqual([
    [
      [1000, 3000],
      [6000, 8000],
    ],
    [
      [30, 90],
      [180, 240],
    ],
  ]);
  for (let step = 0; step < 3; step++) world.history.redo();
  expect([zooms(), clips()]).toEqual([[[2000, 4000]], [[60, 120]]]);
});

test("zooms still belong to a recording that was moved into another frame, and out again", async () => {
  const { world, frame } = await placed();
  editTemplate(world, frame, "Add zoom", ({ params }) => ({ params: addZoom(params, "a", 1, 3) }));
  const surface = templates.getTemplateDrawingSurface(world, frame)!;
  const scene = addScene(world, { width: 320, height: 180 });
  moveTemplateIntoFrame(world, frame, scene);
  // Delays the whole recording within its scene. The zoom must still start at 1000, because its
  // time counts from the recording and not from the scene.
  setComponent(world, surface, world.components.Delay, 45);
  const startsAt = (host: number) =>
    zoomsOf(shownTemplate(world, host)!.params).map(({ startMs }) => startMs);
  // The clips may settle only some time after the move, so this waits. The change to a clip below
  // is expected to show at once.
  await vi.waitFor(() => expect(startsAt(surface)).toEqual([1000]));
  setComponent(world, zoomClipsOf(world, surface)[0], world.components.Delay, 60);
  expect(startsAt(surface)).toEqual([2000]);
  // The recording gets a frame of its own again, and from here on that frame is the host to ask
  // for zooms.
  const own = moveShotOutOfFrame(world, surface);
  await vi.waitFor(() => expect(startsAt(own)).toEqual([2000]));
  setComponent(world, zoomClipsOf(world, own)[0], world.components.Delay, 90);
  expect(startsAt(own)).toEqual([3000]);
});

test("the camera of a recording keeps its shape and corner when it is made larger", async () => {
  const { world, frame } = await placed();
  const [film] = shownTemplate(world, frame)!.images;
  addCameraBubbleLayer(world, frame, film, { delay: 3.4, corner: "bottom-left" });
  const camera = cameraOf(world, frame)!;
  expect(camera).toMatchObject({ mirrored: true, shape: "circle", corner: "bottom-left" });
  placeCamera(world, frame, camera.layer, { ...camera, size: 0.4, corner: "top-right" });
  const { Position, Size } = world.components;
  const [x, y, side] = [Position.x, Position.y, Size.width].map((column) => column[camera.layer]);
  // The side is 0.4 of the frame's height of 180, so 72. The camera keeps 7 pixels from the top
  // and from the right edge.
  expect([x + side + 7, y, side]).toEqual([320, 7, 72]);
  expect(cameraOf(world, frame)).toMatchObject({ size: 0.4, shape: "circle", corner: "top-right" });
  // Put elsewhere it stays there.
  setComponent(world, camera.layer, Position, { x: 150, y: 40 });
  placeCamera(world, frame, camera.layer, { ...cameraOf(world, frame)!, shape: "square" });
  placeCamera(world, frame, camera.layer, { ...cameraOf(world, frame)!, size: 0.2 });
  // Making it smaller keeps its middle in place. At 150, 40 with a side of 72 the middle is 186,
  // 76; a side of 36 then begins at 168, 58.
  expect([Position.x, Position.y, Size.width].map((column) => column[camera.layer])).toEqual([168, 58, 36]);
});

test("a recording lasts as long as what is left of its film, however long its camera ran", async () => {
  const { world, frame } = await placed();
  const [film] = shownTemplate(world, frame)!.images;
  // A delay of 15 s is longer than the film itself, so a frame that counted its camera would not
  // end at 300.
  addCameraBubbleLayer(world, frame, film, { delay: 15, corner: "bottom-left" });
  const { end } = world.components.Computed;
  expect(end[frame]).toBe(300);
  const segments = [{ at: 0, in: 2, out: 9 }];
  editTemplate(world, frame, "Cut", ({ params }) => ({
    params: { ...params, __velkSlotTrims: [{ segments }] },
  }));
  // What is left runs from 2 to 9 s, which is 7 s or 210 frames. The length must also survive a
  // move into a scene and out again.
  expect(end[frame]).toBe(210);
  const surface = templates.getTemplateDrawingSurface(world, frame)!;
  moveTemplateIntoFrame(world, frame, addScene(world, { width: 320, height: 180 }));
  expect(end[moveShotOutOfFrame(world, surface)]).toBe(210);
});

test("films show what is left of a recording, as fast as it was made to play", async () => {
  const { world, frame } = await placed();
  const segments = [
    { at: 0, in: 0, out: 5 },
    { at: 5, in: 6, out: 10, rate: 2 },
  ];
  // Without padding or rounding the film is not shrunk or clipped at its corners when its painted
  // number is read.
  const bare = { padding: 0, roundness: 0, __velkSlotTrims: [{ segments }] };
  editTemplate(world, frame, "Cut", ({ params }) => ({ params: { ...params, ...bare } }));
  // Frames 149 and 150 lie on either side of the cut, where a mistake of one frame would show.
  const encoder = await createImageEncoder(world, { eid: frame, frames: [30, 149, 150, 160], blob: true });
  const result = await encoder.render();
  if (result.type !== "success") throw new Error(JSON.stringify(result));
  const numbers = result.data.map(async ({ blob }) => paintedNumber(await createImageBitmap(blob!)));
  // Frame 150 is the start of the second piece, at 6 s of the film, so 180. Ten frames later twice
  // as many have passed, which gives 200.
  expect(await Promise.all(numbers)).toEqual([30, 149, 180, 200]);
});

test("a tilted screen is whole, and its pointer stands on it", async () => {
  const context = new OffscreenCanvas(640, 360).getContext("2d")!;
  const picture = new OffscreenCanvas(64, 36);
  const paint = picture.getContext("2d")!;
  paint.fillStyle = "#ffffff";
  paint.fillRect(0, 0, 64, 36);
  const zoom: Partial<ZoomRegion> = { id: "a", startMs: 0, endMs: 8000, depth: 1, tilt: "iso" };
  // The pointer rests in the middle throughout. Two samples are needed, because a track with fewer
  // counts as none.
  const at = (timeMs: number) => ({ timeMs, cx: 0.5, cy: 0.5 });
  const params = {
    ...screenrec01.defaults,
    zooms: [zoom],
    zoomTiming: "box",
    cursorTheme: "mono",
    cursorTrail: 0,
    cursorData: encodeCursorTrack([at(0), at(9000)]),
  };
  const slots = [{ width: 64, height: 36 }];
  // Four seconds is halfway through the zoom, far from both of its ends.
  const frame = { params, slots, time: 4, width: 640, height: 360 };
  openRecording({ mode: "offline", repaint: () => {} }).draw(context, frame, [picture]);
  // Reading red alone is enough, as the screen is white and the pointer is close to black.
  const brightness = (x: number, y: number) => context.getImageData(x, y, 1, 1).data[0];
  // Left of the middle there is nothing but the screen, without a seam.
  for (let x = 150; x < 300; x++) expect(brightness(x, 150), `${x}`).toBeGreaterThan(250);
  // The arrow's body lies to the right of its tip and below it, so a dark pixel is looked for just
  // there. Its fill has a red of 28, well under 60.
  expect(Math.min(...Array.from({ length: 12 }, (_, step) => brightness(322 + step, 186)))).toBeLessThan(60);
});

test("what was recorded with a film stays with it in other templates, and goes with another film", async () => {
  const { world, frame, zooms } = await placed();
  // A single sample will do, since the text is compared and nothing is drawn from it.
  const cursorData = encodeCursorTrack([{ timeMs: 0, cx: 0.5, cy: 0.5 }]);
  editTemplate(world, frame, "Add zoom", ({ params }) => ({
    params: { ...addZoom(params, "a", 1, 3), cursorData },
  }));
  const preset = { name: "Screen recording", params: screenrec01.defaults };
  // The preset brings default parameters, yet the zooms and the pointer must not be reset by them.
  await replaceTemplate(world, frame, screenrec01, preset);
  expect([zooms(), shownTemplate(world, frame)!.params.cursorData]).toEqual([[[1000, 3000]], cursorData]);
  const carousel = FAMILIES.get("carousel01")!;
  // Goes through a template of another family and back, so the data has to outlast one that is no
  // recording.
  await replaceTemplate(world, frame, carousel, (await carousel.load()).presets[0]);
  await replaceTemplate(world, frame, screenrec01, preset);
  expect([zooms(), shownTemplate(world, frame)!.params.cursorData]).toEqual([[[1000, 3000]], cursorData]);

  const [image] = shownTemplate(world, frame)!.images;
  const follow = templates.followFile(world, image);
  // The id stays while size and duration change, which makes it another film under the same id.
  // The zooms and the pointer belonged to the old one, so both must go and the new duration must
  // be taken over.
  world.assets.set(image, { ...world.assets.get(image)!, size: 7, duration: 25 });
  follow();
  const { cursorData: pointer, durationSec } = shownTemplate(world, frame)!.params;
  expect([zooms(), pointer, durationSec]).toEqual([[], "", 25]);
});

test("a zoom that was cut out is the same again once it is pasted, also in another recording, and nowhere else", async () => {
  const { world, frame, zooms } = await placed();
  const depths = (host: number) => zoomsOf(shownTemplate(world, host)!.params).map(({ depth }) => depth);
  editTemplate(world, frame, "Add zoom", ({ params }) => {
    const next = addZoom(params, "cut", 1, 3);
    // The depth cannot be told from where a clip lies, so finding it again shows that the paste
    // brought back the zoom itself and not just its span.
    return { params: { ...next, zooms: zoomsOf(next).map((zoom) => ({ ...zoom, depth: 5 })) } };
  });
  selectEntitiesOnly(world, zoomClipsOf(world, frame));
  copySelection(world);
  deleteSelection(world);
  // Deleting the clip takes the zoom out of the parameters too, so what is pasted next can come
  // from the copy alone.
  expect(zooms()).toEqual([]);
  activateScene(world, frame);
  pasteEntities(world);
  expect([zooms().length, depths(frame)]).toEqual([1, [5]]);

  const preset = { slug: "screen-recording", name: "Screen recording", params: screenrec01.defaults };
  const { images } = shownTemplate(world, frame)!;
  const other = await mountTemplatePreset(world, screenrec01, preset, { images });
  // A scene of the same length but without a recording, to show that the paste does nothing there.
  const plain = addScene(world, { width: 320, height: 180, length: 300 });
  for (const scene of [other, plain]) {
    activateScene(world, scene);
    selectEntitiesOnly(world, [scene]);
    pasteEntities(world);
  }
  expect([depths(other), zoomClipsOf(world, plain)]).toEqual([[5], []]);
});
