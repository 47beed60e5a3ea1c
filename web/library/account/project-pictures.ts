import { getProjectEntry, setProjectThumbnail } from "@document/store";
import { type CloudProject, fetchCloudThumbnail } from "@service/studio";

/** The latest pictures of projects that are not on this device. */
const elsewhere = new Map<string, { at: string; picture: Promise<Blob | null> }>();
const KEPT = 200;

function fetchOnce(id: string, at: string): Promise<Blob | null> {
  const known = elsewhere.get(id);
  if (known?.at === at) return known.picture;
  const picture = fetchCloudThumbnail(id).catch(() => {
    elsewhere.delete(id);
    return null;
  });
  elsewhere.delete(id);
  elsewhere.set(id, { at, picture });
  const [oldest] = elsewhere.keys();
  if (elsewhere.size > KEPT && oldest !== undefined) elsewhere.delete(oldest);
  return picture;
}

/** A project's picture as it was last taken, on this device or on another one; null when it has none. */
export async function loadProjectPicture({
  id,
  thumb_at: at,
}: Pick<CloudProject, "id" | "thumb_at">): Promise<Blob | null> {
  const entry = await getProjectEntry(id).catch(() => null);
  const own = entry?.thumbnail ?? null;
  const isOlder = !own || Date.parse(entry?.velkThumbnailAt ?? "") < Date.parse(at ?? "");
  if (!at || entry?.velkThumbnailCloudAt === at || !isOlder) return own;
  const picture = await fetchOnce(id, at);
  if (picture && entry) await setProjectThumbnail(id, picture, at).catch(() => {});
  return picture ?? own;
}
