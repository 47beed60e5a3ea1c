import { mkdirSync, renameSync, writeFileSync } from "node:fs";
import { mkdir, open, readdir, readFile, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { ChatItem, ChatRecord } from "@contracts/agent";
import { replaceFile } from "../../ai-link/replace-file";
import { partialPathFor } from "../../file-writes/atomic-write";
import { fieldsOf } from "../protocol/texts";

/** A chat as its file holds it. */
export interface StoredChat {
  chat: ChatRecord;
  items: readonly ChatItem[];
  /** The agent's own memory of it. */
  session: string | null;
}

/** Of all pictures in one chat, in characters. Each look at a frame adds some, and the file is written whole. */
const PICTURES_KEPT = 32_000_000;

/** The transcript without the pictures of its oldest steps, once it holds too many. */
export function withoutOldPictures(
  items: readonly ChatItem[],
  most: number = PICTURES_KEPT,
): readonly ChatItem[] {
  let left = most;
  const isFull = items.some((item) => {
    if (item.kind === "tool") for (const { data } of item.images ?? []) left -= data.length;
    return left < 0;
  });
  if (!isFull) return items;
  left = most;
  return items
    .toReversed()
    .map((item) => {
      if (item.kind !== "tool" || !item.images) return item;
      left -= item.images.reduce((sum, { data }) => sum + data.length, 0);
      const { images: _, ...rest } = item;
      return left < 0 ? rest : item;
    })
    .reverse();
}

const HEAD_BYTES = 4096;
/** Within a text the quotes would be escaped. */
const END_OF_HEAD = '},"items":[';

/** A part of a path, whatever the id holds. */
const safe = (id: string) => id.replace(/[^A-Za-z0-9_-]/g, "_");

const unlessMissing =
  <Value>(value: Value) =>
  (error: NodeJS.ErrnoException): Value => {
    if (error.code === "ENOENT" || error.code === "ENOTDIR") return value;
    throw error;
  };

function parseChat(text: string): StoredChat {
  const { chat, items, session } = fieldsOf(JSON.parse(text));
  if (typeof fieldsOf(chat).id !== "string" || !Array.isArray(items))
    throw new Error("The file holds no chat.");
  return {
    chat: chat as ChatRecord,
    items: (items as ChatItem[]).map(ended),
    session: typeof session === "string" ? session : null,
  };
}

/** Nothing that a file tells of is still under way. */
const ended = (item: ChatItem): ChatItem =>
  item.kind === "tool" && item.status === "running" ? { ...item, status: "failed" } : item;

/** Only the beginning of the file, which may hold hundreds of pictures. */
async function readRecord(path: string): Promise<ChatRecord> {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0);
    const head = buffer.toString("utf8", 0, bytesRead);
    const end = head.indexOf(END_OF_HEAD);
    return parseChat(end < 0 ? await file.readFile("utf8") : `${head.slice(0, end)}},"items":[]}`).chat;
  } finally {
    await file.close();
  }
}

/** The chats of all projects, a file each. */
export class ChatFiles {
  private readonly loaded = new Map<string, Promise<StoredChat>>();
  private readonly writes = new Map<string, Promise<void>>();
  private readonly deleted = new WeakSet<StoredChat>();

  constructor(private readonly folder: string) {}

  private pathOf({ projectId, id }: ChatRecord) {
    return join(this.folder, safe(projectId), `${safe(id)}.json`);
  }

  /** Of the project; a file that can't be read is left out. */
  async list(projectId: string): Promise<ChatRecord[]> {
    // A chat that has just begun is one of them.
    await Promise.allSettled(this.writes.values());
    const folder = join(this.folder, safe(projectId));
    const names = await readdir(folder).catch(unlessMissing([]));
    const records = names
      .filter((name) => name.endsWith(".json"))
      .map((name) => readRecord(join(folder, name)).catch(() => []));
    return (await Promise.all(records)).flat();
  }

  add(chat: StoredChat): void {
    this.loaded.set(chat.chat.id, Promise.resolve(chat));
  }

  /** The same object for everybody. */
  async load(id: string): Promise<StoredChat> {
    const loading = this.loaded.get(id) ?? this.find(id);
    this.loaded.set(id, loading);
    const chat = await loading.catch((error) => {
      this.loaded.delete(id);
      throw error;
    });
    if (this.deleted.has(chat)) throw new Error(`No chat ${id}`);
    return chat;
  }

  private async find(id: string): Promise<StoredChat> {
    for (const project of await readdir(this.folder).catch(unlessMissing([]))) {
      const path = join(this.folder, project, `${safe(id)}.json`);
      const text = await readFile(path, "utf8").catch(unlessMissing(null));
      if (text !== null) return parseChat(text);
    }
    throw new Error(`No chat ${id}`);
  }

  isDeleted = (chat: StoredChat): boolean => this.deleted.has(chat);

  /** Resolves once the chat is on disk as it is now. */
  save(stored: StoredChat): Promise<void> {
    return this.inTurn(stored, async (path) => {
      if (this.deleted.has(stored)) return;
      stored.items = withoutOldPictures(stored.items);
      const text = JSON.stringify(stored);
      await mkdir(dirname(path), { recursive: true, mode: 0o700 });
      await replaceFile(path, text);
    });
  }

  /** Before this process ends, which waits for nothing. */
  saveNow(stored: StoredChat): void {
    if (this.deleted.has(stored)) return;
    const path = this.pathOf(stored.chat);
    const partial = partialPathFor(path, "ending");
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
    writeFileSync(partial, JSON.stringify(stored), { mode: 0o600 });
    renameSync(partial, path);
  }

  async delete(stored: StoredChat): Promise<void> {
    this.deleted.add(stored);
    await this.inTurn(stored, (path) => rm(path, { force: true }));
    this.loaded.delete(stored.chat.id);
  }

  /** Those too that can't be read. */
  async deleteAll(projectId: string): Promise<void> {
    // Without a name it would be the folder of all projects.
    if (safe(projectId)) await rm(join(this.folder, safe(projectId)), { recursive: true, force: true });
  }

  /** Of two writes of one chat the later one is to win. */
  private inTurn({ chat }: StoredChat, work: (path: string) => Promise<void>): Promise<void> {
    const before = this.writes.get(chat.id) ?? Promise.resolve();
    const done = before.catch(() => {}).then(() => work(this.pathOf(chat)));
    this.writes.set(chat.id, done);
    const forget = () => this.writes.get(chat.id) === done && this.writes.delete(chat.id);
    done.then(forget, forget);
    return done;
  }
}
