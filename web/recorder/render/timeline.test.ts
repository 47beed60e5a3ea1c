/*
 * Checks for a limit of 2 GiB that five minutes may exceed the usual 4K bitrate, while three hours
 * stay above 1 Mbit/s and fit with their sound.
 */
import { expect, it } from "vitest";
import { fittingBitrate, takeRenderBitrate } from "./timeline";

it("leaves short films as good as they can be, and has long ones fit into a project", () => {
  const most = 2 * 2 ** 30;
  const usual = takeRenderBitrate(3840, 2160, 30);
  const [minutes, hours] = [5, 180].map((length) => fittingBitrate(most, length * 60_000, 160_000));
  expect(minutes).toBeGreaterThan(usual);
  expect(((hours! + 160_000) / 8) * 180 * 60).toBeLessThan(most);
  expect(hours).toBeGreaterThan(1_000_000);
});
