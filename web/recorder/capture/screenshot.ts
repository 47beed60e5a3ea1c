/*
 * Takes one still picture of a screen or window that the person picks, and gives it back as a PNG
 * file. The shared stream is played in a video element that is not on the page, drawn to a canvas
 * once a fresh picture is there, and stopped whatever happens.
 */
import { pause } from "@ground/basics";
import { CaptureError, stopTracks } from "./capture-error";
import { type CropShare, cropPixels } from "./crop";
import { requestDisplay } from "./open-capture";

const REQUEST = {
  video: { width: { max: 7680 }, height: { max: 4320 }, frameRate: { ideal: 30 } },
  audio: false,
  selfBrowserSurface: "exclude",
  monitorTypeSurfaces: "include",
};
const FRAMES_MS = 1500;
const WITHOUT_FRAMES_MS = 200;
const NOTHING_CAME_MS = 6000;

async function play(stream: MediaStream): Promise<HTMLVideoElement> {
  const video = document.createElement("video");
  video.muted = true;
  video.srcObject = stream;
  await video.play();
  const nextFrame = () => new Promise<void>((done) => video.requestVideoFrameCallback(() => done()));
  // The first picture may still show what lay above the screen a moment ago.
  if ("requestVideoFrameCallback" in video) {
    // Waits for the second picture, but a screen at rest may send just one, so after 1.5 s
    // whatever is there is used.
    await Promise.race([nextFrame().then(nextFrame), pause(FRAMES_MS)]);
  } else await pause(WITHOUT_FRAMES_MS);
  return video;
}

/** The chosen screen, or a part of it, as a picture. */
export async function takeScreenshot(time: Date, crop: CropShare | null): Promise<File> {
  const stream = await requestDisplay(REQUEST, "Screen capture was not allowed.");
  try {
    // Playing may wait without end where no picture arrives; after six seconds null wins the race.
    const video = await Promise.race([play(stream), pause(NOTHING_CAME_MS).then(() => null)]);
    if (!video) {
      throw new CaptureError(
        "failed",
        "Nothing came through from that screen or window. If it is minimized, bring it back and try again.",
      );
    }
    const whole = { width: video.videoWidth, height: video.videoHeight };
    if (!whole.width || !whole.height) throw new CaptureError("failed", "The screen could not be captured.");
    // Drawing takes this part of the picture at its own size, so the canvas has the measures of
    // the crop.
    const { x, y, width, height } = crop ? cropPixels(crop, whole) : { x: 0, y: 0, ...whole };
    const canvas = new OffscreenCanvas(width, height);
    canvas.getContext("2d")?.drawImage(video, x, y, width, height, 0, 0, width, height);
    const blob = await canvas.convertToBlob({ type: "image/png" }).catch(() => null);
    if (!blob?.size) throw new CaptureError("failed", "The screenshot could not be made.");
    // Filled up with zeros, so names sort by time: 9:07:03 becomes 090703. Months count from 0,
    // hence the 1 added.
    const part = (value: number, digits = 2) => String(value).padStart(digits, "0");
    const day = part(time.getFullYear(), 4) + part(time.getMonth() + 1) + part(time.getDate());
    const hour = part(time.getHours()) + part(time.getMinutes()) + part(time.getSeconds());
    return new File([blob], `screenshot-${day}-${hour}.png`, { type: "image/png" });
  } finally {
    stopTracks(stream);
  }
}
