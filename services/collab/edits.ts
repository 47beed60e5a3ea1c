import { setImmediate as turn } from "node:timers/promises";
import type { ClientMessage } from "@contracts/live-room";
import { type Database, isTaken, type Queries } from "../db";

/** What a page did, and whose it is. */
export interface NewEdit extends Omit<Extract<ClientMessage, { t: "edit" }>, "t"> {
  sid: string;
  personId: string;
}

/** An edit as it was written down, with its operations as a text. */
export interface KeptEdit {
  id: string;
  seq: number;
  ops: string;
  /** How old it is, in milliseconds. */
  ago: number;
}

/** From where a page goes on: after `seq`, which is in that `version` where the page has to begin with another one. */
export interface Beginning {
  seq: number;
  version?: number;
  /** How old the page's copy is that was made from that version without the room, in milliseconds. */
  age?: number;
}

const MOST_AT_ONCE = 500;
/** Characters that one project keeps. With more, the older half goes. */
const MOST_KEPT = 50e6;
const KEPT_DAYS = 30;
/** Up to the first of these they cost nothing. */
const STEP = 1e6;
const inSteps = (size: number) => Math.floor(size / STEP) * STEP;
/** So many characters are kept that are in no version yet, and as many where the account is full. */
const MOST_UNSAVED = 2 * MOST_KEPT;
const MOST_UNPAID = 5 * STEP;
/** Characters that are read at once for somebody who comes in. Whoever lacks much more begins with a version. */
const READ_AT_ONCE = 2e6;
const MOST_READ = 10e6;

/** The newest edit that is in a version. */
const SAVED =
  "(select coalesce(max(room_seq), 0) from project_versions one where one.project_id = old.project_id)";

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
    `at < now() - interval '${KEPT_DAYS} days' and seq <= ${SAVED}
       and exists (select from room_edits newer where newer.project_id = old.project_id and newer.seq > old.seq)`,
  );
  await db.run(
    `update edit_rooms set size = now.size from (
       select project_id, (select coalesce(sum(octet_length(ops)), 0) from room_edits kept
           where kept.project_id = edit_rooms.project_id)::bigint / ${STEP} * ${STEP} as size from edit_rooms) now
     where now.project_id = edit_rooms.project_id and now.size < edit_rooms.size`,
  );
}

/** Puts what people do in a project in its order, which holds for good, and writes it down before anybody hears of it. */
export class Edits {
  /** Edits, and what has to come after them. */
  private waiting: (NewEdit | (() => void))[] = [];
  private writing: Promise<void> | null = null;
  /** The newest number, how many characters are kept, and for how many there is room; null until that was read. */
  private kept: { newest: number; size: number; room: number } | null = null;
  private isOver = false;
  /** With so many the account is asked again that had no room for them. */
  private askAgainAt = 0;

