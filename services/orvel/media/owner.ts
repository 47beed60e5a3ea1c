/*
 * Lets people edit, delete and share pictures. Editing and deleting go through `findOwn`, while
 * sharing needs no more than being allowed to see the picture. `removeMedia` does the deletion
 * itself and is also open to other modules, so it leaves the question of who may delete to its
 * callers.
 */
import { normalizeReferenceLink, ORVEL_MEDIA_LIMITS, ORVEL_WEB_PATH_PREFIX } from "@contracts/orvel";
import * as contract from "@contracts/orvel-media";
import type { Queries } from "../../db";
import { removeObjects } from "../../objects";
import { refuse, route, type Service } from "../../server";
import { mediaKey } from "./files";
import { forgetDeeds } from "./notices";
import { findMedia, type MediaRow } from "./record";
import { removeRenditions } from "./renditions";

/** Refuses the pictures of others. */
async function findOwn(queries: Queries, personId: string, id: string): Promise<MediaRow> {
  // What the person may not know of ends here with a 404, so the 403 below is given only for
  // pictures they can see.
  const media = await findMedia(queries, personId, id);
  if (media.owner_id === personId) return media;
  return refuse(403, "not_yours", { message: "Only who has uploaded a picture can change it." });
}

const edit = route(contract.editMedia, async ({ db, person, path, body }) => {
  const own = await findOwn(db, person.id, path.id);
  const { id } = own;
  // The stored value stands in for an absent field only; an empty string counts as given, so a
  // description can be cleared with it.
  const { title = own.title, description = own.description, sourceUrl = own.source_url } = body;
  const link = sourceUrl && normalizeReferenceLink(sourceUrl);
  if (link === null || link.length > ORVEL_MEDIA_LIMITS.sourceUrl) {
    return refuse(400, "invalid_link", { message: "Use a valid link." });
  }
  const media = { id, title, description: description || null, sourceUrl: link || null };
  await db.query("update orvel_media set title = $2, description = $3, source_url = $4 where id = $1", [
    id,
    media.title,
    media.description,
    media.sourceUrl,
  ]);
  return { ok: true, media };
});

/** It leaves all boards, also those of others. */
export async function removeMedia({ db, settings }: Service, id: string): Promise<void> {
  await db.transaction(async (queries) => {
    const { query } = queries;
    // Has to run before the deletion, while the saves still tell which boards are concerned. The
    // time always moves forward: if the clock is behind a stored 12:00:00.500, it becomes
    // 12:00:00.501.
    await query(
      `update orvel_boards set updated_at = greatest(clock_timestamp(), updated_at + interval '1 millisecond')
       where id in (select board_id from orvel_saves where media_id = $1)`,
      [id],
    );
    // Nothing comes back if another call was faster; then there is nobody whose notices are to be
    // cleared.
    const [gone] = await query<{ owner_id: string }>(
      "delete from orvel_media where id = $1 returning owner_id",
      [id],
    );
    if (gone) await forgetDeeds(queries, gone.owner_id, id);
    await removeObjects(queries, [mediaKey(id, "file"), mediaKey(id, "poster")]);
  });
  // Files can't be rolled back, so they go only after the transaction has succeeded.
  await removeRenditions(settings, id);
}

const remove = route(contract.removeMedia, async (call) => {
  const { id } = await findOwn(call.db, call.person.id, call.path.id);
  await removeMedia(call, id);
  return { ok: true, deleted: true, id };
});

const share = route(contract.shareMedia, async ({ db, settings, origin, person, path }) => {
  const { id } = await findMedia(db, person.id, path.id);
  // Those of the desktop application open nowhere else.
  const base = settings.origins[0] ?? origin;
  return { url: new URL(`${ORVEL_WEB_PATH_PREFIX}/media/${id}`, base).href };
});

export const ownerRoutes = [edit, remove, share];
