import { isCount } from "./values";

// What the people in one project's room send each other while they work on it together: who is there, where they point,
// and each change. Both the room and the pages check every frame, since either side may be a damaged one.

/** Names the room's language when its socket opens. The room answers with this one only. */
export const ROOM_PROTOCOL = "velk-room.3";
/** Before the access token, which comes as the second name: a browser's socket can send no headers. */
export const ROOM_TOKEN_PREFIX = "velk-token.";

export const roomPath = (projectId: string): string => `/api/collaboration/v1/projects/${projectId}/presence`;

/** Why a socket was closed. After any other code the page waits longer each time. */
export const ROOM_CLOSE = {
  /** Come back at once: something has changed that only a new welcome tells. */
  again: 4001,
  /** Come back in a minute. */
  later: 4002,
  /** Nobody is signed in with this token any more. */
  signedOut: 4003,
} as const;

export const ROOM_PING_MS = 25_000;

/** Operations in one frame. */
export const LIVE_OPS_MAX = 500;
/** Characters of one operation as JSON. What is larger travels with the next save. */
export const LIVE_OP_CHARS_MAX = 1_000_000;
/** Characters of all operations in one frame, unless a single one is larger. */
export const LIVE_BATCH_CHARS_MAX = 250_000;
/** A frame that holds the largest operation in the longest letters. */
export const ROOM_FRAME_BYTES_MAX = 4 * LIVE_OP_CHARS_MAX;
/** Selections are cut here: nobody looks at more outlines. */
export const PRESENCE_SELECTION_MAX = 200;
/** Programs and transcripts travel inside their record up to this size. */
export const LIVE_MEDIA_INLINE_MAX = 256 * 1024;

export const FOLDER_TYPE = "FOLDER";
export const FONT_TYPE = "FONT";

const SESSION_ID = /^[\w-]{8,40}$/;
const USER_ID = /^[\da-f-]{36}$/;
/** A prefix that each engine makes up once, and a counter. */
const EDIT_ID = /^[\da-z]{6}-\d{1,12}$/;
/** Runs of letters: whoever joins the text reads them with it. */
const LETTER_NAMES = /^[\da-z .+-]+$/;
const DURABLE_ID = /^[\w-]{21}$/;
const ASSET_ID = /^(?!__proto__$)[\w.:-]{1,128}$/;
const FONT_ID = /^font:[^\p{Cc}]{1,1100}$/u;
/** Components begin with a capital, and nothing that every object has does. Who stands in whom is said by `p` alone. */
const COMPONENT_KEY = /^(?!ChildOf$)[A-Z][A-Za-z\d]{0,63}$/;
const SHA256 = /^[\da-f]{64}$/;
const STORAGE_KEY = /^[\w-]+(\/[\w.-]+)+$/;

export interface Point {
  x: number;
  y: number;
}
export interface ViewRect extends Point {
  w: number;
  h: number;
}

/** One open page in the room. A person has one for each of their pages. */
export interface PresencePeer {
  sid: string;
  userId: string;
  name: string;
  avatarUrl: string | null;
  cursor: Point | null;
  /** Durable ids. */
  selection: string[];
  view: ViewRect | null;
}

/** A media file, folder or font of the project, as it travels. */
export interface LiveAssetValue {
  record: { id: string; type: string; [field: string]: unknown };
  /** Where the file lies: at a public address, or the path by which the service itself gives it out. */
  remote?: { url: string; key: string; bytes: number };
  inline?: { text: string };
  /** Why the file lies nowhere, and won't soon: its device's account wouldn't take it. */
  gap?: { reason: string };
}

/** Where a layer is in something that it lies in: canvas pixels, and frames. */
export interface LayerPlace {
  x: number;
  y: number;
  delay: number;
}

