import { type ClientMessage, type PresencePeer, ROOM_CLOSE } from "@contracts/live-room";
import type { WebSocket } from "ws";
import type { Database } from "../db";
import { LIMITS } from "../server";
import { Copies } from "./copies";
import { type Carrier, Room } from "./room";

/** One page in its room. */
export interface Seat {
  receive(message: ClientMessage): void;
  /** How many pages hear what it says to all, about. */
  countHearers(): number;
  leave(): void;
}

/**
 * All rooms that this copy of the program has a part in. A room is in one of the copies; the others pass on what their
 * sockets say and what the room tells them.
 */
export class House {
  private readonly sockets = new Map<string, { socket: WebSocket; personId: string }>();
  /** How much waits for the pages of each person, as `LIMITS.roomWaiting` counts it. */
  private readonly waiting = new Map<string, number>();
  private readonly rooms = new Map<string, Room>();
  /** Projects whose rooms are in this copy, also while they are empty. */
  private readonly held = new Set<string>();
  private readonly carriers = new Map<string, Carrier>();
  /** Of sockets whose room is elsewhere, by session. */
  private readonly away = new Map<string, string>();
  private copies: Promise<Copies> | null = null;
  /** Rooms open and close one after the other, or one would close behind whoever enters. */
  private turn: Promise<unknown> = Promise.resolve();

  private readonly ownCarrier: Carrier = {
    send: (sids, frame) => {
      const bytes = Buffer.from(frame);
      const size = bytes.length + LIMITS.roomWaiting.frame;
      for (const sid of sids) {
        const { socket, personId } = this.sockets.get(sid) ?? {};
        if (!socket || !personId) continue;
        if (this.countWaiting(personId, size) > LIMITS.roomWaiting.bytes) socket.terminate();
        socket.send(bytes, { binary: false }, () => this.countWaiting(personId, -size));
      }
    },
    close: (sid, code) => this.sockets.get(sid)?.socket.close(code),
  };

  constructor(
    private readonly db: Database,
    private readonly roomBytes: number,
  ) {}

  private countWaiting(personId: string, more: number): number {
    const now = (this.waiting.get(personId) ?? 0) + more;
    if (now > 0) this.waiting.set(personId, now);
    else this.waiting.delete(personId);
    return now;
  }

  /** Brings a page into its project's room, wherever that is; null when it can't be reached from here. */
  enter(projectId: string, peer: PresencePeer, canEdit: boolean, socket: WebSocket): Promise<Seat | null> {
    return this.inTurn(async () => {
      const copies = await this.findCopies();
      const home = copies && !this.held.has(projectId) ? await copies.findHome(projectId) : null;
      const { sid } = peer;
      if (copies && home && home !== copies.id) {
        if (!copies.isHeard) return null;
        this.sockets.set(sid, { socket, personId: peer.userId });
        this.away.set(sid, home);
        copies.tell(home, "enter", projectId, peer, canEdit);
        return {
          receive: (message) => copies.tell(home, "say", projectId, sid, message),
          // Nobody knows here. One's own pages would be the most of them.
          countHearers: () => LIMITS.pagesInRoom,
          leave: () => {
            this.sockets.delete(sid);
            if (this.away.delete(sid)) copies.tell(home, "leave", projectId, sid);
          },
        };
      }
      this.sockets.set(sid, { socket, personId: peer.userId });
      this.held.add(projectId);
      const room = this.openRoom(projectId);
      room.enter({ peer, canEdit, carrier: this.ownCarrier });
      return {
        receive: (message) => room.receive(sid, message),
        countHearers: () => room.size,
        leave: () => {
          this.sockets.delete(sid);
          this.leave(projectId, sid);
        },
      };
    });
  }

  async end(): Promise<void> {
    await Promise.all(Array.from(this.rooms.values(), ({ edits }) => edits.end()));
    const copies = await this.copies?.catch(() => null);
    await copies?.leave();
  }

  private inTurn<T>(work: () => Promise<T>): Promise<T> {
    const result = this.turn.then(work);
    this.turn = result.catch(() => {});
    return result;
  }

  private openRoom(projectId: string): Room {
    let room = this.rooms.get(projectId);
    if (!room) this.rooms.set(projectId, (room = new Room(this.db, projectId, this.roomBytes)));
    return room;
  }

  private leave(projectId: string, sid: string) {
    this.rooms.get(projectId)?.leave(sid);
    this.closeIfEmpty(projectId);
  }

  private closeIfEmpty(projectId: string) {
    const room = this.rooms.get(projectId);
    if (!room?.isEmpty) return;
    void this.inTurn(async () => {
      await room.edits.written();
      if (!room.isEmpty || this.rooms.get(projectId) !== room) return;
      this.rooms.delete(projectId);
      if (this.held.delete(projectId)) await (await this.copies)?.giveUpHome(projectId);
    }).catch(() => {});
  }

  /** Null where this copy is the only one. */
  private async findCopies(): Promise<Copies | null> {
    if (!this.db.isShared) return null;
    this.copies ??= Copies.join(this.db, {
      hear: (from, message) => this.hear(from, message),
      onEnded: (isThere) => this.forget(isThere),
      onCutOff: () => this.empty(),
    });
    try {
      return await this.copies;
    } catch (error) {
      this.copies = null;
      throw error;
    }
  }

  private hear(from: string, [what, ...told]: unknown[]) {
    if (what === "send") return this.ownCarrier.send(...(told as [string[], string]));
    if (what === "close") return this.ownCarrier.close(...(told as [string, number]));
    const [projectId, ...rest] = told as [string, ...unknown[]];
    if (what === "enter") {
      const [peer, canEdit] = rest as [PresencePeer, boolean];
      const carrier = this.carrierTo(from);
      if (this.held.has(projectId)) this.openRoom(projectId).enter({ peer, canEdit, carrier });
      // It has closed a moment ago.
      else carrier.close(peer.sid, ROOM_CLOSE.again);
      return;
    }
    const [sid, message] = rest as [string, ClientMessage];
    if (what === "leave") this.leave(projectId, sid);
    else this.rooms.get(projectId)?.receive(sid, message);
  }

  private carrierTo(copy: string): Carrier {
    let carrier = this.carriers.get(copy);
    if (!carrier) {
      const tell = async (...message: unknown[]) => (await this.copies)?.tell(copy, ...message);
      carrier = {
        send: (sids, frame) => void tell("send", sids, frame),
        close: (sid, code) => void tell("close", sid, code),
      };
      this.carriers.set(copy, carrier);
    }
    return carrier;
  }

  /** Other copies have ended: their people have left, and the rooms there are closed. */
  private forget(isThere: (copy: string) => boolean) {
    for (const [copy, carrier] of this.carriers) {
      if (isThere(copy)) continue;
      this.carriers.delete(copy);
      for (const [projectId, room] of this.rooms) {
        room.dropCarrier(carrier);
        this.closeIfEmpty(projectId);
      }
    }
    for (const [sid, home] of this.away) if (!isThere(home)) this.ownCarrier.close(sid, ROOM_CLOSE.again);
  }

  /** Without the others there would be two rooms for one project. Everybody comes in anew. */
  private empty() {
    this.copies = null;
    for (const { edits } of this.rooms.values()) void edits.end();
    this.rooms.clear();
    this.held.clear();
    this.carriers.clear();
    this.away.clear();
    for (const { socket } of this.sockets.values()) socket.close(ROOM_CLOSE.again);
  }
}
