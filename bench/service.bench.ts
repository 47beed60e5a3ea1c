/*
 * Times one save by each of a hundred people, all begun together, against the service and a bare
 * server.
 */
import type { Comparison } from "./comparison";
import { startBare, startOnce, startService } from "./service-sides";

const PEOPLE = 100;
const [ours, peer] = [startOnce(() => startService(PEOPLE)), startOnce(() => startBare(PEOPLE))];

async function timeSide(side: typeof ours): Promise<number> {
  // Starting the server and signing people up happens before the clock starts.
  const { savers } = await side.get();
  const from = performance.now();
  // The slowest save decides the time, and one failure rejects the measurement.
  await Promise.all(savers.map((saver) => saver.save()));
  return performance.now() - from;
}

/** A hundred people save a project of 10,000 layers in the same moment. */
export default {
  peerName: "a bare HTTP server that writes the same bytes to disk",
  atMost: 2.5,
  where: "node",
  ours: () => timeSide(ours),
  peer: () => timeSide(peer),
  end: () => Promise.all([ours.end(), peer.end()]),
} satisfies Comparison;