export type LiveEditOp =
  | {
      k: "put";
      /** The entity's durable id, as all ids here. */
      e: string;
      /** The parent; null at the top level. Without it the entity stays where it is. */
      p?: string | null;
      /** The operation holds the whole entity: it is made where it is missing, and loses what isn't in `s`. */
      n?: 1;
      /** The clip of which this new one is the rest: somebody has cut it there. */
      r?: string;
      /** The parent from which it was taken. */
      from?: string | null;
      /**
       * Where it is, seen from each thing that it lies in, the nearest first. Somebody may group, dissolve or delete these
       * meanwhile: the nearest that still stands tells its place.
       */
      i?: [parent: string | null, place: LayerPlace][];
      /** It went into something else and stays where one sees it. */
      still?: 1;
      /**
       * Somebody takes something back: only what still is as in `b` becomes as in `s`. `b` then holds all of what it changes,
       * null for what wasn't there.
       */
      c?: 1;
      /** Components by name. */
      s?: Record<string, unknown>;
      /** Names of components that go. */
      u?: string[];
      /**
       * What the operation replaced of components in `s`: who changes other parts of them in the same moment keeps their
       * change.
       */
      b?: Record<string, unknown>;
      /** How many milliseconds ago somebody changed it last; told to those who come in, and by them of what they bring. */
      t?: number;
      /** Gives a layer that outlived its group the look that it had there. It is still where nobody has put it. */
      f?: 1;
      /**
       * Somebody who was away for so many milliseconds has changed the same as others meanwhile, and their change holds:
       * those others are told.
       */
      o?: number;
      /** Who wrote each letter of the text in `s`, and which letters of `b` are gone. */
      l?: string;
    }
  /** `h` names what was deleted as its deleter saw it: somebody may have worked on it meanwhile. */
  | { k: "del"; e: string; h?: string }
  /** The canvas colour. */
  | { k: "bg"; v: number }
  /** Null removes it. */
  | { k: "asset"; a: string; v: LiveAssetValue | null };

/** The account's version on which the room's copy builds: whoever is in step has all that is in it. */
export interface SavedVersion {
  version: number;
  sha256: string;
  /** How many milliseconds ago the copy was read that the account got: what was done since may be missing in it. */
  age?: number;
}

/** What a page sends. */
export type ClientMessage =
  | { t: "cursor"; cursor: Point | null }
  | { t: "select"; ids: string[] }
  | { t: "view"; view: ViewRect | null }
  | { t: "ping" }
  | { t: "edit"; id: string; ops: LiveEditOp[] }
  /**
   * Asks for all edits after `from`, or after those in the account's `version`, where the copy was never in the room. What
   * others do comes from then on.
   */
  | { t: "sync-ask"; from?: number; version?: number }
  /** From the one page that saves for everybody. */
  | ({ t: "saved" } & SavedVersion)
  /** The person has put an older version in the place of what all had: nobody should wonder. */
  | { t: "restored" };

/** What a page gets. `sid` says whose it is. */
export type RoomMessage =
  /** Comes first. The peers stand in the order in which they came. */
  | {
      t: "welcome";
      you: PresencePeer;
      peers: PresencePeer[];
      edits: boolean;
      canEdit: boolean;
    }
  | { t: "join"; peer: PresencePeer }
  | { t: "leave"; sid: string }
  | { t: "cursor"; sid: string; cursor: Point | null }
  | { t: "select"; sid: string; ids: string[] }
  | { t: "view"; sid: string; view: ViewRect | null }
  /**
   * Whoever sent it gets it, too: then it has its place among the others. `seq` always rises, but for one that came twice:
   * its sender gets it once more with its first number. `ago` is how old it is, in milliseconds, for those who come in.
   */
  | { t: "edit"; id: string; seq: number; ops: LiveEditOp[]; ago?: number }
  /**
   * The edits are gone that were asked for. The account's version has all up to `seq`, and what follows builds on it. `age`
   * says how old the page's copy is, in milliseconds, where that was made from this version without the room.
   */
  | { t: "sync-from"; version: number; seq: number; age?: number }
  | ({ t: "saved"; sid: string } & SavedVersion)
  | { t: "restored"; sid: string }
  /** These were all edits that the page lacked, up to `seq`. */
  | { t: "sync-none"; seq: number }
  | { t: "pong" };

type Fields = Record<string, unknown>;

const isFields = (value: unknown): value is Fields =>
  typeof value === "object" && value !== null && !Array.isArray(value);
const isTextUpTo = (value: unknown, length: number): value is string =>
  typeof value === "string" && value.length <= length;
