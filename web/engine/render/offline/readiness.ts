import { ensureVideoDecoder, getImageDecoder, getSequenceDecoder } from "@engine/render/media";
import { type EditorWorld, hasComponent, PaintKind, parentOf } from "@engine/world/core";

type Test = (world: EditorWorld, fill: number) => boolean;

/** Whether a fill's picture for the present frame is missing. A fill whose file the project has no more shows nothing. */
const MISSING = new Map<PaintKind, Test>([
  [PaintKind.IMAGE, (world, fill) => getImageDecoder(world, fill)?.decoder.ready === false],
  [PaintKind.VIDEO, (world, fill) => ensureVideoDecoder(world, fill)?.toBitmap() === null],
  [PaintKind.SEQUENCE, (world, fill) => getSequenceDecoder(world, fill)?.toBitmap() === null],
]);

const isShown = (world: EditorWorld, eid: number): boolean => {
  const { Computed, Hidden } = world.components;
  for (let at: number | null = eid; at !== null; at = parentOf(world, at)) {
    if (hasComponent(world, at, Hidden) || Computed.visibility[at] === 0) return false;
  }
  return true;
};

/** The fills among the entities that show media. */
export const mediaFills = (world: EditorWorld, entities: readonly number[]): number[] =>
  entities.filter(
    (eid) => hasComponent(world, eid, world.components.Paint) && MISSING.has(world.components.Paint[eid]!),
  );

/** Fails when the picture of a shown layer could not be drawn: a film must not go on without it. */
export function assertMediaDrawn(world: EditorWorld, fills: readonly number[]): void {
  const { AssetId, Deleted, Paint } = world.components;
  for (const fill of fills) {
    if (hasComponent(world, fill, Deleted) || !isShown(world, fill)) continue;
    if (!MISSING.get(Paint[fill]!)?.(world, fill)) continue;
    const name = world.assets.get(AssetId[fill]!)?.name || "A file";
    throw new Error(`“${name}” can’t be read. Replace it or hide its layer, and export again.`);
  }
}
