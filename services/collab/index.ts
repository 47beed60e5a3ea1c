import { randomBytes } from "node:crypto";
import {
  parseClientMessage,
  ROOM_CLOSE,
  ROOM_FRAME_BYTES_MAX,
  ROOM_PROTOCOL,
  ROOM_TOKEN_PREFIX,
  roomPath,
} from "@contracts/live-room";
import { personOf } from "../auth";
import { describePerson } from "../auth/people";
import type { Database } from "../db";
import type { Area, SocketDoor } from "../server";
import { findRight, type Guest, lookAtGuests } from "./guests";
import { House } from "./house";
import { shareMedia } from "./media";
import tables from "./tables.sql?raw";

/** How soon an ended sign-in or seat is noticed. */
const LOOK_EVERY_MS = 30_000;

/** Frames that a page may send each second, and at once after a pause. No hand is as fast. */
const FRAMES_A_SECOND = 200;
const FRAMES_AT_ONCE = 1000;

/** What a running service has of this. */
interface Open {
  house: House;
  guests: Set<Guest>;
  timer: NodeJS.Timeout;
}
const opened = new WeakMap<Database, Open>();

/** Ends the sockets of people who have lost the right to them. */
export const lookAround = (db: Database): Promise<void> => lookAtGuests(db, opened.get(db)?.guests ?? []);

function openHouse(db: Database): Open {
  const known = opened.get(db);
  if (known) return known;
  const guests = new Set<Guest>();
  const timer = setInterval(() => void lookAround(db).catch(() => {}), LOOK_EVERY_MS);
  const open = { house: new House(db), guests, timer: timer.unref() };
  opened.set(db, open);
  return open;
}

/** The token stands beside the protocol's name, and is written nowhere. */
function tokenOf(offered: string | undefined): string {
  const names = (offered ?? "").split(",").map((name) => name.trim());
  return names.find((name) => name.startsWith(ROOM_TOKEN_PREFIX))?.slice(ROOM_TOKEN_PREFIX.length) ?? "";
}

const door: SocketDoor = {
  path: roomPath(":project"),
  protocol: ROOM_PROTOCOL,
  maxBytes: ROOM_FRAME_BYTES_MAX,
  async open({ socket, request, path, ...service }) {
    const { db } = service;
    const projectId = path.project!;
    const person = await personOf(service, tokenOf(request.headers["sec-websocket-protocol"]));
    if (!person) return socket.close(ROOM_CLOSE.signedOut);
    const canEdit = await findRight(db, projectId, person.id);
    const known = canEdit === null ? null : await describePerson(db, person.id);
    if (canEdit === null || !known) return socket.close(ROOM_CLOSE.later);

    const { house, guests } = openHouse(db);
    const { name, avatarUrl } = known;
    const sid = randomBytes(12).toString("base64url");
    const peer = { sid, userId: person.id, name, avatarUrl, cursor: null, selection: [], view: null };
    const seat = await house.enter(projectId, peer, canEdit, socket);
    if (!seat) return socket.close(ROOM_CLOSE.later);
    if (socket.readyState !== socket.OPEN) return seat.leave();
    const guest: Guest = { socket, projectId, canEdit, signInId: person.signInId, heardAt: Date.now() };
    guests.add(guest);
    socket.on("close", () => {
      guests.delete(guest);
      seat.leave();
    });

    let allowed = FRAMES_AT_ONCE;
    socket.on("message", (data, isBinary) => {
      const now = Date.now();
      const regained = ((now - guest.heardAt) * FRAMES_A_SECOND) / 1000;
      allowed = Math.min(FRAMES_AT_ONCE, allowed + regained) - 1;
      guest.heardAt = now;
      if (allowed < 0) return socket.close(ROOM_CLOSE.later);
      const message = isBinary ? null : parseClientMessage(data.toString());
      if (!message) return;
      // A whole project comes at once, and only where somebody has asked for it.
      if (message.t === "sync") allowed++;
      seat.receive(message);
    });
  },
};

/** The rooms in which people work on a project at the same time. */
export const collabArea: Area = {
  name: "collab",
  routes: [shareMedia],
  sockets: [door],
  migrations: [tables],
  async end({ db }) {
    const open = opened.get(db);
    if (!open) return;
    opened.delete(db);
    clearInterval(open.timer);
    await open.house.end();
  },
};