const matches = (value: unknown, pattern: RegExp): value is string =>
  typeof value === "string" && pattern.test(value);
const isNumber = (value: unknown): value is number => Number.isFinite(value);

export const isSessionId = (value: unknown): value is string => matches(value, SESSION_ID);
export const isComponentKey = (value: unknown): value is string => matches(value, COMPONENT_KEY);
export const isStorageKey = (value: unknown): value is string =>
  isTextUpTo(value, 512) && STORAGE_KEY.test(value) && !value.includes("..");
export const isLiveAssetId = (value: unknown): value is string =>
  matches(value, ASSET_ID) || matches(value, FONT_ID);

/** A font of the project is known by its file and weight. */
export const liveFontId = ({ source, weight }: { source: string; weight?: string | undefined }): string =>
  `font:${source}|${weight ?? ""}`;

/** The path by which the service gives out a stored file. It is the same wherever the service stands. */
export const storedFilePath = (key: string): string => `/v1/media/${key}`;

const isOptional = (value: unknown, check: (value: unknown) => boolean) =>
  value === undefined || value === null || check(value);

function isFolder({ name, parentId }: Fields): boolean {
  return isTextUpTo(name, 512) && (parentId === null || matches(parentId, ASSET_ID));
}

function isFont({ id, family, source, weight, style }: Fields): boolean {
  if (!isTextUpTo(family, 256) || family === "" || !isTextUpTo(source, 1024)) return false;
  if (!isOptional(weight, (text) => isTextUpTo(text, 32)) || !isOptional(style, Number.isSafeInteger)) {
    return false;
  }
  return id === liveFontId({ source, weight: (weight as string | null) ?? undefined });
}

/** Checks what an "asset" operation says of `id`; null when it can't be that. */
export function parseLiveAssetValue(id: string, value: unknown): LiveAssetValue | null {
  if (!isFields(value) || !isFields(value.record)) return null;
  const { record, remote, inline, gap } = value;
  if (record.id !== id || !isTextUpTo(record.type, 64)) return null;
  if (record.type === FOLDER_TYPE || record.type === FONT_TYPE) {
    const isRight = record.type === FOLDER_TYPE ? isFolder(record) : isFont(record);
    if (!isRight || remote !== undefined || inline !== undefined) return null;
  } else if (!matches(id, ASSET_ID)) return null;
  const parsed: LiveAssetValue = { record: record as LiveAssetValue["record"] };
  if (remote !== undefined) {
    if (!isFields(remote)) return null;
    const { url, key, bytes } = remote;
    if (!isTextUpTo(url, 2048) || !isStorageKey(key) || !isCount(bytes)) return null;
    if (!url.startsWith("https://") && url !== storedFilePath(key)) return null;
    parsed.remote = { url, key, bytes };
  }
  if (inline !== undefined) {
    if (!isFields(inline) || !isTextUpTo(inline.text, LIVE_MEDIA_INLINE_MAX)) return null;
    parsed.inline = { text: inline.text };
  }
  if (gap !== undefined) {
    if (!isFields(gap) || !isTextUpTo(gap.reason, 64)) return null;
    parsed.gap = { reason: gap.reason };
  }
  return parsed;
}

/** Nobody puts groups into each other so often. */
const WAY_MAX = 100;
const isStop = (stop: unknown) => {
  const [parent, place] = Array.isArray(stop) && stop.length === 2 ? stop : [];
  if (parent !== null && !matches(parent, DURABLE_ID)) return false;
  return isFields(place) && [place.x, place.y, place.delay].every(isNumber);
};

