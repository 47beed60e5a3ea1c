import type { ReadyFrame } from "../presentation/ready-frame";
import { TYPE_REEL_CATALOGUE } from "./catalogue";

/** The parts of their time after which a still shows them whole, where that isn't that of most. */
const STILLS: Readonly<Record<string, number>> = {
  kerb: 0.93,
  sprout: 0.94,
  montra: 0.95,
  "hack-weekend": 0.93,
};

/** Type reels as they stand among the other templates. Their layers come with the first that is asked for. */
export const TYPE_REEL_FRAMES: readonly ReadyFrame[] = TYPE_REEL_CATALOGUE.map(
  ({ id, slug, name, width, height, frames }) => ({
    ...{ slug, name, width, height, seconds: frames / 30, still: (frames / 30) * (STILLS[id] ?? 0.82) },
    load: async () => (await (await import("./pin")).loadTypeReels())[id],
    place: async (world, point) => (await import("./pin")).pinTypeReel(world, slug, point),
  }),
);
