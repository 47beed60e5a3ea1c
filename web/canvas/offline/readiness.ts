import { isFileAwaited } from "@document/sources";
import { type EditorWorld, hasComponent, PaintKind, parentOf } from "@document/world/core";
import { ensureVideoDecoder, getImageDecoder, getSequenceDecoder } from "@picture/media/shown";

type Test = (world: EditorWorld, fill: number) => boolean;

/** Whether a fill's picture for the present frame is missing. A fill whose file the project has no more shows nothing. */
const MISSING = new Map<PaintKind, Test>([
  [PaintKind.IMAGE, (world, fill) => getImageDecoder(world, fill)?.decoder.ready === false],
  [PaintKind.VIDEO, (world, fill) => ensureVideoDecoder(world, fill)?.toBitmap() === null],
  [PaintKind.SEQUENCE, (world, fill) => getSequenceDecoder(world, fill)?.toBitmap() === null],
]);

const isVisibleUpChain = (world: EditorWorld, eid: number): boolean => {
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

/** What the person is told when the files of pictures have gone. */
export function describeMissingFiles(names: readonly string[]): string {
  const rest = names.length > 3 ? ` and ${names.length - 3} more` : "";
  const listed = names.slice(0, 3).map((name) => `“${name}”`);
  const advice =
    names.length === 1
      ? "it was added. Put it back where it was, or add the picture to the layer again"
      : "they were added. Put them back where they were, or add the pictures to the layer again";
  return `Couldn’t read ${listed.join(", ")}${rest}. The file was moved, renamed or deleted after ${advice}, then export again.`;
}

export const describeAwaitedFile = (name: string): string =>
  `“${name}” is still on its way to this device. Export again once it is here, or hide its layer.`;

/** Its message is meant for people as it stands. */
export class MissingFilesError extends Error {}

/** Fails when the picture of a shown layer could not be drawn: a film must not go on without it. */
export function assertMediaDrawn(world: EditorWorld, fills: readonly number[]): void {
  const { AssetId, Deleted, Paint } = world.components;
  const pictures = new Set<string>();
  for (const fill of fills) {
    if (hasComponent(world, fill, Deleted) || !isVisibleUpChain(world, fill)) continue;
    if (!MISSING.get(Paint[fill]!)?.(world, fill)) continue;
    const asset = world.assets.get(AssetId[fill]!);
    const name = asset?.name || "A file";
    if (isFileAwaited(asset)) throw new MissingFilesError(describeAwaitedFile(name));
    if (Paint[fill] === PaintKind.IMAGE) pictures.add(name);
    else throw new Error(`“${name}” can’t be read. Replace it or hide its layer, and export again.`);
  }
  if (pictures.size) throw new MissingFilesError(describeMissingFiles([...pictures]));
}
