/*
 * Checks in a real browser that pictures passed to releaseImageElement can be collected. Only weak
 * references are kept, and each poll forces a collection before it counts the pictures that are
 * left.
 */
import { expect, it } from "vitest";
import { cdp } from "vitest/browser";
import { releaseImageElement } from "./loading";

it("keeps no picture that was let go of", async () => {
  const pictures = Array.from({ length: 9 }, () => {
    const picture = new Image();
    picture.src = "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg'/>";
    releaseImageElement(picture);
    return new WeakRef(picture);
  });
  await expect
    .poll(async () => {
      await (cdp() as unknown as { send(method: string): Promise<void> }).send("HeapProfiler.collectGarbage");
      return pictures.filter((picture) => picture.deref()).length;
    })
    .toBe(0);
});
