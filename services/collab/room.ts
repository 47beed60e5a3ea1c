import { type ClientMessage, type PresencePeer, ROOM_CLOSE, type RoomMessage } from "@contracts/live-room";
import type { Database } from "../db";
import { Allowances, LIMITS } from "../server";
import { Edits, type KeptEdit } from "./edits";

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
  /** Whether it has had all edits until now. */
  isInStep: boolean;
}

/**
 * The people at one project. It keeps their edits in one order and passes everything on. All that happens in a room
 * happens in one copy of the program, so that there is one order.
 */
export class Room {
  private readonly members = new Map<string, Member>();
  /** How often each person may still ask for what they lack. */
  private readonly questions = new Allowances(LIMITS.catchUps);
  readonly edits: Edits;
  /** The newest edit of which those in step have heard. */
  private told = 0;

  constructor(db: Database, projectId: string, roomBytes: number) {
    this.edits = new Edits(db, projectId, roomBytes, {
      tell: ({ id, ops }, seq) => {
        this.told = seq;
        const inStep = [...this.members].flatMap(([sid, { isInStep }]) => (isInStep ? sid : []));
        this.tell(inStep, { t: "edit", id, ops, seq });
      },
      tellAgain: ({ sid, id, ops }, kept) => {
        if (!this.members.has(sid)) return;
        if (kept) this.tellKept(sid, kept);
        else this.tell([sid], { t: "edit", id, ops, seq: 0 });
      },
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
    const { peer, canEdit } = entrant;
    const peers = Array.from(this.members.values(), (member) => member.peer);
    this.members.set(peer.sid, { ...entrant, isInStep: false });
    this.tell([peer.sid], { t: "welcome", you: peer, peers, edits: true, canEdit });
    this.tellOthers(peer.sid, { t: "join", peer });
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
        if (this.questions.take(peer.userId, 1) === 0) {
          void this.bringUpToDate(sid, member, message).catch((error) => {
            console.error("Somebody could not be told what was done in a room:", error);
            member.carrier.close(sid, ROOM_CLOSE.later);
          });
        } else member.carrier.close(sid, ROOM_CLOSE.later);
    }
  }

  /** Gives a page all edits that it lacks. */
  private async bringUpToDate(sid: string, member: Member, has: { from?: number; version?: number }) {
    const isHere = () => this.members.get(sid) === member;
    member.isInStep = false;
    const { version, ...rest } = await this.edits.findBeginning(has);
    if (!isHere()) return;
    if (version !== undefined) this.tell([sid], { t: "sync-from", version, ...rest });
    for (let upTo = rest.seq; ; ) {
      const edits = await this.edits.read(upTo);
      if (!isHere()) return;
      for (const edit of edits) this.tellKept(sid, edit);
      upTo = edits.at(-1)?.seq ?? upTo;
      // The others may have heard of more while these were read.
      if (edits.length > 0 || upTo < this.told) continue;
      member.isInStep = true;
      this.tell([sid], { t: "sync-none", seq: upTo });
      return;
    }
  }

  private tellKept(sid: string, { id, seq, ops, ago }: KeptEdit): void {
    this.send([sid], `{"t":"edit","id":"${id}","seq":${seq},"ago":${ago},"ops":${ops}}`);
  }

  private tellOthers(sid: string, message: RoomMessage): void {
    this.tell(
      [...this.members.keys()].filter((other) => other !== sid),
      message,
    );
  }

  private tell(sids: readonly string[], message: RoomMessage): void {
    this.send(sids, JSON.stringify(message));
  }

  private send(sids: readonly string[], frame: string): void {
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
