import { isTakeId, openTakeDirectory, readJson, takeDirectory, takeFiles, writeFile } from "./directory";
import { activeTakes } from "./locks";

/** What is known of a recording besides its picture. */
export interface TakeRecord {
  version: 1;
  id: string;
  /** The account that made it. */
  ownerId: string;
  name: string;
  recordedAt: number;
  durationMs: number;
  /** The film begins so much before the recording. */
  leadMs?: number;
  width: number;
  height: number;
  hasAudio: boolean;
  mimeType: string;
  /** False while it is recorded, and after a crash. */
  complete: boolean;
  captureStorage?: "chunks-v1";
  /** The film doesn't show the pointer, which has a track of its own. */
  pointerApart?: true;
  recoveredAt?: number;
  /** It has not reached a project yet. */
  awaitingStudio?: true;
  /** The project into which it was put last; it may not have arrived. */
  projectId?: string;
  /** It has, but its camera's film stayed here. */
  lacksCamera?: true;
  /** All of it has, and its files are about to go. */
  delivered?: true;
  frameRate?: number | null;
  /** Some tab works on it; never stored. */
  active?: boolean;
}

export async function writeTakeRecord({ active: _, ...record }: TakeRecord): Promise<void> {
  const directory = await takeDirectory();
  await writeFile(directory, takeFiles.record(record.id), JSON.stringify({ ...record, version: 1 }));
}

const numberOf = (value: unknown) => (typeof value === "number" && Number.isFinite(value) ? value : 0);
const textOr = (value: unknown, fallback: string) => (typeof value === "string" && value ? value : fallback);

function readRecord(stored: unknown, fileName: string): TakeRecord | null {
  const fields = (stored && typeof stored === "object" ? stored : {}) as Record<string, unknown>;
  const { id } = fields;
  if (!isTakeId(id) || fileName !== takeFiles.record(id)) return null;
  return {
    version: 1,
    id,
    ownerId: textOr(fields.ownerId, ""),
    name: textOr(fields.name, "Recording"),
    recordedAt: numberOf(fields.recordedAt),
    durationMs: numberOf(fields.durationMs),
    ...(numberOf(fields.leadMs) > 0 && { leadMs: numberOf(fields.leadMs) }),
    width: numberOf(fields.width),
    height: numberOf(fields.height),
    hasAudio: fields.hasAudio === true,
    mimeType: textOr(fields.mimeType, "video/webm"),
    complete: fields.complete === true,
    ...(fields.captureStorage === "chunks-v1" && { captureStorage: "chunks-v1" }),
    ...(numberOf(fields.recoveredAt) > 0 && { recoveredAt: numberOf(fields.recoveredAt) }),
    ...(fields.awaitingStudio === true && { awaitingStudio: true }),
    ...(typeof fields.projectId === "string" && { projectId: fields.projectId }),
    ...(fields.lacksCamera === true && { lacksCamera: true }),
    ...(fields.pointerApart === true && { pointerApart: true }),
    ...(fields.delivered === true && { delivered: true }),
  };
}

/** The newest first. A record that can't be read is left out. */
export async function listTakes(ownerId?: string): Promise<TakeRecord[]> {
  const directory = await openTakeDirectory();
  if (!directory) return [];
  const active = await activeTakes();
  const takes: TakeRecord[] = [];
  for await (const name of directory.keys()) {
    if (!name.endsWith(".take.json")) continue;
    const record = readRecord(await readJson(directory, name), name);
    if (!record || (ownerId !== undefined && (!record.ownerId || record.ownerId !== ownerId))) continue;
    takes.push({ ...record, active: active.has(record.id) });
  }
  return takes.sort((a, b) => b.recordedAt - a.recordedAt);
}
