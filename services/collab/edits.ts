import { setImmediate as turn } from "node:timers/promises";
import type { ClientMessage } from "@contracts/live-room";
import { type Database, isTaken, type Queries } from "../db";

/** What a page did, and whose it is. */
export interface NewEdit extends Omit<Extract<ClientMessage, { t: "edit" }>, "t"> {
  sid: string;
  personId: string;
}

const MOST_AT_ONCE = 500;
/** Characters that one project keeps. With more, the older half goes. */
const MOST_KEPT = 50e6;
const KEPT_DAYS = 30;

/** Forgets the edits that `condition` names, but for whose they were. */
const forget = ({ query }: Queries, condition: string, values: unknown[] = []) =>
  query(
    `with gone as (delete from room_edits old where ${condition} returning project_id, edit_id)
     insert into room_pages
       select project_id, split_part(edit_id, '-', 1), max(split_part(edit_id, '-', 2)::bigint) from gone group by 1, 2
       on conflict (project_id, page) do update set count = greatest(room_pages.count, excluded.count)`,
    values,
  );

/** The newest one stays, since the next is numbered after it. */
export async function forgetOldEdits(db: Database): Promise<void> {
  await db.run("delete from room_edits using projects where id = project_id and deleted_at is not null");
  await forget(
    db,
    `at < now() - interval '${KEPT_DAYS} days'
       and exists (select from room_edits newer where newer.project_id = old.project_id and newer.seq > old.seq)`,
  );
}

/** Puts what people do in a project in its order, which holds for good, and writes it down before anybody hears of it. */
export class Edits {
  /** Edits, and what has to come after them. */
  private waiting: (NewEdit | (() => void))[] = [];
  private writing: Promise<void> | null = null;
  /** The newest number and how many characters are kept; null until that was read. */
  private kept: { newest: number; size: number } | null = null;
  private isOver = false;

  constructor(
    private readonly db: Database,
    private readonly projectId: string,
    private readonly around: {
      /** An edit is kept. One that came before has its first number. */
      tell(edit: NewEdit, seq: number): void;
      /** What waited is lost: whoever made it has to send it again. Another copy of the program may hold the room. */
      fail(isElsewhere: boolean): void;
    },
  ) {}

  add(edit: NewEdit): void {
    if (this.isOver) return;
    this.waiting.push(edit);
    this.writing ??= this.write();
  }

  /** Does something when all that has come until now is told. */
  afterwards(work: () => void): void {
    if (this.waiting.length > 0) this.waiting.push(work);
    else work();
  }

  /** Settles when nothing waits any more. */
  async written(): Promise<void> {
    await this.writing;
  }

  /** The same, and takes nothing more. */
  end(): Promise<void> {
    this.isOver = true;
    return this.written();
  }

  private async write() {
    try {
      while (this.waiting.length > 0) {
        // All that has come by now goes together: a write takes as long for ten edits as for one.
        await turn();
        const next = this.waiting.slice(0, MOST_AT_ONCE);
        const places = await this.keep(next.flatMap((one) => (typeof one === "function" ? [] : one)));
        this.waiting.splice(0, next.length);
        for (const one of next) {
          if (typeof one === "function") one();
          else this.around.tell(one, places.get(one.id) ?? 0);
        }
      }
    } catch (error) {
      if (!isTaken(error)) console.error("What people did in a room could not be kept:", error);
      this.waiting = [];
      this.kept = null;
      this.around.fail(isTaken(error));
    } finally {
      this.writing = null;
    }
  }

  /** Answers the numbers of edits. One that is gone since long has none. */
  private async keep(edits: readonly NewEdit[]): Promise<Map<string, number>> {
    const { db, projectId } = this;
    this.kept ??= (
      await db.query<{ newest: number; size: number }>(
        `select coalesce(max(seq), 0) as newest, coalesce(sum(octet_length(ops)), 0)::float as size
           from room_edits where project_id = $1`,
        [projectId],
      )
    )[0]!;
    const texts = edits.map(({ ops }) => JSON.stringify(ops));
    const ids = edits.map(({ id }) => id);
    const rows = await db.query<{ edit_id: string; seq: number }>(
      `insert into room_edits (project_id, seq, edit_id, person_id, ops)
         select $1, $2::bigint + place, id, person::uuid, ops
           from unnest($3::text[], $4::text[], $5::text[]) with ordinality as made (id, person, ops, place)
           where not exists (select from room_pages where project_id = $1 and page = split_part(id, '-', 1)
             and count >= split_part(id, '-', 2)::bigint)
         on conflict (project_id, edit_id) do nothing returning edit_id, seq`,
      [projectId, this.kept.newest, ids, edits.map(({ personId }) => personId), texts],
    );
    this.kept.newest += edits.length;
    this.kept.size += texts.reduce((sum, text) => sum + text.length, 0);
    if (rows.length < edits.length) {
      const before = await db.query<{ edit_id: string; seq: number }>(
        "select edit_id, seq from room_edits where project_id = $1 and edit_id = any($2::text[])",
        [projectId, ids],
      );
      rows.push(...before);
    }
    if (this.kept.size > MOST_KEPT) await this.forgetOlderHalf();
    return new Map(rows.map((row) => [row.edit_id, row.seq]));
  }

  private async forgetOlderHalf() {
    await forget(
      this.db,
      `project_id = $1 and seq in (
         select seq from (select seq, sum(octet_length(ops)) over (order by seq desc) as size from room_edits
           where project_id = $1) counted where size > $2::float)
         and seq < (select max(seq) from room_edits where project_id = $1)`,
      [this.projectId, MOST_KEPT / 2],
    );
    this.kept = null;
  }
}
