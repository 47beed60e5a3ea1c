/*
 * Checks in a browser which messages people get to read as they stand, and which give way to the
 * fallback or to a fixed sentence.
 */
import { expect, test } from "vitest";
import { userFacingErrorMessage } from "./error-message";

test.each([
  ["IMG_1234.jpg can't be read.", true],
  ["clip-final.mp4 has no picture.", true],
  ["Cannot read properties of undefined", false],
  ["world_row is missing", false],
])("%s is shown: %s", (message, isShown) => {
  expect(userFacingErrorMessage(new Error(message), "Try again.")).toBe(isShown ? message : "Try again.");
});

test("a file that is gone from the disk is told in the page's words", async () => {
  const folder = await navigator.storage.getDirectory();
  const handle = await folder.getFileHandle("gone.txt", { create: true });
  await folder.removeEntry("gone.txt");
  // The handle outlives its entry, so reading it rejects with the browser's own error.
  const error = await handle.getFile().catch((reason: unknown) => reason);
  expect(userFacingErrorMessage(error)).toMatch(/^The file was moved/);
});
