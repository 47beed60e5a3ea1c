import { assetsRevision } from "@document/sources";
import type { DocumentSnapshot } from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { roomLink } from "../live/state";
import {
  fillFiles,
  findDamagedFiles,
  noteWaitingFiles,
  type Refusals,
  restoreGeneratedFiles,
  uploadFiles,
} from "./files";
import type { SyncStatus } from "./status";

/** Files that were refused get another chance. */
const REFUSALS_LAST_MS = 10 * 60_000;

interface Listeners {
  onProgress(): void;
  /** When to go on: at once where there is news, later with what could not be moved. */
  onEnd(goOn: "now" | "later" | null): void;
}

export type FileTransfer = ReturnType<typeof createFileTransfer>;

/** Brings a project's files to the account and from there, while the person goes on working and saving. */
export function createFileTransfer(world: EditorWorld, signal: AbortSignal, on: Listeners) {
  const refused: Refusals = new Map();
  let refusedAt = 0;
  /** Generated media that could not be had from where they were made either. */
  const lost = new Set<string>();
  let damaged: Set<string> | undefined;
  let running: Promise<void> | null = null;
  let progress: SyncStatus | null = null;
  let goOn: "now" | "later" | null = null;
  /** Files that the account wouldn't take just now. While somebody else saves without this page they have to wait. */
  let unsent = 0;
  /** How often the account got files of which the document has to tell the other devices. */
  let news = 0;
  /** The state of the media in the document that was exchanged last. */
  let exchanged = "";

  const areRefusalsOld = () => Date.now() - refusedAt > REFUSALS_LAST_MS;
  const stateOfMedia = () => `${assetsRevision(world)} ${news}`;

  const tell = (kind: "uploading" | "loading") => (done: number, total: number, percent?: number) => {
    progress = { kind, done, total, percent };
    on.onProgress();
  };
  async function move(saved: DocumentSnapshot | null) {
    if (saved) {
      const answer = await uploadFiles(world.assets, saved, refused, tell("uploading"), signal);
      unsent = answer.left;
      if (unsent > 0) goOn ??= "later";
      if (answer.hasNews) {
        roomLink().noteUpload();
        news++;
        goOn = "now";
      }
      await noteWaitingFiles(world.assets, saved, refused);
    }
    damaged ??= await findDamagedFiles(world);
    await fillFiles(world, damaged, refused, tell("loading"), signal);
    await restoreGeneratedFiles(world, damaged, lost, signal);
  }
  function begin(saved: DocumentSnapshot | null): void {
    if (running) {
      goOn = "now";
      return;
    }
    goOn = null;
    running = move(saved)
      .catch((error) => {
        goOn ??= "later";
        if (!signal.aborted) console.warn("[velk/cloud] files could not be moved", error);
      })
      .finally(() => {
        running = progress = null;
        if (!signal.aborted) on.onEnd(goOn);
      });
  }

  return {
    /** Brings files that are lacking here. */
    fetch: (): void => begin(null),
    /** To be asked before a document is read that is given to `exchange`. */
    stateOfMedia,
    /** Sends those, too, that a document says to be nowhere else. */
    async exchange(saved: DocumentSnapshot, media: string): Promise<void> {
      if (areRefusalsOld()) {
        refused.clear();
        lost.clear();
        refusedAt = Date.now();
      }
      await noteWaitingFiles(world.assets, saved, refused);
      begin(saved);
      exchanged = media;
    },
    /** Whether there are files that could not be moved, and that nobody is moving now. */
    get areLeft(): boolean {
      return goOn !== null && !running;
    },
    /** Whether a document should be exchanged. */
    get areDue(): boolean {
      if (stateOfMedia() !== exchanged || (refused.size > 0 && areRefusalsOld())) return true;
      return (goOn !== null || unsent > 0) && !running;
    },
    /** Gives a file another chance that was refused. Whether it was. */
    retry(assetId: string): boolean {
      if (!refused.delete(assetId)) return false;
      exchanged = "";
      return true;
    },
    /** The connection is back, which may be all that was lacking. */
    retryDownloads(): void {
      for (const [assetId, reason] of refused) if (reason === "download_failed") this.retry(assetId);
    },
    /** Settles when nothing is on its way. */
    settled: async (): Promise<void> => void (await running),
    /** What becomes of a project that is saved. */
    get status(): SyncStatus {
      if (progress) return progress;
      if (unsent > 0) return { kind: "uploading", done: 0, total: unsent };
      const missing = new Map<string, string>();
      let awaited = 0;
      for (const { id, velkGap } of world.assets.values()) {
        const reason = refused.get(id) ?? velkGap?.reason;
        if (velkGap && roomLink().isAwaited(id)) awaited++;
        else if (reason) missing.set(id, reason);
      }
      if (awaited > 0) return { kind: "loading", done: 0, total: awaited };
      // What is missing is known once it has been looked for.
      if (running && missing.size > 0) return { kind: "loading", done: 0, total: missing.size };
      return { kind: "saved", at: Date.now(), missing };
    },
  };
}
