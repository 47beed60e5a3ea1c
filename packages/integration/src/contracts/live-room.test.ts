/*
 * Feeds good and damaged input to the checks that both ends of a project's room run on what they
 * receive. Small builders make a valid operation or frame, and each case spoils one thing in it,
 * so that a refusal has a single cause. The tests go from whole frames through lists of operations
 * to asset values and fonts, and end with what pages may send. They also pin down that parsers
 * build their answers from known fields, dropping others.
 */
import { describe, expect, it } from "vitest";
import {
  canTravel,
  type LiveEditOp,
  liveFontId,
  parseClientMessage,
  parseLiveAssetValue,
  parseLiveEditOps,
  parseRoomMessage,
  storedFilePath,
} from "./live-room";

/**
 * Exactly 21 characters, as durable ids must have.
 */
const entity = "V1StGXR8_Z5jdHi6B-myT";
const sid = "session-1";
const key = "users/0b0a2a3e-7f0c-4c9a-9d53-111111111111/0123.png";
/**
 * `fields` is spread last, so a case can add to the valid operation or replace part of it.
 */
const put = (fields: object) => [{ k: "put", e: entity, ...fields }];
const edit = (fields: object) =>
  JSON.stringify({ t: "edit", sid, id: "ab12cd-7", seq: 3, ops: put({}), ...fields });

describe("frames from the room", () => {
  it.each([
    ["no text", new Uint8Array(3)],
    ["no JSON", "{"],
    ["a list", "[]"],
    ["an unknown kind", '{"t":"erase"}'],
    ["a number below the first", edit({ seq: -1 })],
    ["half a number", edit({ seq: 1.5 })],
    ["no operations", edit({ ops: [] })],
    ["an id of another form", edit({ id: "../../7" })],
    [
      "a field that all objects have",
      `{"t":"edit","sid":"${sid}","id":"ab12cd-7","seq":3,"ops":[
      {"k":"put","e":"${entity}","s":{"Size":{"\\u005f_proto__":{"width":1}}}}]}`,
    ],
  ])("drops %s", (_what, frame) => {
    // The `__proto__` case is written as text with its first underscore escaped, since the check
    // runs on the raw frame before JSON.parse and must know escaped letters too.
    expect(parseRoomMessage(frame)).toBeNull();
  });

  // The peer with only a `sid` is left out without spoiling the frame, whereas a bad `you` would
  // refuse it whole.
  it("takes only true for a right, and leaves out peers that are none", () => {
    const you = { sid, userId: "0b0a2a3e-7f0c-4c9a-9d53-111111111111", name: "" };
    const frame = { t: "welcome", you, peers: [you, { sid }], edits: "true", canEdit: true };
    const whole = { ...you, avatarUrl: null, cursor: null, selection: [], view: null };
    expect(parseRoomMessage(JSON.stringify(frame))).toEqual({
      t: "welcome",
      you: whole,
      peers: [whole],
      edits: false,
      canEdit: true,
    });
  });

  // Only a quoted `__proto__` followed by a colon is refused, that is a field name; here it is a
  // value.
  it("lets people write any word", () => {
    expect(parseRoomMessage(edit({ ops: put({ s: { Chars: '"__proto__"' } }) }))).not.toBeNull();
  });
});

