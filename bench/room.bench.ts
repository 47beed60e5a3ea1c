import type { AddressInfo } from "node:net";
import { parseRoomMessage } from "@contracts/live-room";
import { nanoid } from "nanoid";
import { WebSocket, WebSocketServer } from "ws";
import * as Y from "yjs";
import { visitRoom } from "../services/collab/testing";
import { LIMITS } from "../services/server";
import { startTestService } from "../services/testing";
import type { Comparison } from "./comparison";

const PEOPLE = 50;
const EDITS_A_SECOND = 10;
const SECONDS = 2;
/** These take in what arrives. The others do so on machines of their own, which this one must not stand in for. */
const WATCHERS = 3;

/** Somebody who moves a layer; `onArrival` gets the moment in which an edit was made that has just come. */
interface Editor {
  edit(at: number): void;
  onArrival: (madeAt: number) => void;
}
interface Side {
  editors: Editor[];
  end(): unknown;
}

async function startRoom(): Promise<Side> {
  // They are one person's, who would have fewer.
  Object.assign(LIMITS, { pagesInRoom: PEOPLE });
  const velk = await startTestService();
  const { token } = await velk.signUp("ada@example.com");
  const query = { id: nanoid(), baseVersion: "0", sha256: "a", format: "1", name: "Film" };
  await velk.ask(`POST /v1/studio/save?${new URLSearchParams(query)}`, { token, bytes: "film" });
  const post = (path: string, json: object) => velk.ask(`POST /v1/studio/${path}`, { token, json });
  await post("team/create", { name: "Nordlys" });
  await post("move-to-team", { id: query.id });
  const { db } = await velk.service.awake;
  const editors: Editor[] = [];
  for (let person = 0; person < PEOPLE; person++) {
    const e = nanoid();
    const member = await velk.signUp(`ben-${person}@example.com`);
    await db.query(
      `insert into team_members (id, team_id, person_id, email, seat, joined_at)
         select gen_random_uuid(), id, $1, $2, 'editor', now() from teams`,
      [member.id, `ben-${person}@example.com`],
    );
    const visitor = visitRoom(velk.origin, member.token, query.id);
    await visitor.next("welcome");
    visitor.say({ t: "sync-ask", from: 0 });
    await visitor.next("sync-none");
    visitor.socket.removeAllListeners("message");
    const page = e.toLowerCase().replace(/\W|_/g, "0").slice(0, 6);
    let count = 0;
    const editor: Editor = {
      onArrival() {},
      edit: (x) =>
        visitor.say({
          t: "edit",
          id: `${page}-${++count}`,
          ops: [{ k: "put", e, s: { Position: { x, y: 1 } } }],
        }),
    };
    const takeIn = (data: unknown) => {
      const message = parseRoomMessage(String(data));
      const op = message?.t === "edit" && !message.id.startsWith(page) ? message.ops[0] : null;
      if (op?.k === "put") editor.onArrival((op.s!.Position as { x: number }).x);
    };
    visitor.socket.on("message", editors.length < WATCHERS ? takeIn : () => {});
    editors.push(editor);
  }
  return { editors, end: velk.close };
}

/** A server that keeps the document and passes each update on, and copies that take it in. */
async function startYjs(): Promise<Side> {
  const server = new WebSocketServer({ port: 0, host: "127.0.0.1", perMessageDeflate: false });
  await new Promise((listening) => server.once("listening", listening));
  const kept = new Y.Doc();
  kept.on("update", (update: Uint8Array) => {
    for (const client of server.clients) client.send(update);
  });
  server.on("connection", (socket) =>
    socket.on("message", (update) => Y.applyUpdate(kept, new Uint8Array(update as Buffer))),
  );
  const { port } = server.address() as AddressInfo;
  const editors: Editor[] = [];
  for (let person = 0; person < PEOPLE; person++) {
    const socket = new WebSocket(`ws://127.0.0.1:${port}`, { perMessageDeflate: false });
    await new Promise((open) => socket.once("open", open));
    const doc = new Y.Doc();
    const positions = doc.getMap<{ x: number; y: number }>("positions");
    const editor: Editor = {
      onArrival() {},
      edit: (x) => void positions.set(`layer ${person}`, { x, y: 1 }),
    };
    doc.on("update", (update: Uint8Array, origin) => origin !== socket && socket.send(update));
    positions.observe(({ keysChanged, transaction }) => {
      if (transaction.origin !== socket) return;
      for (const key of keysChanged) editor.onArrival(positions.get(key as string)!.x);
    });
    const takeIn = (update: unknown) => Y.applyUpdate(doc, new Uint8Array(update as Buffer), socket);
    socket.on("message", person < WATCHERS ? takeIn : () => {});
    editors.push(editor);
  }
  return {
    editors,
    end() {
      for (const client of server.clients) client.terminate();
      server.close();
    },
  };
}

/** How long the slowest twentieth of all edits takes to somebody else, at least. */
async function measure({ editors }: Side): Promise<number> {
  const delays: number[] = [];
  for (const editor of editors) {
    editor.onArrival = (madeAt) => void delays.push(performance.now() - madeAt);
  }
  const pauseMs = 1000 / EDITS_A_SECOND;
  await Promise.all(
    editors.map(async (editor, person) => {
      await new Promise((go) => setTimeout(go, (person / PEOPLE) * pauseMs));
      for (let count = 0; count < SECONDS * EDITS_A_SECOND; count++) {
        editor.edit(performance.now());
        await new Promise((go) => setTimeout(go, pauseMs));
      }
    }),
  );
  await new Promise((go) => setTimeout(go, 300));
  const expected = WATCHERS * (PEOPLE - 1) * SECONDS * EDITS_A_SECOND;
  if (delays.length < expected) throw new Error(`${expected - delays.length} edits didn't arrive`);
  return delays.sort((a, b) => a - b)[Math.floor(delays.length * 0.95)]!;
}

const sides: Partial<Record<"ours" | "peer", Promise<Side>>> = {};

/** Fifty people move layers at the same time, ten times a second each. */
export default {
  peerName: "Yjs over ws",
  atMost: 2,
  where: "node",
  ours: async () => measure(await (sides.ours ??= startRoom())),
  peer: async () => measure(await (sides.peer ??= startYjs())),
  end: async () => {
    for (const side of Object.values(sides)) await (await side).end();
  },
} satisfies Comparison;
