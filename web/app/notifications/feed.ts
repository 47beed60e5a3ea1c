/*
 * Reads an account's notifications, puts them into groups and keeps them fresh for whatever shows
 * them. Rows come in as unknown values; the parser drops those that lack a required field and sets
 * optional fields that don't fit to null. A store holds the parsed rows in a signal, and the
 * groups and the unread count are derived from it, so that a refresh or a mark as read changes
 * both. Stores are shared by account and count their users.
 */
import * as account from "@contracts/account";
import { callProcedure, isSafeAddress, readRows, serviceOrigin } from "@service/session";
import { createMemo, createRoot, createSignal, getOwner, onCleanup } from "solid-js";

/** What happened to somebody's account, as far as it can be trusted. */
export interface NotificationRecord {
  id: string;
  source: string;
  kind: string;
  title: string;
  body: string | null;
  /** A path of these pages, or a whole address. */
  link: string | null;
  imageUrl: string | null;
  actorId: string | null;
  actorName: string | null;
  actorAvatarUrl: string | null;
  groupKey: string | null;
  createdAt: string;
  /** Null while nobody has read it. */
  readAt: string | null;
}

export interface NotificationActor {
  key: string;
  name: string;
  avatarUrl: string | null;
}

export interface NotificationGroup
  extends Pick<NotificationRecord, "id" | "source" | "kind" | "title" | "body" | "link" | "imageUrl"> {
  /** The newest few with a name. */
  actors: NotificationActor[];
  /**
   * Can be larger than the list of `actors`, for it also counts those without a name and those
   * past the first few.
   */
  actorCount: number;
  latestAt: string;
  /**
   * One unread record is enough to make the whole group unread.
   */
  unread: boolean;
}

const NOTIFICATION_COLUMNS = [
  ...["id", "source", "kind", "title", "body", "link", "image_url", "actor_id", "actor_name"],
  ...["actor_avatar_url", "group_key", "created_at", "read_at"],
];
const READ_AT_ONCE = 60;
const LONGEST_ADDRESS = 2048;

type Row = Record<string, unknown>;

/**
 * A text that is too long counts as missing and is not cut: a title of 201 characters costs the
 * whole row, a body of 501 only the body.
 */
const textOf = (value: unknown, most: number): string | null =>
  typeof value === "string" && value !== "" && value.length <= most ? value : null;
const dateOf = (value: unknown): string | null => {
  const text = textOf(value, 64);
  return text && !Number.isNaN(Date.parse(text)) ? text : null;
};
const addressOf = (value: unknown): string | null => {
  const text = textOf(value, LONGEST_ADDRESS);
  return text && isSafeAddress(text) ? text : null;
};
/**
 * A path begins with exactly one slash and holds no backslash, because browsers can read `//x` and
 * `/\x` as another host. What fails this has to pass as a whole address instead.
 */
const linkOf = (value: unknown): string | null => {
  const text = textOf(value, LONGEST_ADDRESS);
  return text && /^\/(?!\/)[^\\]*$/.test(text) ? text : addressOf(value);
};

const UUID = "[\\da-f]{8}(?:-[\\da-f]{4}){3}-[\\da-f]{12}";
const AVATAR_PATH = RegExp(`^/(?:orvel/api/profile/avatar/${UUID}|backend/photos/${UUID}/[\\w.]+)$`, "i");
/**
 * Only paths of the two known forms get the service's origin put in front.
 */
const avatarOf = (value: unknown): string | null => {
  const text = textOf(value, LONGEST_ADDRESS);
  return text && AVATAR_PATH.test(text) ? serviceOrigin() + text : addressOf(value);
};

/** A row as it comes from the account; null when it lacks what it must have. */
export function parseNotificationRow(row: Row): NotificationRecord | null {
  const [id, source, kind] = [textOf(row.id, 64), textOf(row.source, 32), textOf(row.kind, 48)];
  const [title, createdAt] = [textOf(row.title, 200), dateOf(row.created_at)];
  if (!id || !source || !kind || !title || !createdAt) return null;
  return {
    ...{ id, source, kind, title, createdAt },
    body: textOf(row.body, 500),
    link: linkOf(row.link),
    imageUrl: addressOf(row.image_url),
    actorId: textOf(row.actor_id, 64),
    actorName: textOf(row.actor_name, 120),
    actorAvatarUrl: avatarOf(row.actor_avatar_url),
    groupKey: textOf(row.group_key, 200),
    readAt: dateOf(row.read_at),
  };
}

const MISSING_CODES = ["42P01", "PGRST205", "PGRST202", "42883"];
/**
 * A missing table or procedure is treated as an account without news: reading then answers an
 * empty list, and marking answers 0.
 */
const isMissingBackendObject = ({ code, message }: { code: string; message: string }) =>
  MISSING_CODES.includes(code) || /does not exist|could not find/i.test(message);

class NotificationsError extends Error {
  override name = "NotificationsError";
}

export async function fetchNotifications(limit = READ_AT_ONCE): Promise<NotificationRecord[]> {
  const order = { newest: "created_at", limit };
  const { data, error } = await readRows<Row>("account_notifications", NOTIFICATION_COLUMNS, order);
  // An empty array adds nothing in `flatMap`, so rows that parse to null drop out here.
  if (!error) return data.flatMap((row) => parseNotificationRow(row) ?? []);
  if (isMissingBackendObject(error)) return [];
  throw new NotificationsError(error.message || "Notifications unavailable");
}

