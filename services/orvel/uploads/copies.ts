import { createReadStream, createWriteStream } from "node:fs";
import { mkdir, mkdtemp, readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { ORVEL_UPLOAD_LIMITS } from "@contracts/orvel";
import { doAsideUntil } from "../../aside";
import type { Database } from "../../db";
import { addObject, findObject, readObject, removeFile, removeObjects, storeBytes } from "../../objects";
import { inNameOf, LIMITS, Refusal, type Service } from "../../server";
import { mediaKey } from "../media/files";
import { COPY, SENT } from "./playable";

/** A program that ended says nothing for so long. */
const TAKEN = "interval '20 seconds'";
const SAY_SO_EVERY_MS = 5000;
const MAX_TRIES = 3;
/** A film that is too much for its process fails sooner, but not at once: a machine that shuts down ends that one, too. */
const MAX_HEAVY_TRIES = 2;
/** What ends the whole program each time must not do so for ever. */
const MAX_STARTS = 10;

const placeOf = ({ settings }: Pick<Service, "settings">) => join(settings.dataFolder, "orvel-films");

const working = new WeakMap<Database, number>();

/** Makes films playable that wait for it. Safe to call at any time, from several copies of the program. */
export function copyWaitingFilms({ db, settings }: Service): void {
  const count = working.get(db) ?? 0;
  if (count >= LIMITS.aside.copying.atOnce) return;
  working.set(db, count + 1);
  // Whoever has asked just now must not hold up the films of others.
  inNameOf("", () => copyAll({ db, settings }))
    // The database may be closed by now: whoever opens it next takes over.
    .catch((error) => console.error(`Films wait for their copies: ${(error as Error).message}`))
    .finally(() => working.set(db, working.get(db)! - 1));
}

interface Waiting {
  media_id: string;
  owner_id: string;
  tries: number;
}

/** The oldest one of somebody for whom nothing is being made. */
async function takeNext({ query }: Database): Promise<Waiting | null> {
  const [taken] = await query<Waiting>(
    `update orvel_film_copies copy set taken_until = now() + ${TAKEN}, tries = tries + 1
     from orvel_media media where media.id = media_id and media_id = (
       select next.media_id from orvel_film_copies next join orvel_media film on film.id = next.media_id
       where taken_until < now() and not exists (
         select from orvel_film_copies other join orvel_media on id = other.media_id
         where owner_id = film.owner_id and other.taken_until >= now())
       order by film.status = 'ready', tries, created_at limit 1 for update of next skip locked)
     returning media_id, owner_id, tries`,
  );
  return taken ?? null;
}

async function copyAll(service: Service): Promise<void> {
  const { db } = service;
  for (let next = await takeNext(db); next; next = await takeNext(db)) {
    const film = next;
    if (film.tries > MAX_STARTS) {
      await finish(db, film.media_id, "failed");
      continue;
    }
    // There may be work for the others, too.
    copyWaitingFilms(service);
    const unwanted = new AbortController();
    const say = () =>
      db
        .query(
          `update orvel_film_copies set taken_until = now() + ${TAKEN} where media_id = $1 returning media_id`,
          [film.media_id],
        )
        .then(([waiting]) => waiting || unwanted.abort())
        .catch(() => {});
    const sayingSo = setInterval(say, SAY_SO_EVERY_MS);
    try {
      await inNameOf(film.owner_id, () => copyFilm(service, film, unwanted.signal));
      await finish(db, film.media_id, "ready");
    } catch (error) {
      // Its owner has deleted it.
      if (unwanted.signal.aborted) continue;
      console.error(`Film ${film.media_id} got no copy:`, error);
      const most = error instanceof Refusal ? MAX_HEAVY_TRIES : MAX_TRIES;
      if (film.tries >= most) await finish(db, film.media_id, "failed");
      else
        await db.query("update orvel_film_copies set taken_until = 'epoch' where media_id = $1", [
          film.media_id,
        ]);
    } finally {
      clearInterval(sayingSo);
    }
  }
}

/** Whoever has looked at the wall before gets it among what is new. */
const finish = (db: Database, id: string, status: "ready" | "failed") =>
  db.transaction(async ({ query }) => {
    await query("delete from orvel_film_copies where media_id = $1", [id]);
    await query(
      `update orvel_media set status = $2, created_at = clock_timestamp(),
         -- The same file may be sent again.
         hash = case when $2 = 'failed' then null else hash end
       where id = $1 and status = 'processing'`,
      [id, status],
    );
  });

async function copyFilm(
  service: Service,
  { media_id: id, owner_id }: Waiting,
  unwanted: AbortSignal,
): Promise<void> {
  const sent = await findObject(service.db, mediaKey(id, "file"));
  if (!sent) return;
  // Elsewhere there may be no room for two large films.
  const place = placeOf(service);
  await mkdir(place, { recursive: true });
  const folder = await mkdtemp(join(place, "film-"));
  try {
    await pipeline(await readObject(service, sent, null), createWriteStream(join(folder, SENT)));
    if (!(await doAsideUntil(unwanted, "writePlayableCopy", service.settings.encoder, folder))) return;
    const { size } = await stat(join(folder, COPY));
    const bytes = createReadStream(join(folder, COPY));
    const file = await storeBytes(service, bytes, owner_id, ORVEL_UPLOAD_LIMITS.filmBytes, size).finally(
      // Where there is no room for it, nobody has read it.
      () => bytes.destroy(),
    );
    const isKept = await service.db.transaction(async (queries) => {
      const [film] = await queries.query("select from orvel_media where id = $1 for update", [id]);
      if (!film) return false;
      // Nobody has seen or could get the other one, which would take their room.
      await removeObjects(queries, [mediaKey(id, "file")]);
      await addObject(queries, { key: mediaKey(id, "file"), person_id: owner_id, type: "video/mp4" }, file);
      return true;
    });
    if (!isKept) await removeFile(service, file.name);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** Removes what a program has left that ended while it made a copy. */
export async function removeLeftFilms(service: Service): Promise<void> {
  const place = placeOf(service);
  for (const name of await readdir(place).catch(() => [])) {
    const facts = await stat(join(place, name)).catch(() => null);
    const isLeft = facts && Date.now() - facts.mtimeMs > 2000 * LIMITS.aside.copying.seconds;
    if (isLeft) await rm(join(place, name), { recursive: true, force: true });
  }
}
