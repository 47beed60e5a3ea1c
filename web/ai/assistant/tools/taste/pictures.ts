/*
 * Turns a reference into something a model can look at. A video becomes a sheet of timed moments;
 * other kinds, and videos that fail, become a small still picture, and if that fails too a short
 * text takes its place. Errors pass through the two drawing functions and are caught in
 * showReference.
 */
import type { TasteItem } from "@contracts/taste";
import { closeFilm, filmSeconds, openFilm, seekFilm } from "../../../taste/film";
import { pictureContent } from "../protocol/picture";
import type { ToolContent } from "../protocol/tool";

const PICTURE_SIDE = 512;

/** A picture, made small for a model. */
async function referenceThumbnail(address: string): Promise<ToolContent> {
  const answer = await fetch(address, { referrerPolicy: "no-referrer" });
  // fetch resolves for a 404 too, so the status has to be checked by hand.
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const picture = await createImageBitmap(await answer.blob());
  // The limit of 1 prevents enlarging: 2048×1024 gets a scale of 0.25 and becomes 512×256, while
  // 400×300 stays as it is.
  const scale = Math.min(1, PICTURE_SIDE / Math.max(picture.width, picture.height));
  // A very thin picture could round to a side of 0; at least one pixel is kept.
  const canvas = new OffscreenCanvas(
    Math.max(1, Math.round(picture.width * scale)),
    Math.max(1, Math.round(picture.height * scale)),
  );
  canvas.getContext("2d")!.drawImage(picture, 0, 0, canvas.width, canvas.height);
  picture.close();
  return pictureContent(canvas, 0.82);
}

const COLUMNS = 6;
const CELL_SIDE = 220;
const CELL_GAP = 4;
const MOMENTS_PER_SECOND = 2.5;
const SEEK_MS = 3000;

/** Moments of a film with their times, on one sheet from which its motion can be read. */
export async function videoContactSheet(address: string): Promise<ToolContent> {
  const film = await openFilm(address);
  try {
    const length = filmSeconds(film);
    // Two seconds would give 5 moments and are raised to 8, six seconds give 15, and twenty would
    // give 50 and are held at 24.
    const moments = Math.min(24, Math.max(8, Math.round(length * MOMENTS_PER_SECOND)));
    const scale = Math.min(1, CELL_SIDE / Math.max(film.videoWidth, film.videoHeight));
    const [width, height] = [Math.round(film.videoWidth * scale), Math.round(film.videoHeight * scale)];
    const canvas = new OffscreenCanvas(
      COLUMNS * (width + CELL_GAP),
      Math.ceil(moments / COLUMNS) * (height + CELL_GAP),
    );
    const context = canvas.getContext("2d")!;
    context.fillStyle = "#222";
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.font = "600 11px system-ui";
    for (let at = 0; at < moments; at++) {
      // Spreads the moments from 2% to 98% of the length, for ten seconds from 0.2 s to 9.8 s.
      // With at least 8 moments the divisor can't be 0.
      const time = length * (0.02 + (at * 0.96) / (moments - 1));
      // One film serves all cells, so each seek must finish before its frame is drawn and the next
      // one begins.
      await seekFilm(film, time, SEEK_MS);
      const left = (at % COLUMNS) * (width + CELL_GAP);
      const top = Math.floor(at / COLUMNS) * (height + CELL_GAP);
      context.drawImage(film, left, top, width, height);
      context.fillStyle = "rgb(0 0 0 / 70%)";
      context.fillRect(left + 3, top + 3, 44, 15);
      context.fillStyle = "white";
      context.fillText(`${time.toFixed(1)} s`, left + 6, top + 14);
    }
    return await pictureContent(canvas, 0.8);
  } finally {
    closeFilm(film);
  }
}

/** What a model sees of a reference. */
export async function showReference({ kind, url, thumb_url }: TasteItem): Promise<ToolContent> {
  try {
    const sheet = kind === "video" && (await videoContactSheet(url).catch(() => null));
    // The await keeps a failed thumbnail inside this try; returning the bare promise would let its
    // rejection slip past the catch.
    return sheet || (await referenceThumbnail(thumb_url || url));
  } catch {
    return { type: "text", text: "(picture unavailable)" };
  }
}
