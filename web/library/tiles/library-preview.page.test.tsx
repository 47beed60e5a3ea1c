/*
 * Uploads three media files and one broken picture to a new account, draws a preview tile for each
 * and waits until the tiles show what they should. It then refreshes the listing until a small
 * picture, its size and the sound's peaks can be read from the rows. The tiles stay in the page
 * during both parts, and the listing stays mounted until the end.
 */
import { getAudioPeaks } from "@document/store";
import { fixtureFile } from "@picture/media/testing/fixtures";
import { signOutLocally } from "@service/session";
import { signUpWithService } from "@service/session/testing";
import { uploadAssetFile } from "@service/studio";
import { For } from "solid-js";
import { render } from "solid-js/web";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { libraryListingStore } from "../account";
import { AudioTileBars, LibraryPreviewImage } from "./library-preview";

beforeEach(() => signUpWithService(), 120_000);
afterEach(async () => {
  await signOutLocally();
  vi.unstubAllGlobals();
});

it("shows older files of each kind, and keeps what it made for other devices", async () => {
  const kinds = ["photo.jpg image/jpeg", "frames.webm video/webm", "tone.wav audio/wav"];
  for (const [name, mimeType] of kinds.map((kind) => kind.split(" ") as [string, string])) {
    await uploadAssetFile({ file: await fixtureFile(name, mimeType), name, mimeType });
  }
  // Plain text under a picture's type: the upload goes through, but there is nothing to decode, so
  // this tile must end with its retry button.
  await uploadAssetFile({ file: new Blob(["no picture"]), name: "damaged.png", mimeType: "image/png" });
  const { mount, listing, refresh } = libraryListingStore;
  const leave = mount();
  await expect.poll(() => listing()?.rows.length).toBe(4);
  // The tiles are given this array once; `rowOf` reads the listing again, so it sees refreshed
  // rows.
  const rows = listing()!.rows;
  const place = document.body.appendChild(document.createElement("div"));
  const end = render(
    () => (
      <For each={rows}>
        {(row) => (
          <div style={{ position: "relative", width: "160px", height: "90px" }} data-name={row.name}>
            {row.mime.startsWith("audio/") ? (
              <AudioTileBars row={row} />
            ) : (
              <LibraryPreviewImage row={row} icon="media-image" />
            )}
          </div>
        )}
      </For>
    ),
    place,
  );
  const tile = (name: string) => place.querySelector(`[data-name="${name}"]`)!;
  await expect.poll(() => tile("photo.jpg").querySelector("img")?.naturalWidth).toBe(480);
  await expect.poll(() => tile("frames.webm").querySelector("img")?.naturalWidth).toBe(320);
  // One element per bar: the 2048 peaks expected below make 128 bars of 16 peaks each.
  await expect.poll(() => tile("tone.wav").querySelectorAll("i").length).toBe(128);
  await expect.poll(() => tile("damaged.png").querySelector("button")?.ariaLabel).toContain("Retry preview");
  const rowOf = (name: string) => listing()!.rows.find((row) => row.name === name)!;
  await expect
    .poll(async () => {
      // What was stored after the first listing shows only in a newly fetched one, so each try
      // refreshes before it looks.
      await refresh();
      return [rowOf("photo.jpg").meta?.tw, rowOf("frames.webm").thumb_url !== null].join();
    })
    .toBe("480,true");
  await expect
    .poll(async () => {
      await refresh();
      return getAudioPeaks(rowOf("tone.wav"))?.length;
    })
    .toBe(2048);
  // One decimal digit allows a difference of less than 0.05 seconds.
  expect(rowOf("frames.webm").meta?.duration).toBeCloseTo(10, 1);
  end();
  place.remove();
  leave();
});
