import { asJson, hasText, isObject, isText, isUuid } from "./values";

/**
 * The ids of imported projects come from those of the first generation alone, so that a later run finds what an earlier
 * one has made. They are stored: nothing that leads to an id may ever change.
 */

const IMPORT_CHUNK_SIZE = 20;

const ROLES = { folder: 1, drafts: 2, late: 3 };

function uuidOf(value: unknown): string | null {
  const uuid = isText(value) ? value.trim().toLowerCase() : "";
  return isUuid(uuid) ? uuid : null;
}

function bytesOf(value: unknown, complaint: string): number[] {
  const uuid = uuidOf(value);
  if (!uuid) throw new Error(`${complaint}: ${asJson(value)}`);
  return uuid
    .replaceAll("-", "")
    .match(/../g)!
    .map((byte) => Number.parseInt(byte, 16));
}

const ID_ALPHABET = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";
const ID_LENGTH = 21;

/** The id of the project that belongs to a uuid. */
export function projectIdForSource(uuid: unknown): string {
  const bits = bytesOf(uuid, "projectIdForSource: not a v1 animation uuid")
    .map((byte) => byte.toString(2).padStart(8, "0"))
    .join("");
  return Array.from(
    { length: ID_LENGTH },
    (_, at) => ID_ALPHABET[Number.parseInt(bits.slice(at * 6, at * 6 + 6), 2)],
  ).join("");
}

/** Another uuid for each role and index that a uuid is used in. */
export function mixUuid(uuid: unknown, role: number, index: number): string {
  const bytes = bytesOf(uuid, "mixUuid: not a uuid");
  let state = 0x9e3779b9 ^ Math.imul(role + 1, 0x85ebca6b) ^ Math.imul(index + 1, 0xc2b2ae35);
  const digits = bytes.map((byte) => {
    state ^= state << 13;
    state ^= state >>> 17;
    state ^= state << 5;
    return (byte ^ (state & 255)).toString(16).padStart(2, "0");
  });
  return digits.join("").replace(/^(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-");
}

/**
 * The folder in which a row lay, which its settings call a project; "" for none. What is no id of a folder counts as
 * none: such a row must not keep all others from being imported.
 */
export const folderKeyOf = (settings: unknown): string =>
  (isObject(settings) && uuidOf(settings.projectId)) || "";

export interface SourceIdentity {
  projectId: string;
  sourceKey: string;
  folderId: string | null;
}

/** The project of the nth twenty rows of a folder, or of those that lie in none. */
export function sourceGroupIdentity(groupKey: string, chunk: number, userId: string): SourceIdentity {
  const [kind, owner] = groupKey ? (["folder", groupKey] as const) : (["drafts", userId] as const);
  return {
    projectId: projectIdForSource(mixUuid(owner, ROLES[kind], chunk)),
    sourceKey: `${kind}:${owner.toLowerCase()}:${chunk}`,
    folderId: groupKey || null,
  };
}

export interface ImportGroupChunk<Plan> extends SourceIdentity {
  chunk: number;
  members: Plan[];
  /** The place of each member within the chunk. */
  slots: number[];
}

/** Cuts the rows of a group into projects. Those that can't be imported yet keep their places. */
export function groupImportChunks<Plan>(
  groupKey: string,
  entries: readonly { eligible: Plan | null }[],
  userId: string,
): ImportGroupChunk<Plan>[] {
  return Array.from({ length: Math.ceil(entries.length / IMPORT_CHUNK_SIZE) }, (_, chunk) => {
    const start = chunk * IMPORT_CHUNK_SIZE;
    const placed = entries
      .slice(start, start + IMPORT_CHUNK_SIZE)
      .flatMap(({ eligible }, slot) => (eligible === null ? [] : [{ eligible, slot }]));
    return {
      ...sourceGroupIdentity(groupKey, chunk, userId),
      chunk,
      members: placed.map(({ eligible }) => eligible),
      slots: placed.map(({ slot }) => slot),
    };
  });
}

const isSlot = (slot: number) => Number.isInteger(slot) && slot >= 0 && slot < IMPORT_CHUNK_SIZE;
const SLOTS_PREFIX = "slots:";

export const encodeSlots = (slots: Iterable<number>): string =>
  SLOTS_PREFIX + [...slots].sort((a, b) => a - b).join();

/** Null for what no import has written. */
export function parseSlots(text: unknown): Set<number> | null {
  if (typeof text !== "string" || !text.startsWith(SLOTS_PREFIX)) return null;
  const listed = text.slice(SLOTS_PREFIX.length);
  const parts = listed ? listed.split(",") : [];
  if (!parts.every((part) => /^\d+$/.test(part) && isSlot(Number(part)))) return null;
  return new Set(parts.map(Number));
}

/** What the source keys of all later projects of a chunk begin with. */
export const latePrefix = (sourceKey: string): string => `late:${sourceKey}:`;

/** The project for rows of a chunk that could be imported only after its first project was made. */
export function lateIdentity(
  { chunk, sourceKey }: Pick<ImportGroupChunk<unknown>, "chunk" | "sourceKey">,
  groupKey: string,
  userId: string,
  slots: readonly number[],
): Pick<SourceIdentity, "projectId" | "sourceKey"> {
  if (!slots.length) throw new Error("lateIdentity: no slots");
  let mask = 0;
  for (const slot of slots) {
    if (!isSlot(slot)) throw new Error(`lateIdentity: bad slot ${slot}`);
    mask |= 1 << slot;
  }
  const index = chunk * 2 ** IMPORT_CHUNK_SIZE + mask;
  return {
    projectId: projectIdForSource(mixUuid(groupKey || userId, ROLES.late, index)),
    sourceKey: latePrefix(sourceKey) + encodeSlots(slots),
  };
}

export function importGroupName(
  { chunk, folderId }: Pick<ImportGroupChunk<unknown>, "chunk" | "folderId">,
  folderName?: string | null,
): string {
  const named = hasText(folderName) ? folderName.trim() : "Imported project";
  const name = folderId === null ? "Saved templates" : named;
  return chunk ? `${name} ${chunk + 1}` : name;
}

/** The name of a chunk's later projects. */
export const moreName = (name: string, round: number): string =>
  round > 1 ? `${name} (more ${round})` : `${name} (more)`;
