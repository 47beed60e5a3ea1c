/*
 * Lets the pages of signed-in people into project rooms over WebSockets. A socket has to pass the
 * checks of its token, its rights and the limits; then it becomes a guest, gets a seat from the
 * house, and has its frames handed to that seat. House, guests and allowances are shared by all
 * sockets of one database and are made when the first socket gets that far. A timer and a database
 * channel have the guests looked at again until the area ends.
 */
import { randomBytes } from "node:crypto";
import {
  ROOM_CLOSE,
  ROOM_FRAME_BYTES_MAX,
  ROOM_PROTOCOL,
  ROOM_TOKEN_PREFIX,
  roomPath,
} from "@contracts/live-room";
import { personOf } from "../auth";
import { describePerson } from "../auth/people";
import type { Database, Listening } from "../db";
import { Allowances, type Area, LIMITS, type Service, type SocketDoor } from "../server";
import editRooms from "./edit-rooms.sql?raw";
import { forgetOldEdits } from "./edits";
import { findRight, type Guest, lookAtGuests } from "./guests";
import { House } from "./house";
import { listenTo } from "./listen";
import { shareMedia } from "./media";
import tables from "./rooms.sql?raw";

/** The database tells when a sign-in or seat was ended. Nobody ends those that run out. */
const LOOK_EVERY_MS = 30_000;

/** What a running service has of this. */
interface Open {
  house: House;
  guests: Set<Guest>;
  /** What the pages of each person may still send. */
  allowances: Allowances;
  timer: NodeJS.Timeout;
  ears: Promise<Listening | null>;
}
const opened = new WeakMap<Database, Open>();

/** Ends the sockets of people who have lost the right to them. */
const lookAround = (db: Database): Promise<void> => lookAtGuests(db, opened.get(db)?.guests ?? []);

/**
 * Nothing is awaited before the result is stored, so two sockets that arrive together can't each
 * build a house.
 */
function openHouse({ db, settings }: Pick<Service, "db" | "settings">): Open {
  const known = opened.get(db);
  if (known) return known;
  const look = () => void lookAround(db).catch(() => {});
  // If listening fails this becomes null, and the timer alone has the guests looked at.
  const ears = db.listen("velk_rights", look, look).catch(() => null);
  const allowances = new Allowances(LIMITS.room);
  const timer = setInterval(look, LOOK_EVERY_MS);
  const open = {
    house: new House(db, settings.roomBytes),
    guests: new Set<Guest>(),
    allowances,
    timer: timer.unref(),
    ears,
  };
  opened.set(db, open);
  return open;
}

/** The token stands beside the protocol's name, and is written nowhere. */
function tokenOf(offered: string | undefined): string {
  // With a prefix of "t.", the header "room, t.abc" would give "abc".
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
    // False still lets somebody in, without the right to edit. Only null turns them away, hence
    // the comparisons with null below.
    const canEdit = await findRight(db, projectId, person.id);
    const known = canEdit === null ? null : await describePerson(db, person.id);
    if (canEdit === null || !known) return socket.close(ROOM_CLOSE.later);

    const { house, guests, allowances } = openHouse(service);
    const { id: personId, signInId } = person;
    const own = [...guests].filter((guest) => guest.personId === personId);
    const here = own.filter((guest) => guest.projectId === projectId);
    const isFull = own.length >= LIMITS.rooms || here.length >= LIMITS.pagesInRoom;
    if (isFull) socket.close(ROOM_CLOSE.later);
    // A socket closed just above is no longer open either, so this ends both those beyond the
    // limits and those who left during the checks.
    if (socket.readyState !== socket.OPEN) return;
    const guest: Guest = { socket, projectId, canEdit, personId, signInId, heardAt: Date.now() };
    // No await lies between counting and adding, so two sockets can't both take the last place.
    guests.add(guest);
    socket.once("close", () => guests.delete(guest));

    const { name, avatarUrl } = known;
    const sid = randomBytes(12).toString("base64url");
    const peer = { sid, userId: personId, name, avatarUrl, cursor: null, selection: [], view: null };
    const seat = await house.enter(projectId, peer, canEdit, socket);
    if (!seat) return socket.close(ROOM_CLOSE.later);
    // The close event may have passed while the seat was awaited. A listener added now would not
    // hear it, and the page would stay in the room.
    if (socket.readyState !== socket.OPEN) return seat.leave();
    socket.once("close", () => seat.leave());
    socket.on("message", () => (guest.heardAt = Date.now()));
    listenTo(socket, personId, allowances, seat);
  },
};

/** The rooms in which people work on a project at the same time. */
export const collabArea: Area = {
  name: "collab",
  routes: [shareMedia],
  sockets: [door],
  migrations: [tables, editRooms],
  tidyForAll: ({ db }) => forgetOldEdits(db),
  async end({ db }) {
    const open = opened.get(db);
    if (!open) return;
    // Forgotten first, so that a look that still comes finds no guests.
    opened.delete(db);
    clearInterval(open.timer);
    await (await open.ears)?.stop();
    await open.house.end();
  },
};
