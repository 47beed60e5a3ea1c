import type { EditorWorld } from "@document/world/core";
import type { Point } from "@document/world/geometry";
import type { EntityRow } from "@document/world/rows";
import { importMediaAsset } from "@picture/media/import";
import { type FrameDocument, insertSceneRecords } from "./ready-frame";

const BUNDLED = "bundled:";
const isBundled = ({ AssetId }: EntityRow): boolean => String(AssetId ?? "").startsWith(BUNDLED);

/** Brings a picture that comes with the application into the project; null when it can't be had. */
async function importPhoto(world: EditorWorld, id: string, address: string): Promise<string | null> {
  const name = `${id.slice(BUNDLED.length)}.jpg`;
  try {
    const answer = await fetch(address);
    if (!answer.ok) throw new Error(`${answer.status} for ${address}`);
    // Always the same file, so that the project keeps it only once.
    const file = new File([await answer.blob()], name, { type: "image/jpeg", lastModified: 0 });
    const asset = await importMediaAsset(world, file, { velkStarter: true });
    return asset.type === "IMAGE" ? asset.id : null;
  } catch (error) {
    console.warn(`[velk/profile-frames] photo not imported — placing without it: ${id}`, error);
    return null;
  }
}

/** The rows with the project's own pictures. A layer whose picture is missing goes, with all that is in it. */
function withPhotos({ root, records }: FrameDocument, photos: ReadonlyMap<string, string>): EntityRow[] {
  const gone = new Set<number>();
  for (const row of records) {
    if (!isBundled(row) || photos.has(row.AssetId as string)) continue;
    gone.add(row.ChildOf === undefined || row.ChildOf === root ? row.eid : row.ChildOf);
  }
  // Parents come first.
  for (const { eid, ChildOf } of records) if (ChildOf !== undefined && gone.has(ChildOf)) gone.add(eid);
  return records
    .filter(({ eid }) => !gone.has(eid))
    .map((row) => (isBundled(row) ? { ...row, AssetId: photos.get(row.AssetId as string) } : row));
}

/** Places a frame some of whose pictures come with the application. */
export async function placeWithPhotos(
  world: EditorWorld,
  document: FrameDocument,
  name: string,
  files: Readonly<Record<string, string>>,
  point?: Point,
): Promise<number | null> {
  const photos = new Map<string, string>();
  for (const id of new Set(document.records.filter(isBundled).map(({ AssetId }) => AssetId as string))) {
    const asset = await importPhoto(world, id, files[id]);
    if (asset !== null) photos.set(id, asset);
  }
  return insertSceneRecords(world, { ...document, records: withPhotos(document, photos) }, name, point);
}
