/*
 * Takes in what people do with the cards of their feed, and answers whether they still need
 * guidance for a first save. Preferences and events are both written so that sending them again
 * changes nothing.
 */
import * as contract from "@contracts/orvel-feed";
import type { Queries } from "../../db";
import { refuse, route } from "../../server";
import { findPlaced } from "./pages";

export const changePreference = route(contract.changeFeedPreference, async ({ db, person, body }) => {
  // The picture comes from the entry found for this person and placement, not from the body. Cards
  // of boards are refused like unknown placements.
  const entry = await findPlaced(db, person.id, body.feedEvent.placement);
  if (entry?.targetType !== "media") return refuse(404, "no_such_placement");
  const values = [person.id, entry.targetId, body.preference];
  // No row comes back when the same preference is set again, or when the picture has gone, so
  // didMutate is false. Undoing "more_like_this" leaves a stored "not_interested" alone.
  const changed = await db.query(
    body.action === "set"
      ? `insert into orvel_feed_preferences (person_id, media_id, preference)
           select $1, id, $3 from orvel_media where id = $2
           on conflict (person_id, media_id) do update set preference = $3, since = now()
           where orvel_feed_preferences.preference <> $3 returning media_id`
      : `delete from orvel_feed_preferences where person_id = $1 and media_id = $2 and preference = $3
           returning media_id`,
    values,
  );
  return { ok: true, didMutate: changed.length > 0 };
});

export const takeEvents = route(contract.takeFeedEvents, async ({ db, person, body }) => {
  // All events go in with one statement. Their ids come from the sender, so one that arrives twice
  // is kept once.
  await db.query(
    `insert into orvel_feed_events (person_id, id, type, target_id, visible_ms)
       select $1, id, type, target, ms
       from jsonb_to_recordset($2::text::jsonb) as event (id uuid, type text, target uuid, ms integer)
       on conflict do nothing`,
    [
      person.id,
      JSON.stringify(
        body.events.map(({ eventId, type, visibleMs, placement }) => ({
          id: eventId,
          type,
          target: placement.targetId,
          ms: visibleMs,
        })),
      ),
    ],
  );
  return { ok: true };
});

export const readOnboarding = route(contract.readOnboarding, async ({ db, person }) => {
  // One save on whichever board is enough to end the guidance.
  const saves = await db.query("select from orvel_saves where saver_id = $1 limit 1", [person.id]);
  return {
    firstSaveGuidance: saves.length === 0,
    options: [],
    onboarding: { status: "legacy", version: 1 },
  };
});

/** The ranking looks no further back. */
export const removeOldEvents = ({ query }: Queries) =>
  query("delete from orvel_feed_events where received_at < now() - interval '90 days'");