  constructor(
    private readonly db: Database,
    private readonly projectId: string,
    /** What one account may hold. */
    private readonly roomBytes: number,
    private readonly around: {
      /** An edit is kept. */
      tell(edit: NewEdit, seq: number): void;
      /** It had come before, and stands under this number, or has long been gone from there. */
      tellAgain(edit: NewEdit, kept: KeptEdit | undefined): void;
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
        const { made, before } = await this.keep(
          next.flatMap((one) => (typeof one === "function" ? [] : one)),
        );
        this.waiting.splice(0, next.length);
        for (const one of next) {
          if (typeof one === "function") one();
          else if (made.has(one.id)) this.around.tell(one, made.get(one.id)!);
          else this.around.tellAgain(one, before.get(one.id));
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

  /** Where somebody goes on who has all edits up to `from`, or all that is in a `version` of the account. */
  async findBeginning({ from, version }: { from?: number; version?: number }): Promise<Beginning> {
    const { db, projectId } = this;
    const [kept] = await db.query<{ newest: number; gone: number }>(
      `select coalesce(max(seq), 0) as newest, coalesce(min(seq) - 1, 0) as gone from room_edits where project_id = $1`,
      [projectId],
    );
    const { newest, gone } = kept!;
    const [saved] = await db.query<{ version: number; seq: number }>(
      `select version, room_seq as seq from project_versions
       where project_id = $1 and room_seq between $2 and $3 order by version desc limit 1`,
      [projectId, gone, newest],
    );
    const [own] = await db.query<{ seq: number | null; age: number }>(
      `select room_seq as seq, greatest(0, extract(epoch from now() - created_at) * 1000)::bigint as age
       from project_versions where project_id = $1 and version = $2`,
      [projectId, version ?? null],
    );
    const seq = from ?? own?.seq ?? -1;
    if (seq >= gone && seq <= newest) {
      const [{ size } = { size: 0 }] = await db.query<{ size: number }>(
        `select coalesce(sum(octet_length(ops)), 0)::float as size from room_edits
         where project_id = $1 and seq > $2 and seq <= $3`,
        [projectId, seq, saved?.seq ?? 0],
      );
      if (size < MOST_READ) return { seq };
    }
    if (saved) return { ...saved, ...(own && version! > saved.version && { age: own.age }) };
    // The room goes on with what the account has.
    const [begun] = await db.query<{ version: number; seq: number }>(
      `update project_versions set room_seq = (select coalesce(max(seq), 0) from room_edits where project_id = $1)
       from projects where id = $1 and project_id = id and project_versions.version = projects.version
       returning project_versions.version, room_seq as seq`,
      [projectId],
    );
    if (!begun) return { seq: from ?? 0 };
    return begun.version === version ? { seq: begun.seq } : begun;
  }

  /** The next edits after `from`, as many as may be read at once. */
  read(from: number): Promise<KeptEdit[]> {
    return this.db.query<KeptEdit>(
      `select id, seq, ops, greatest(0, extract(epoch from now() - at) * 1000)::bigint as ago from (
         select edit_id as id, seq, ops, at, sum(octet_length(ops)) over (order by seq) - octet_length(ops) as size
           from room_edits where project_id = $1 and seq > $2) next
       where size < ${READ_AT_ONCE} order by seq limit ${MOST_AT_ONCE}`,
      [this.projectId, from],
    );
  }

  /** Answers the numbers of new edits, and those that came before. */
  private async keep(edits: readonly NewEdit[]) {
    const { db, projectId } = this;
    this.kept ??= (
      await db.query<{ newest: number; size: number; room: number }>(
        `select coalesce(max(seq), 0) as newest, coalesce(sum(octet_length(ops)), 0)::float as size,
             coalesce((select size from edit_rooms where project_id = $1), 0) as room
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
    const made = new Map(rows.map((row) => [row.edit_id, row.seq]));
    const again = ids.filter((id) => !made.has(id));
    const before =
      again.length === 0
        ? []
        : await db.query<KeptEdit>(
            "select edit_id as id, seq, ops, 0 as ago from room_edits where project_id = $1 and edit_id = any($2::text[])",
            [projectId, again],
          );
    if (!(await this.takeRoom())) await this.forgetOlderHalf(MOST_UNPAID);
    else if (this.kept.size > MOST_KEPT) await this.forgetOlderHalf(MOST_UNSAVED);
    return { made, before: new Map(before.map((edit) => [edit.id, edit])) };
  }

  /** Has them count for whoever the project belongs to. False where they have no room for more. */
  private async takeRoom(): Promise<boolean> {
    const kept = this.kept!;
    const size = inSteps(kept.size);
    if (size === kept.room || kept.size < this.askAgainAt) return true;
    const [taken] = await this.db.query(
      `insert into edit_rooms
         select id, owner, $2::bigint from (
           select projects.id, coalesce(projects.person_id, owner_id) as owner from projects left join teams on team_id = teams.id
         ) whose where id = $1 and owner is not null
           and not exists (select from rooms where person_id = owner and $2::bigint > $3::bigint
             and used + $2::bigint - $3::bigint > $4::bigint)
         on conflict (project_id) do update set person_id = excluded.person_id, size = excluded.size returning size`,
      [this.projectId, size, kept.room, this.roomBytes],
    );
    if (taken) kept.room = size;
    else this.askAgainAt = kept.size + STEP;
    return taken !== undefined;
  }

  private async forgetOlderHalf(mostUnsaved: number) {
    const half = Math.min(this.kept!.size, MOST_KEPT) / 2;
    await forget(
      this.db,
      `project_id = $1 and seq in (
         select seq from (select seq, sum(octet_length(ops)) over (order by seq desc) as size from room_edits
           where project_id = $1) counted where size > $2::float)
         and (seq <= ${SAVED} or (select sum(octet_length(ops)) from room_edits where project_id = $1) > $3::float)
         and seq < (select max(seq) from room_edits where project_id = $1)`,
      [this.projectId, half, mostUnsaved],
    );
    this.kept = null;
  }
}
