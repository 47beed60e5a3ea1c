import type { Comparison } from "./comparison";
import { startBare, startOnce, startService } from "./service-sides";

const REPEATS = 20;
const [ours, peer] = [startOnce(() => startService(1)), startOnce(() => startBare(1))];

async function timeSide(side: typeof ours): Promise<number> {
  const [saver] = (await side.get()).savers;
  const from = performance.now();
  for (let at = 0; at < REPEATS; at++) {
    await saver!.save();
    await saver!.load();
  }
  return performance.now() - from;
}

/** Saves and loads a project of 10,000 layers, from the request to the end of the answer. */
export default {
  peerName: "the same bytes through a bare HTTP server to disk",
  atMost: 1.5,
  where: "node",
  ours: () => timeSide(ours),
  peer: () => timeSide(peer),
  end: () => Promise.all([ours.end(), peer.end()]),
} satisfies Comparison;
