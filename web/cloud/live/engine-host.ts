import type { LiveAssetValue, LiveEditOp, SyncPart } from "@contracts/live-room";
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
  askSync(skip: readonly string[]): void;
  /** Whether frames reach the room. */
  connected(): boolean;
  /** Whether nobody else is in the room: what is sent then, nobody has. */
  isAlone(): boolean;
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
 * The engine as the session in the room uses it. The session makes it once the room has said that edits travel live, and
 * goes through `setSid`, `beginSync` when others are there, and `connected`, in this order, each time it comes in.
 */
export interface LiveEdits {
  /** The own session, which is a new one after each connection, and the room's number. */
  setSid(sid: string, room: number): void;
  receive(sid: string, id: string, ops: readonly LiveEditOp[], seq: number): void;
  beginSync(): void;
  syncFrom(sid: string): void;
  peerLeft(sid: string): void;
  receiveSync(part: { sid: string } & SyncPart): void;
  syncNone(): void;
  readonly syncing: boolean;
  /** Whether this copy has something that was too large for the others. */
  readonly hasUntold: boolean;
  /** The account has all that this copy had shortly before `at`, in milliseconds. */
  noteSaved(version: number, at: number): void;
  /** The whole project for somebody who has just come. */
  answerSync(): SyncPart[];
  flush(): void;
  sweep(): void;
  connected(): void;
  disconnected(): void;
  /** The media were looked at for the first time. */
  assetsReady(): void;
  assetsChanged(): void;
  /** Changes the world as a teammate would: no step to undo, and nothing to send. */
  applyQuietly<T>(change: () => T): T;
  stop(): void;
}
