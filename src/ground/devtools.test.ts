/*
 * Plays the browser through an in-memory stream, to check that a throwing listener costs neither
 * the next listener nor later messages anything.
 */
import { PassThrough } from "node:stream";
import { expect, it, vi } from "vitest";
import { DevTools } from "./devtools";

it("loses nothing of what the browser says after a listener has failed", async () => {
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  const fromBrowser = new PassThrough();
  const { browser } = new DevTools(new PassThrough(), fromBrowser);
  const heard: number[] = [];
  browser.on("News", ({ number }) => {
    if (number === 1) throw new Error("a fault");
  });
  browser.on("News", ({ number }) => heard.push(number));
  const text = [1, 2, 3]
    .map((number) => `${JSON.stringify({ method: "News", params: { number } })}\0`)
    .join("");
  // The cut falls inside the third message's "number" key, so its beginning must be held until the
  // second write brings the zero byte.
  fromBrowser.write(text.slice(0, -10));
  fromBrowser.write(text.slice(-10));
  await vi.waitFor(() => expect(heard).toEqual([1, 2, 3]));
  expect(error).toHaveBeenCalledOnce();
  error.mockRestore();
});
