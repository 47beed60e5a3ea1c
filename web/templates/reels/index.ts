import type { ReadyFrame } from "../presentation/ready-frame";
import { TYPE_REEL_CATALOGUE } from "./catalogue";

/** Type reels as they stand among the other templates. Their layers come with the first that is asked for. */
export const TYPE_REEL_PRESETS: readonly ReadyFrame[] = TYPE_REEL_CATALOGUE.map(
  ({ id, slug, name, width, height, frames, still }) => ({
    ...{ slug, name, width, height, seconds: frames / 30, still: still / 30 },
    load: async () => (await (await import("./pin")).loadTypeReels())[id],
    place: async (world, point) => (await import("./pin")).pinTypeReel(world, slug, point),
  }),
);
