import { nanoid } from "nanoid";
import type { Database, Listening } from "../db";

/** A copy that wasn't seen for so long has ended, and its rooms may open elsewhere. */
const LEASE_MS = 15_000;
const BEAT_MS = 4000;
/** Before the others take its rooms, a copy that is cut off has to have left them. */
const CUT_OFF_MS = 11_000;

/** Notices arrive within milliseconds, if at all. */
const FIRST_NOTICE_MS = 3000;

/** A notice holds fewer than 8000 bytes. */
const NOTICE_CHARS = 7900;
const ENDED = "ended";
const channelOf = (copy: string) => `velk_rooms_${copy}`;

/** Notices count bytes; JSON can say every letter in plain ones. */
const inPlainLetters = (json: string) =>
  json.replace(/[^\n\x20-\x7e]/g, (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, "0")}`);

interface Surroundings {
  hear(from: string, message: unknown[]): void;
  /** These copies have ended. */
  onEnded(isThere: (copy: string) => boolean): void;
  /** Nothing more comes from the others, and they go on without this copy. */
  onCutOff(): void;
}

/**
 * What this copy of the program tells the others, and hears from them, through the database. Texts arrive in their order
 * or not at all: then `onCutOff` tells so. A new one is needed after that.
 */
export class Copies {
  readonly id = nanoid();
  /**
   * Whether the others can be reached at all: a pooler that hands connections round lets no notices through. Each room
   * is in one copy even so, but only those who reach that one can come in.
   */
  isHeard = false;
  private readonly unsent: { to: string; json: string }[] = [];
  private isSending = false;
  private listening: Listening | undefined;
  private timer: NodeJS.Timeout | undefined;
  private heardAt = performance.now();
  private half = "";
  private count = 0;
  private isOver = false;

  private constructor(
    private readonly db: Database,
    private readonly around: Surroundings,
  ) {}

  static async join(db: Database, around: Surroundings): Promise<Copies> {
    const copies = new Copies(db, around);
    try {
      await new Promise<void>((heard, fail) => {
        const listening = db.listen(
          channelOf(copies.id),
          (notice) => {
            copies.isHeard = true;
            copies.read(notice);
            heard();
          },
          () => copies.cutOff(),
        );
        listening.then((one) => (copies.listening = one)).then(() => copies.beat(), fail);
        setTimeout(heard, FIRST_NOTICE_MS);
      });
    } catch (error) {
      await copies.leave();
      throw error;
    }
    if (!copies.isHeard) {
      console.warn(
        "The database passes no notices on, so people who reach different copies of the service can't edit a project together.",
      );
    }
    copies.timer = setInterval(() => void copies.beat().catch(() => {}), BEAT_MS);
    return copies;
  }

  tell(to: string, ...message: unknown[]): void {
    this.unsent.push({ to, json: inPlainLetters(JSON.stringify([this.id, ...message])) });
    if (!this.isSending) void this.send();
  }

  /** Where the project's room is; here, if it was nowhere. */
  async findHome(projectId: string): Promise<string> {
    for (;;) {
      await this.db.query(
        `insert into room_homes values ($1, $2) on conflict (project_id) do update set copy_id = excluded.copy_id
         where not exists (select from room_copies where id = room_homes.copy_id
           and seen_at > now() - interval '${LEASE_MS} milliseconds')`,
        [projectId, this.id],
      );
      const [home] = await this.db.query<{ copy_id: string }>(
        "select copy_id from room_homes where project_id = $1",
        [projectId],
      );
      // It may have closed in between.
      if (home) return home.copy_id;
    }
  }

  async giveUpHome(projectId: string): Promise<void> {
    await this.db.query("delete from room_homes where project_id = $1 and copy_id = $2", [
      projectId,
      this.id,
    ]);
  }

  /** Leaves its rooms to the others, and tells them so. */
  async leave(): Promise<void> {
    this.isOver = true;
    clearInterval(this.timer);
    await this.listening?.stop().catch(() => {});
    await this.db
      .query(
        `with gone as (delete from room_copies where id = $1)
         select pg_notify('${channelOf("")}' || id, $2) from room_copies where id <> $1`,
        [this.id, `.0 ${JSON.stringify([this.id, ENDED])}`],
      )
      .catch(() => {});
  }

  private cutOff() {
    if (this.isOver) return;
    void this.leave();
    this.around.onCutOff();
  }

  /** Says that this copy is there, finds out who else is, and whether notices arrive. */
  private async beat() {
    if (performance.now() - this.heardAt > CUT_OFF_MS) return this.cutOff();
    const from = performance.now();
    await this.db.query(
      "insert into room_copies values ($1, now()) on conflict (id) do update set seen_at = now()",
      [this.id],
    );
    if (!this.isHeard) this.heardAt = from;
    this.tell(this.id);
    const there = await this.db.query<{ id: string }>(
      `select id from room_copies where seen_at > now() - interval '${LEASE_MS} milliseconds'`,
    );
    const ids = new Set(there.map(({ id }) => id));
    if (!this.isOver) this.around.onEnded((copy) => ids.has(copy));
  }

  /** All that has gathered goes in one statement: the parts of one text arrive one after the other. */
  private async send() {
    this.isSending = true;
    try {
      while (this.unsent.length > 0) {
        const channels: string[] = [];
        const notices: string[] = [];
        for (const { to, json } of this.unsent.splice(0)) {
          for (let at = 0; at < json.length; at += NOTICE_CHARS) {
            const isLast = at + NOTICE_CHARS >= json.length;
            channels.push(channelOf(to));
            // Of equal notices in one statement only one would arrive.
            notices.push(`${isLast ? "." : "+"}${++this.count} ${json.slice(at, at + NOTICE_CHARS)}`);
          }
        }
        await this.db.query(
          "select pg_notify(channel, notice) from unnest($1::text[], $2::text[]) as t (channel, notice)",
          [channels, notices],
        );
      }
    } catch (error) {
      if (!this.isOver)
        console.warn("Copies of the service can't reach each other:", (error as Error).message);
      this.cutOff();
    } finally {
      this.isSending = false;
    }
  }

  private read(notice: string) {
    if (this.isOver) return;
    this.half += notice.slice(notice.indexOf(" ") + 1);
    if (notice.startsWith("+")) return;
    const [from, ...message] = JSON.parse(this.half) as [string, ...unknown[]];
    this.half = "";
    if (from === this.id) this.heardAt = performance.now();
    else if (message[0] === ENDED) this.around.onEnded((copy) => copy !== from);
    else this.around.hear(from, message);
  }
}
