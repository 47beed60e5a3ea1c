import type { LiveAssetValue, LiveEditOp } from "@contracts/live-room";
import type { JournalCheckpoint } from "@document/store";
import type { MergeNews } from "../merge";

/** The project's media, folders and fonts, as the engine sends and receives them. */
export interface LiveAssets {
  /** What may travel just now, by id. Null until all files have been looked at once. */
  readonly values: ReadonlyMap<string, LiveAssetValue> | null;
  /** Puts a teammate's file, folder or font in place, or removes it with null. Never rejects. */
  apply(id: string, value: LiveAssetValue | null): Promise<void>;
}

/** What the engine of live edits finds around it: the room's socket, and the project's media. */
export interface LiveEditsHost {
  send(id: string, ops: readonly LiveEditOp[]): void;
  /** Asks for all edits after this one; undefined for a copy that was never in the room. */
  askSync(from: number | undefined): void;
  /** A version that the account has. */
  readVersion(version: number): Promise<JournalCheckpoint>;
  /** Whether frames reach the room. */
  connected(): boolean;
  /** Whether the person may change the project, so that the room passes their edits on. */
  canSend(): boolean;
  /** Entities whose template program teammates have changed. */
  onApplied(changedMounts: ReadonlySet<number>): void;
  /** What the person did without the others, or in the same moment, was put together with what these did. */
  onMerged(news: MergeNews): void;
  /** This copy is in step with the room, or carries on without it when `ok` is false. */
  onSynced(ok: boolean): void;
  readonly assets: LiveAssets;
}

/**
 * The engine as the session in the room uses it. The session makes it once the room has said that edits travel live, and has
 * it ask for what it lacks each time it comes in.
 */
export interface LiveEdits {
  /** `ago` says of an edit from before this copy came in how old it is, in milliseconds. */
  receive(id: string, ops: readonly LiveEditOp[], seq: number, ago?: number): void;
  beginSync(): void;
  /** `age` says how old the copy is in milliseconds, where it has more than that version. */
  syncFrom(version: number, seq: number, age?: number): void;
  syncNone(seq: number): void;
  readonly syncing: boolean;
  /** Whether this copy has something that was too large for the others. */
  readonly hasUntold: boolean;
  flush(): void;
  /** Settles when all that the person did has its place in the room, or can't get there soon. */
  settle(): Promise<void>;
  disconnected(): void;
  /** The media were looked at for the first time. */
  assetsReady(): void;
  assetsChanged(): void;
  /** Changes the world as a teammate would: no step to undo, and nothing to send. */
  applyQuietly<T>(change: () => T): T;
  stop(): void;
}