/** Marks all as read that came until then; answers how many. */
export async function markNotificationsRead(through: string): Promise<number> {
  const named = { p_through: through };
  const { data, error } = await callProcedure(account.markNotificationsRead, named);
  if (!error) return Number.isSafeInteger(data) && data >= 0 ? data : 0;
  if (isMissingBackendObject(error)) return 0;
  throw new NotificationsError(error.message || "Notifications unavailable");
}

const ACTORS_NAMED = 3;

/** Puts together what belongs together, the newest first. */
export function groupNotifications(records: readonly NotificationRecord[]): NotificationGroup[] {
  const groups: { group: NotificationGroup; actors: Set<string> }[] = [];
  const byKey = new Map<string, (typeof groups)[number]>();
  // The copy keeps `sort` from changing the caller's array. The order matters below: the first
  // record of a group gives it its title, link and date, and groups end up sorted by their newest
  // record.
  const newestFirst = [...records].sort((a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt));
  for (const record of newestFirst) {
    // The source is part of the key, so that equal group keys of two sources stay apart. A record
    // without a group key gets a group of its own.
    const key = record.groupKey && `${record.source}:${record.groupKey}`;
    let known = key ? byKey.get(key) : undefined;
    if (!known) {
      const { id, source, kind, title, body, link, imageUrl, createdAt } = record;
      const group: NotificationGroup = {
        ...{ id, source, kind, title, body, link, imageUrl },
        ...{ actors: [], actorCount: 0, latestAt: createdAt, unread: false },
      };
      known = { group, actors: new Set() };
      groups.push(known);
      if (key) byKey.set(key, known);
    }
    const { group, actors } = known;
    group.unread ||= !record.readAt;
    // Each actor counts once, by id or else by name. Named records of a, b, a, c and d give a
    // count of 4, with a, b and c in the list.
    const actor = record.actorId ?? record.actorName;
    if (!actor || actors.has(actor)) continue;
    actors.add(actor);
    group.actorCount++;
    if (record.actorName && group.actors.length < ACTORS_NAMED) {
      group.actors.push({ key: actor, name: record.actorName, avatarUrl: record.actorAvatarUrl });
    }
  }
  return groups.map(({ group }) => group);
}

const REFRESH_EVERY_MS = 120_000;

export type NotificationStore = ReturnType<typeof createNotificationStore>;

function createNotificationStore() {
  const [rows, setRows] = createSignal<readonly NotificationRecord[]>([]);
  const [ready, setReady] = createSignal(false);
  const [error, setError] = createSignal("");
  const closing = new AbortController();
  const { signal } = closing;
  let loading: Promise<void> | undefined;
  /** The mark that the account refused last. */
  let refused: string | undefined;

  // A failure ends in `error` and leaves the rows as they were, so those who wait for it needn't
  // catch. After the store is closed nothing is written any more.
  async function load() {
    try {
      const found = await fetchNotifications();
      if (signal.aborted) return;
      setRows(found);
      setError("");
    } catch {
      if (!signal.aborted) setError("Couldn’t load your notifications.");
    }
    if (!signal.aborted) setReady(true);
  }
  const refresh = (): Promise<void> => {
    // Whoever asks while a load is running gets the same promise, so that focus and visibility
    // events close together cause one request.
    loading ??= load().finally(() => {
      loading = undefined;
    });
    return loading;
  };

  // Shows the rows as read at once and tells the account afterwards. If that fails, the rows are
  // loaded again, and the same mark is not sent a second time until a newer row moves it or a mark
  // succeeds.
  async function markRead(): Promise<void> {
    const unread = rows().filter(({ readAt }) => !readAt);
    if (unread.length === 0) return;
    const through = rows()
      .map(({ createdAt }) => createdAt)
      .sort()
      .at(-1) as string;
    if (through === refused) return;
    const readAt = new Date().toISOString();
    setRows((all) => all.map((row) => (row.readAt || row.createdAt > through ? row : { ...row, readAt })));
    try {
      await markNotificationsRead(through);
      refused = undefined;
    } catch {
      refused = through;
      // A load already under way may have begun before the refusal, and `refresh` would only join
      // it. Waiting for it first makes the next one a new request.
      await loading;
      await refresh();
    }
  }

  // A hidden page asks for nothing and catches up when it is seen again.
  const lookAgain = () => document.visibilityState === "visible" && void refresh();
  addEventListener("focus", lookAgain, { signal });
  document.addEventListener("visibilitychange", lookAgain, { signal });
  const timer = setInterval(lookAgain, REFRESH_EVERY_MS);
  onCleanup(() => {
    clearInterval(timer);
    closing.abort();
  });
  void refresh();
  return {
    groups: createMemo(() => groupNotifications(rows())),
    unread: () => rows().filter(({ readAt }) => !readAt).length,
    ...{ ready, error, refresh, markRead },
  };
}

const shared = new Map<string, { store: NotificationStore; stop: () => void; users: number }>();

/** The notifications of one account, which all that show them share. It rests when the last of them is gone. */
export function sharedNotificationStore(ownerId: string): NotificationStore {
  let entry = shared.get(ownerId);
  if (!entry) {
    // A root of its own keeps the store alive when the component that asked first goes away while
    // others still use it.
    entry = createRoot((stop) => ({ store: createNotificationStore(), stop, users: 0 }));
    shared.set(ownerId, entry);
  }
  const used = entry;
  used.users++;
  // A caller without a reactive owner is counted but not taken off again, so its store keeps
  // running.
  if (getOwner()) {
    onCleanup(() => {
      if (--used.users > 0) return;
      shared.delete(ownerId);
      used.stop();
    });
  }
  return used.store;
}