describe("operations", () => {
  it.each([
    ["a part of a whole", put({ n: 2 })],
    ["components in a list", put({ s: [] })],
    ["a component that every object has", put({ s: { constructor: 1 } })],
    ["a parent of another form", put({ p: 7 })],
    ["letters named by other signs", put({ l: "ab12cd-1 <7>" })],
    ["a colour beyond all", [{ k: "bg", v: 2 ** 32 }]],
    ["a bad one beside a good one", [...put({}), { k: "del" }]],
    ["too many", Array(501).fill(put({})[0])],
  ])("refuses %s", (_what, ops) => {
    // The limits are missed by one: 2 ** 32 is just above 0xffffffff, and 501 operations are one
    // more than LIVE_OPS_MAX.
    expect(parseLiveEditOps(ops)).toBeNull();
  });

  it("tells beforehand what the room would pass over", () => {
    const isSent = (op: object) => canTravel(op as LiveEditOp, JSON.stringify(op));
    const [fine] = put({ s: { Name: "Box" } });
    expect(isSent(fine!)).toBe(true);
    // JSON.parse makes `__proto__` a field of its own that is written out again; in an object
    // literal it would set the prototype and vanish from the JSON.
    expect(isSent({ ...fine, s: JSON.parse('{"Name":{"__proto__":1}}') })).toBe(false);
    // The name alone fills the 1,000,000 characters allowed, so the JSON around it goes beyond
    // them.
    expect(isSent({ ...fine, s: { Name: "a".repeat(1e6) } })).toBe(false);
    expect(isSent({ ...fine, e: "7" })).toBe(false);
  });

  it("copies the named fields only", () => {
    const ops = put({
      p: null,
      n: 1,
      s: { Hidden: true },
      u: ["Name"],
      l: "ab12cd-1 -7+2",
    });
    expect(parseLiveEditOps([{ ...ops[0], eid: 7 }])).toEqual(ops);
  });
});

// "users/../a" fits the pattern for keys and falls only to the separate check for "..". The
// script's 300,000 characters exceed 256 * 1024 = 262,144, and a folder may have no `inline` at
// all, even an empty one.
it.each([
  [true, "IMAGE", { remote: { url: "https://velk.example/a.png", key, bytes: 3 } }],
  [true, "IMAGE", { remote: { url: storedFilePath(key), key, bytes: 3 } }],
  [false, "IMAGE", { remote: { url: "http://velk.example/a.png", key, bytes: 3 } }],
  [false, "IMAGE", { remote: { url: "file:///etc/passwd", key, bytes: 3 } }],
  [false, "IMAGE", { remote: { url: "https://velk.example/a.png", key: "users/../a", bytes: 3 } }],
  [false, "SCRIPT", { inline: { text: "a".repeat(300_000) } }],
  [false, "FOLDER", { inline: { text: "" } }],
])("takes a file (%s) of type %s with %j", (isTaken, type, fields) => {
  const record = { id: "picture", type, name: "", parentId: null };
  expect(parseLiveAssetValue("picture", { record, ...fields }) !== null).toBe(isTaken);
});

it("knows a font by its file", () => {
  const font = { source: "url(https://velk.example/inter.woff2)", weight: "700" };
  const id = liveFontId(font);
  const valueFor = (id: string) => ({ record: { id, type: "FONT", family: "Inter", ...font } });
  expect(parseLiveAssetValue(id, valueFor(id))).toEqual(valueFor(id));
  expect(parseLiveAssetValue("inter", valueFor("inter"))).toBeNull();
});

it("reads from pages only what they may say", () => {
  const read = (frame: object) => parseClientMessage(JSON.stringify(frame));
  // A page can't choose its number or speak as another session: `seq` and `sid` are dropped, not
  // refused.
  expect(read({ t: "edit", id: "ab12cd-7", ops: put({}), seq: 9, sid: "another-one" })).toEqual({
    t: "edit",
    id: "ab12cd-7",
    ops: put({}),
  });
  const saved = { t: "saved", version: 3, sha256: "0".repeat(64), age: 1200 };
  expect(read(saved)).toEqual(saved);
  expect(read({ ...saved, age: -1 })).toBeNull();
  expect(read({ t: "welcome" })).toBeNull();
  expect(read({ t: "view", view: { x: 0, y: 0, w: 0, h: 1 } })).toBeNull();
  expect(read({ t: "select", ids: ["all"] })).toBeNull();
  // `from` wins where both are given; `version` counts only without a usable `from`.
  expect(read({ t: "sync-ask", from: 7, version: 3 })).toEqual({ t: "sync-ask", from: 7 });
  expect(read({ t: "sync-ask", version: 3 })).toEqual({ t: "sync-ask", version: 3 });
  expect(read({ t: "sync-ask", from: -1 })).toBeNull();
});
