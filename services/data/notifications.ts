import { randomUUID } from "node:crypto";
import { markNotificationsRead } from "@contracts/account";
import type { Queries } from "../db";
import { route } from "../server";

export interface News {
  /** Which part of Velk tells it. */
  source: string;
  kind: string;
  title: string;
  body?: string;
  /** A path of the pages. */
  link?: string;
  /** Whoever did it. What names them goes when they go. */
  actor?: { id: string; name: string; email: string; avatarUrl: string | null };
  /** News of one group are told together. */
  groupKey?: string;
}

/** Tells people something that concerns their account. */
export async function notifyPeople(
  { query }: Queries,
  people: readonly string[],
  { source, kind, title, body, link, actor, groupKey }: News,
): Promise<void> {
  for (const person of people) {
    await query(
      `insert into account_notifications (id, user_id, source, kind, title, body, link, actor_id, actor_name,
         actor_avatar_url, group_key)
       values ($1, $2, $3, $4, $5, $6, $7, $8, $9, $10, $11)`,
      [
        ...[
          randomUUID(),
          person,
          source,
          kind,
          title.slice(0, 200),
          body?.slice(0, 500) ?? null,
          link ?? null,
        ],
        ...[actor?.id ?? null, actor ? (actor.name || actor.email).slice(0, 120) : null],
        ...[actor?.avatarUrl ?? null, groupKey ?? null],
      ],
    );
  }
}

export const markRead = route(markNotificationsRead, async ({ db, person, body }) => {
  const marked = await db.query(
    `update account_notifications set read_at = now()
       where user_id = $1 and read_at is null and created_at <= $2 returning id`,
    [person.id, body.p_through],
  );
  return { data: marked.length };
});

const KEPT = "interval '180 days'";

export const removeOldNews = ({ run }: Queries) =>
  run(`delete from account_notifications where created_at < now() - ${KEPT}`);
