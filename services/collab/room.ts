import { type ClientMessage, type PresencePeer, ROOM_CLOSE, type RoomMessage } from "@contracts/live-room";
import type { Database } from "../db";
import { Allowances, LIMITS } from "../server";
import { Edits } from "./edits";

/** Takes frames to pages whose sockets are in one copy of the program. */
export interface Carrier {
  send(sids: readonly string[], frame: string): void;
  close(sid: string, code: number): void;
}

export interface Entrant {
  peer: PresencePeer;
  canEdit: boolean;
  carrier: Carrier;
}

interface Member extends Entrant {
  /** Whether its copy of the project is the room's. */
  isInStep: boolean;
  /** Who gives it the project just now. */
  answerer: string | null;
}

/** Tells a room from earlier ones of the same project. */
const newNumber = () => Date.now() * 1000;

/**
 * The people at one project. It keeps their edits in one order and passes everything on. All that happens in a room
 * happens in one copy of the program, so that there is one order.
 */
export class Room {
  private readonly members = new Map<string, Member>();
  /** How often each person may still be given the project. */
  private readonly copies = new Allowances(LIMITS.copies);
  readonly edits: Edits;
  private number = 0;

  constructor(db: Database, projectId: string) {
    this.edits = new Edits(db, projectId, {
      // Also one that came before: whoever has come in since may lack it.
      tell: ({ id, sid, ops }, seq) => this.tell([...this.members.keys()], { t: "edit", id, ops, sid, seq }),
      fail: (isElsewhere) => this.close(isElsewhere ? ROOM_CLOSE.again : ROOM_CLOSE.later),
    });
  }

  get size(): number {
    return this.members.size;
  }
  get isEmpty(): boolean {
    return this.size === 0;
  }

  enter(entrant: Entrant): void {
    const { peer, canEdit, carrier } = entrant;
    const others = [...this.members.values()];
    // What was done last before everybody left has come to nobody.
    if (others.length === 0) this.number = newNumber();
    const hasEditor = others.some((member) => member.canEdit);
    const peers = others.map((member) => member.peer);
    this.members.set(peer.sid, { ...entrant, isInStep: !hasEditor && canEdit, answerer: null });
    this.tell([peer.sid], { t: "welcome", you: peer, peers, edits: true, canEdit, room: this.number });
    this.tellOthers(peer.sid, { t: "join", peer });
    if (!canEdit || hasEditor) return;
    // What those who only look have came from the account, perhaps long ago: now there is somebody to ask.
    for (const { peer } of others) carrier.close(peer.sid, ROOM_CLOSE.again);
  }

  leave(sid: string): void {
    if (this.members.delete(sid)) this.tellOthers(sid, { t: "leave", sid });
  }

  /** Ends all sessions that `carrier` brought, such as those of a copy of the program that has ended. */
  dropCarrier(carrier: Carrier): void {
    for (const [sid, member] of this.members) if (member.carrier === carrier) this.leave(sid);
  }

  private close(code: number): void {
    for (const [sid, { carrier }] of this.members) carrier.close(sid, code);
  }

  receive(sid: string, message: ClientMessage): void {
    const member = this.members.get(sid);
    if (!member) return;
    const { peer } = member;
    switch (message.t) {
      case "ping":
        this.tell([sid], { t: "pong" });
        break;
      case "cursor":
        peer.cursor = message.cursor;
        this.tellOthers(sid, { ...message, sid });
        break;
      case "select":
        peer.selection = message.ids;
        this.tellOthers(sid, { ...message, sid });
        break;
      case "view":
        peer.view = message.view;
        this.tellOthers(sid, { ...message, sid });
        break;
      case "edit":
        if (member.canEdit) this.edits.add({ ...message, sid, personId: peer.userId });
        break;
      case "saved":
      case "restored":
        // What has been saved comes first.
        if (member.canEdit) this.edits.afterwards(() => this.tellOthers(sid, { ...message, sid }));
        break;
      case "sync-ask":
        if (this.copies.take(peer.userId, 1) === 0) this.chooseAnswerer(sid, member, new Set(message.skip));
        else member.carrier.close(sid, ROOM_CLOSE.later);
        break;
      case "sync":
        this.edits.afterwards(() => this.passOn(sid, message));
    }
  }

  /** Takes a part of the project to whoever was promised it. */
  private passOn(sid: string, { to, ...part }: Extract<ClientMessage, { t: "sync" }>): void {
    const asker = this.members.get(to);
    if (asker?.answerer !== sid) return;
    this.tell([to], { ...part, sid });
    if (!part.last) return;
    asker.answerer = null;
    asker.isInStep = true;
  }

  /**
   * Has one page give its copy to another. Only people who may edit are asked, since whoever answers decides what the
   * other one has. Among several the least busy one; without any that is in step, whoever was here before.
   */
  private chooseAnswerer(sid: string, asker: Member, skip: ReadonlySet<string>): void {
    const busy = new Map<string, number>();
    for (const { answerer } of this.members.values()) {
      if (answerer) busy.set(answerer, (busy.get(answerer) ?? 0) + 1);
    }
    const isAsked = ([id, member]: [string, Member]) => id !== sid && member.canEdit && !skip.has(id);
    const all = [...this.members];
    const inStep = all.filter((entry) => isAsked(entry) && entry[1].isInStep);
    const before = all.slice(
      0,
      all.findIndex(([id]) => id === sid),
    );
    const load = ([id]: [string, Member]) => busy.get(id) ?? 0;
    const chosen = inStep.sort((a, b) => load(a) - load(b))[0] ?? before.find(isAsked);
    asker.answerer = chosen?.[0] ?? null;
    asker.isInStep = !chosen && asker.canEdit;
    if (chosen) {
      this.tell([sid], { t: "sync-from", sid: chosen[0] });
      this.tell([chosen[0]], { t: "sync-ask", sid });
    } else this.tell([sid], { t: "sync-none" });
  }

  private tellOthers(sid: string, message: RoomMessage): void {
    this.tell(
      [...this.members.keys()].filter((other) => other !== sid),
      message,
    );
  }

  private tell(sids: readonly string[], message: RoomMessage): void {
    const frame = JSON.stringify(message);
    const groups = new Map<Carrier, string[]>();
    for (const sid of sids) {
      const { carrier } = this.members.get(sid)!;
      const group = groups.get(carrier);
      if (group) group.push(sid);
      else groups.set(carrier, [sid]);
    }
    for (const [carrier, group] of groups) carrier.send(group, frame);
  }
}
