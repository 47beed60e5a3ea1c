/*
 * Checks the arithmetic that sizes and places a film, then the life of its streams over real HTTP.
 * For the streams, a local server takes the place of the ground's disk, and a process that writes
 * zeros without end takes the place of the encoder. Such a film can't finish by itself, so a
 * response that ends shows that its process was killed.
 */
import { spawn } from "node:child_process";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, it } from "vitest";
import type { PageView, Rect } from "../../ground";
import { nativeCaptureSize, placeInFilm, startNativeCapture } from "./native-capture";

// Third row: 5120 × 3200 pixels shrink by 0.675, the stricter of 3840 / 5120 and 2160 / 3200. In
// the last, 1707.5 is rounded down to the even 1706.
it.each([
  [1440, 900, 2, 2880, 1800],
  [2560, 1440, 2, 3840, 2160],
  [2560, 1600, 2, 3456, 2160],
  [3440, 1440, 2, 3840, 1606],
  [1366, 768, 1.25, 1706, 960],
])("films %i × %i points at %d in %i × %i pixels", (width, height, scale, wide, high) => {
  expect(nativeCaptureSize({ width, height }, scale)).toEqual({ width: wide, height: high });
});

it("shows a window whole whose size has changed", () => {
  const film = { width: 800, height: 600 };
  expect(placeInFilm(film, film)).toEqual({ x: 0, y: 0, width: 800, height: 600 });
  expect(placeInFilm({ width: 400, height: 300 }, film)).toEqual({ x: 200, y: 150, width: 400, height: 300 });
  // Twice too wide, so both sides are halved; the 300 rows left over are split into 150 above and
  // below.
  expect(placeInFilm({ width: 1600, height: 600 }, film)).toEqual({ x: 0, y: 150, width: 800, height: 300 });
});

it("begins a film for each request, and ends it when its window moves", async () => {
  const filmed: number[] = [];
  const addon = ({ x }: Rect) => {
    filmed.push(x);
    return spawn("cat", ["/dev/zero"], { stdio: ["ignore", "pipe", "ignore"] });
  };
  const server = createServer();
  const publishStream = (send: (to: ServerResponse) => void) => {
    server.on("request", (_, response) => send(response));
    return { address: "", withdraw: () => server.removeAllListeners("request") };
  };
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  const { port } = server.address() as AddressInfo;
  const ask = () => fetch(`http://127.0.0.1:${port}`).then(({ body }) => body!.getReader());
  const end = async (film: Awaited<ReturnType<typeof ask>>) => {
    // Reads on until the response closes; if it stayed open, the test would run into its time
    // limit.
    while (!(await film.read()).done);
  };
  try {
    const part = { x: 0, y: 0, width: 100, height: 100 };
    const capture = startNativeCapture(addon, { publishStream }, { owner: {} as PageView, token: "", part });
    const first = await ask();
    expect((await first.read()).value?.length).toBeGreaterThan(0);
    capture.move({ ...part, x: 50 });
    await end(first);
    // Nothing is filmed where nothing of it can be seen.
    capture.move(null);
    // Not awaited yet: no answer comes before a film has begun.
    const second = ask();
    // Longer than the capture's rest of 100 ms, so only the missing place still holds the film
    // back.
    await new Promise((later) => setTimeout(later, 200));
    expect(filmed).toEqual([0]);
    capture.move({ ...part, x: 70 });
    expect((await (await second).read()).value?.length).toBeGreaterThan(0);
    capture.stop();
    await end(await second);
    expect(filmed).toEqual([0, 70]);
  } finally {
    server.close();
    server.closeAllConnections();
  }
});