function parseOp(op: unknown): LiveEditOp | null {
  if (!isFields(op)) return null;
  const { k, e, p, n, s, u, b, t, f, o, l, a, v, i, still, from, c, r, h } = op;
  if (k === "bg") return isCount(v) && v <= 0xffffffff ? { k, v } : null;
  if (k === "asset") {
    if (!isLiveAssetId(a)) return null;
    if (v === null) return { k, a, v };
    const value = parseLiveAssetValue(a, v);
    return value && { k, a, v: value };
  }
  if (!matches(e, DURABLE_ID)) return null;
  if (k === "del") return h === undefined ? { k, e } : isTextUpTo(h, 20) ? { k, e, h } : null;
  if (k !== "put") return null;
  const put: LiveEditOp = { k, e };
  if (p !== undefined) {
    if (p !== null && !matches(p, DURABLE_ID)) return null;
    put.p = p;
  }
  if (n !== undefined) {
    if (n !== 1) return null;
    put.n = n;
  }
  if (r !== undefined) {
    if (!matches(r, DURABLE_ID) || !isFields(s) || !isFields(s.Trim)) return null;
    if (![s.Trim.start, s.Trim.end].every(isNumber)) return null;
    put.r = r;
  }
  if (from !== undefined) {
    if (from !== null && !matches(from, DURABLE_ID)) return null;
    put.from = from;
  }
  if (i !== undefined) {
    if (!Array.isArray(i) || i.length === 0 || i.length > WAY_MAX || !i.every(isStop)) return null;
    put.i = i;
  }
  if (still !== undefined) {
    if (still !== 1) return null;
    put.still = still;
  }
  if (c !== undefined) {
    if (c !== 1) return null;
    put.c = c;
  }
  if (s !== undefined) {
    if (!isFields(s) || !Object.keys(s).every(isComponentKey)) return null;
    put.s = s;
  }
  if (u !== undefined) {
    if (!Array.isArray(u) || !u.every(isComponentKey)) return null;
    put.u = u;
  }
  if (b !== undefined) {
    if (!isFields(b) || !Object.keys(b).every(isComponentKey)) return null;
    put.b = b;
  }
  if (t !== undefined) {
    if (!isCount(t)) return null;
    put.t = t;
  }
  if (f !== undefined) {
    if (f !== 1) return null;
    put.f = f;
  }
  if (o !== undefined) {
    if (!isCount(o)) return null;
    put.o = o;
  }
  if (l !== undefined) {
    if (!isTextUpTo(l, ROOM_FRAME_BYTES_MAX) || !LETTER_NAMES.test(l)) return null;
    put.l = l;
  }
  return put;
}

/** Checks a list of operations. One bad element refuses all of them: what belongs together comes together. */
export function parseLiveEditOps(list: unknown, { mayBeEmpty = false } = {}): LiveEditOp[] | null {
  if (!Array.isArray(list) || list.length > LIVE_OPS_MAX || (list.length === 0 && !mayBeEmpty)) return null;
  const ops: LiveEditOp[] = [];
  for (const element of list) {
    const op = parseOp(element);
    if (!op) return null;
    ops.push(op);
  }
  return ops;
}

/** Undefined for what is none, as null is a value here. */
function parsePoint(value: unknown): Point | null | undefined {
  if (value === null) return null;
  if (!isFields(value) || !isNumber(value.x) || !isNumber(value.y)) return undefined;
  return { x: value.x, y: value.y };
}

function parseView(value: unknown): ViewRect | null | undefined {
  const corner = parsePoint(value);
  if (!corner) return corner;
  const { w, h } = value as Fields;
  return isNumber(w) && isNumber(h) && w > 0 && h > 0 ? { ...corner, w, h } : undefined;
}

function parseIds(value: unknown): string[] | null {
  if (!Array.isArray(value) || value.length > PRESENCE_SELECTION_MAX) return null;
  return value.every((id) => matches(id, DURABLE_ID)) ? value : null;
}

export function parsePresencePeer(value: unknown): PresencePeer | null {
  if (!isFields(value)) return null;
  const { sid, userId, name, avatarUrl = null, cursor = null, selection = [], view = null } = value;
  if (!isSessionId(sid) || !matches(userId, USER_ID) || !isTextUpTo(name, 500)) return null;
  if (avatarUrl !== null && !isTextUpTo(avatarUrl, 2048)) return null;
  return {
    ...{ sid, userId, name, avatarUrl },
    cursor: parsePoint(cursor) ?? null,
    selection: parseIds(selection) ?? [],
    view: parseView(view) ?? null,
  };
}

