import { describePerson } from "../../auth/people";
import { notifyPeople } from "../../data";
import type { Queries } from "../../db";
import { LIMITS } from "../../server";

const DONE = { like: "liked", save: "saved" } as const;
type Deed = keyof typeof DONE;
const groupOf = (deed: Deed, mediaId: string) => `${deed}:${mediaId}`;

interface Told {
  id: string;
  owner_id: string;
  kind: "image" | "video";
  title: string;
}

/** Tells the owners of pictures what somebody has done with them, once for each picture. */
export async function tellOwners(
  queries: Queries,
  actorId: string,
  deed: Deed,
  mediaIds: readonly string[],
): Promise<void> {
  // The pictures that the program brings along belong to people who can't sign in.
  const pictures = await queries.query<Told>(
    `select media.id, owner_id, kind, title from orvel_media media join people on people.id = owner_id
     where media.id = any($2) and owner_id <> $1 and email like '%@%'
       and not exists (select from account_notifications
         where actor_id = $1 and user_id = owner_id and group_key = $3 || ':' || media.id)
       and (select count(*) from account_notifications where actor_id = $1 and user_id = owner_id and kind = $3
         and created_at > now() - interval '1 day') < $4
     limit $4`,
    [actorId, mediaIds, deed, LIMITS.pictureNotices],
  );
  if (pictures.length === 0) return;
  const actor = (await describePerson(queries, actorId)) ?? undefined;
  for (const { id, owner_id, kind, title } of pictures) {
    const what = kind === "video" ? "film" : "picture";
    await notifyPeople(queries, [owner_id], {
      ...{ source: "orvel", kind: deed, groupKey: groupOf(deed, id), link: `/orvel/media/${id}`, actor },
      title: `${DONE[deed]} your ${what}${title && ` “${title}”`}`,
    });
  }
}

const followGroup = (followerId: string) => `follow:${followerId}`;

/** Tells somebody of a new follower, once for each. */
export async function tellFollowed(queries: Queries, followerId: string, followedId: string): Promise<void> {
  const [isNews] = await queries.query(
    `select from people where id = $1 and email like '%@%'
       and not exists (select from account_notifications where user_id = $1 and group_key = $2)`,
    [followedId, followGroup(followerId)],
  );
  if (!isNews) return;
  await notifyPeople(queries, [followedId], {
    ...{ source: "orvel", kind: "follow", groupKey: followGroup(followerId) },
    ...{ link: `/orvel/profile/${followerId}`, title: "follows you now" },
    actor: (await describePerson(queries, followerId)) ?? undefined,
  });
}
export const untellFollowed = ({ query }: Queries, followerId: string, followedId: string) =>
  query("delete from account_notifications where user_id = $1 and read_at is null and group_key = $2", [
    followedId,
    followGroup(followerId),
  ]);

/** An invitation to a board that is gone, or that somebody was taken off, would lead nowhere. */
export const forgetInvitations = ({ query }: Queries, boardId: string, personId?: string) =>
  query(
    `delete from account_notifications
     where source = 'orvel' and kind = 'board' and link like '%?id=' || $1 and ($2::text is null or user_id::text = $2)`,
    [boardId, personId ?? null],
  );

/** What was taken back before anybody has read of it was never told. */
export const untellOwners = ({ query }: Queries, actorId: string, deed: Deed, mediaIds: readonly string[]) =>
  query("delete from account_notifications where actor_id = $1 and read_at is null and group_key = any($2)", [
    actorId,
    mediaIds.map((id) => groupOf(deed, id)),
  ]);

/** News of a picture that is gone would lead nowhere. */
export const forgetDeeds = ({ query }: Queries, ownerId: string, mediaId: string) =>
  query("delete from account_notifications where user_id = $1 and group_key = any($2)", [
    ownerId,
    [groupOf("like", mediaId), groupOf("save", mediaId)],
  ]);
