import { createComponentStores } from "@document/world/core/components";
import type { Point } from "@document/world/geometry";
import type { EntityRow } from "@document/world/rows";
import type { TemplateParams } from "@document/world/templates";
import { type FrameDocument, insertSceneRecords, type StoredFrame } from "../presentation/ready-frame";
import type { ArrivedPreset } from "./arrivals";

/** What stands for a type reel: the frame's layers, how long it plays, and the second that shows best what it is like. */
export interface ReelParams extends TemplateParams {
  root: number;
  rows: readonly EntityRow[];
  seconds: number;
  still: number;
}

const isTime = (value: unknown): value is number => typeof value === "number" && value >= 0 && value <= 3600;

/** Reads the layers of a reel, as anything that comes from outside the project is read. */
async function readLayers({ params, frame, name }: ArrivedPreset): Promise<FrameDocument> {
  const { parseForeignRows } = await import("@canvas/clipboard/parse");
  const { root, rows } = params as Partial<ReelParams>;
  if (!Array.isArray(rows) || typeof root !== "number") throw new Error(`${name} has no layers`);
  const records = parseForeignRows(root, rows, createComponentStores());
  const { width = 0, height = 0 } = (records.find(({ eid }) => eid === root)?.Size ?? {}) as Partial<
    Record<"width" | "height", number>
  >;
  return { root, ...(frame ?? { width, height }), records };
}

/** A type reel that has arrived, to be placed like those that the application has. */
export function arrivedReel(preset: ArrivedPreset): StoredFrame {
  const { slug, name, params, frame = { width: 1080, height: 1440 } } = preset;
  const { seconds, still } = params;
  return {
    ...{ slug, name, ...frame },
    ...{ seconds: isTime(seconds) ? seconds : 0, still: isTime(still) ? still : 0 },
    load: () => readLayers(preset),
    place: async (world, point?: Point) => insertSceneRecords(world, await readLayers(preset), name, point),
  };
}