function parseSaved({ version, sha256, age }: Fields): SavedVersion | null {
  if (!isCount(version) || !matches(sha256, SHA256) || !(age === undefined || isCount(age))) return null;
  return { version, sha256, ...(age !== undefined && { age }) };
}

/** The name of a field that would reach into every object of the reader, with any of its letters written as numbers. */
const INHERITED_FIELD = new RegExp(
  `"${[..."__proto__"]
    .map((letter) => {
      const [high, low] = letter.charCodeAt(0).toString(16);
      return `(?:${letter}|\\\\u00${high}[${low}${low!.toUpperCase()}])`;
    })
    .join("")}"\\s*:`,
);

/** Whether the room takes an operation, which reads like that as JSON. It passes over all others without a word. */
export const canTravel = (op: LiveEditOp, json: string): boolean =>
  json.length <= LIVE_OP_CHARS_MAX && !INHERITED_FIELD.test(json) && parseOp(op) !== null;

/** Reads a frame. One with such a field is none; looking at each field of a large one would take seconds. */
function parseFrame(data: unknown): Fields | null {
  if (typeof data !== "string" || INHERITED_FIELD.test(data)) return null;
  try {
    const frame: unknown = JSON.parse(data);
    return isFields(frame) ? frame : null;
  } catch {
    return null;
  }
}

/** Reads what the room sent; null for anything malformed, which is dropped without an answer. */
export function parseRoomMessage(data: unknown): RoomMessage | null {
  const frame = parseFrame(data);
  if (!frame) return null;
  const { t, sid } = frame;
  if (t === "pong") return { t };
  if (t === "sync-none") return isCount(frame.seq) ? { t, seq: frame.seq } : null;
  if (t === "sync-from") {
    const { version, seq, age } = frame;
    return isCount(version) && isCount(seq) ? { t, version, seq, ...(isCount(age) && { age }) } : null;
  }
  if (t === "edit") {
    const { id, seq, ago } = frame;
    const ops = matches(id, EDIT_ID) && isCount(seq) ? parseLiveEditOps(frame.ops) : null;
    return ops && { t, id: id as string, seq: seq as number, ops, ...(isCount(ago) && { ago }) };
  }
  if (t === "welcome") {
    const you = parsePresencePeer(frame.you);
    if (!you || !Array.isArray(frame.peers)) return null;
    const peers = frame.peers.flatMap((peer) => parsePresencePeer(peer) ?? []);
    return { t, you, peers, edits: frame.edits === true, canEdit: frame.canEdit === true };
  }
  if (t === "join") {
    const peer = parsePresencePeer(frame.peer);
    return peer && { t, peer };
  }
  if (!isSessionId(sid)) return null;
  if (t === "leave" || t === "restored") return { t, sid };
  if (t === "saved") {
    const saved = parseSaved(frame);
    return saved && { t, sid, ...saved };
  }
  const presence = parsePresence(frame);
  return presence && { ...presence, sid };
}

type Presence = Extract<ClientMessage, { t: "cursor" | "select" | "view" }>;

function parsePresence(frame: Fields): Presence | null {
  if (frame.t === "cursor") {
    const cursor = parsePoint(frame.cursor);
    return cursor === undefined ? null : { t: "cursor", cursor };
  }
  if (frame.t === "view") {
    const view = parseView(frame.view);
    return view === undefined ? null : { t: "view", view };
  }
  const ids = frame.t === "select" ? parseIds(frame.ids) : null;
  return ids && { t: "select", ids };
}

/** Reads what a page sent to the room; null for anything malformed. */
export function parseClientMessage(data: unknown): ClientMessage | null {
  const frame = parseFrame(data);
  if (!frame) return null;
  const { t } = frame;
  if (t === "ping" || t === "restored") return { t };
  if (t === "edit") {
    const ops = matches(frame.id, EDIT_ID) ? parseLiveEditOps(frame.ops) : null;
    return ops && { t, id: frame.id as string, ops };
  }
  if (t === "sync-ask") {
    const { from, version } = frame;
    if (isCount(from)) return { t, from };
    return isCount(version) ? { t, version } : null;
  }
  if (t === "saved") {
    const saved = parseSaved(frame);
    return saved && { t, ...saved };
  }
  return parsePresence(frame);
}
