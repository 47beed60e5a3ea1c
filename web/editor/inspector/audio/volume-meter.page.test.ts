/*
 * Plays a constant signal of 0.5 through a real audio context and waits for the meter to report
 * it. Equal samples make the rms the sample value itself, 0.5, and a stopped source must decay to
 * near zero.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { StereoLevels } from "./levels";
import { subscribeVolumeMeter } from "./volume-meter";

const context = new AudioContext();
afterEach(() => context.close());

test("a meter shows what plays, and falls when it ends", async () => {
  await context.resume();
  const source = new ConstantSourceNode(context, { offset: 0.5 });
  const bus = new GainNode(context);
  source.connect(bus);
  source.start();
  let levels: StereoLevels | undefined;
  const end = await subscribeVolumeMeter(bus, (next) => {
    levels = next;
  });
  await vi.waitFor(() => expect(levels?.[1].rms).toBeCloseTo(0.5));
  source.stop();
  await vi.waitFor(() => expect(levels?.[0].peak).toBeLessThan(0.001));
  end();
});
