/*
 * Gets a file handle on this device for each asset of a document: from inline text, an unchanged
 * local file, a download, or else a local copy of the same content. Addresses for keys that aren't
 * public are signed once up front, then the jobs run under limits on count and bytes. What can't
 * be had becomes an empty file with a gap, while an abort or an error in storing ends the whole
 * pull. The mappings it returns hold the values that the reuse check compares.
 */
import { type AssetRecord, readAssetFile } from "@document/sources";
import type { DocumentAsset, ProjectDocument, RemoteMapping } from "@document/store";
import { storeAssetFile } from "@picture/media/import/files";
import { downloadMediaFile } from "./download";
import { PUBLIC_KEYS } from "./media-upload";
import { signMediaUrls } from "./uploads";

const PULL_MAX_PARALLEL = 6;
const PULL_MAX_BYTES_IN_FLIGHT = 256 * 2 ** 20;

export interface PullProgress {
  done: number;
  total: number;
  /** The file that is being handled. */
  label: string;
  /** Files that were on this device already. */
  reused: number;
  bytes?: { received: number; total: number | null };
}

export interface PulledMedia {
  /** By asset. A file that could not be had is empty and has a gap. */
  handles: Map<string, AssetRecord["handle"]>;
  gaps: Map<string, { reason: string }>;
  remotes: RemoteMapping[];
}

type ReuseRefusal =
  | "no-prior-record"
  | "no-mapping"
  | "sequence"
  | "different-key"
  | "cloud-size-moved"
  | "source-hash"
  | "unreadable"
  | "empty"
  | "file-size"
  | "file-mtime";

/** This device's file when it surely is the one in the cloud, else why not. */
export async function checkLocalMediaReuse(
  local: AssetRecord | undefined,
  mapping: RemoteMapping | undefined,
  remote: NonNullable<DocumentAsset["remote"]>,
  record: Pick<AssetRecord, "type" | "hash">,
): Promise<{ file: File; refused?: undefined } | { file?: undefined; refused: ReuseRefusal }> {
  // The records are compared before the disk is touched, so the file is read only when they agree.
  // The first mismatch is the reason given.
  if (!local) return { refused: "no-prior-record" };
  if (!mapping) return { refused: "no-mapping" };
  if (local.type === "SEQUENCE" || record.type === "SEQUENCE") return { refused: "sequence" };
  if (mapping.key !== remote.key) return { refused: "different-key" };
  if (mapping.cloudBytes !== undefined && mapping.cloudBytes !== remote.bytes) {
    return { refused: "cloud-size-moved" };
  }
  if (mapping.sourceHash !== record.hash || local.hash !== record.hash) return { refused: "source-hash" };
  const file = await readAssetFile(local).catch(() => null);
  if (!file) return { refused: "unreadable" };
  if (file.size === 0) return { refused: "empty" };
  if (file.size !== mapping.bytes) return { refused: "file-size" };
  // Size and modification time stand in for the content, which isn't hashed again: a file touched
  // since the mapping was made is refused even if its bytes are the same.
  return file.lastModified === mapping.sourceModified ? { file } : { refused: "file-mtime" };
}

/** A file of the same content under another cloud key, which serves when the cloud's own can't be had. */
async function findLocalCopy(local: AssetRecord | undefined, record: DocumentAsset["record"]) {
  if (!local || local.hash !== record.hash || local.type === "SEQUENCE") return null;
  const file = await readAssetFile(local).catch(() => null);
  // A record without a size, or with 0, is matched by its hash alone.
  return file && file.size > 0 && (!record.size || file.size === record.size) ? file : null;
}

/** Ids come from foreign documents and become parts of file names. */
const safeId = (id: string) => id.replace(/[^\w-]/g, "_").slice(0, 64);
/**
 * A handle may stay only if its name starts with project and asset, as `p1-a7-` for asset a7 of
 * project p1. An id that `safeId` would change never qualifies, so its content is stored anew.
 */
const isFileFor = (projectId: string, id: string, handle: AssetRecord["handle"]) =>
  safeId(id) === id &&
  handle instanceof FileSystemFileHandle &&
  handle.name.startsWith(`${projectId}-${id}-`);

/** Runs the jobs in their order, a few at a time, and no more bytes at once than fit; one that is larger runs alone. */
async function runBounded(jobs: { weight: number; run: () => Promise<void> }[], stop: AbortController) {
  const running = new Set<Promise<void>>();
  let inFlight = 0;
  let failure: { error: unknown } | undefined;
  for (const { weight, run } of jobs) {
    // With 200 MiB in flight a job of 100 MiB waits, as 300 exceeds 256. A job of 300 MiB waits
    // until nothing runs, and then the size no longer holds it back.
    while (
      running.size >= PULL_MAX_PARALLEL ||
      (running.size > 0 && inFlight + weight > PULL_MAX_BYTES_IN_FLIGHT)
    ) {
      await Promise.race(running);
    }
    // Looked at after the wait, since a job may have failed meanwhile; the jobs left over are then
    // not started.
    if (failure || stop.signal.aborted) break;
    inFlight += weight;
    // This promise doesn't reject, so neither the race above nor the final wait throws early.
    const job: Promise<void> = run()
      .catch((error) => {
        // The first error is kept, because the abort makes other jobs fail in turn and their
        // errors would hide the cause.
        failure ??= { error };
        stop.abort(error);
      })
      .finally(() => {
        inFlight -= weight;
        running.delete(job);
      });
    running.add(job);
  }
  // Jobs already begun are waited for even after a failure, so none still writes files when the
  // caller hears of it.
  await Promise.all(running);
  if (failure) throw failure.error;
}

/**
 * Brings every media file of a document to this device, before the document is imported. Files that are here already
 * and unchanged are kept.
 */
export async function pullProjectMedia({
  document,
  onProgress = () => {},
  signal,
  localAssets,
  mappings,
  stallMs,
  downloadLater = false,
}: {
  document: Pick<ProjectDocument, "projectId" | "assets">;
  onProgress?: (progress: PullProgress) => void;
  signal?: AbortSignal;
  localAssets: ReadonlyMap<string, AssetRecord>;
  mappings: ReadonlyMap<string, RemoteMapping>;
  stallMs?: number;
  /** Leaves empty files, with the gap "pending", where the content has yet to come from the cloud. */
  downloadLater?: boolean;
}): Promise<PulledMedia> {
  const { projectId, assets } = document;
  const stop = new AbortController();
  const onAbort = () => stop.abort(signal?.reason);
  signal?.addEventListener("abort", onAbort, { once: true });
  // A signal aborted before the listener was added fires no event.
  if (signal?.aborted) onAbort();
  const keys = assets.flatMap(({ remote }) =>
    remote && !downloadLater && !remote.key.startsWith(PUBLIC_KEYS) ? [remote.key] : [],
  );
  const progress = { done: 0, total: assets.length, reused: 0 };
  const refusals = new Map<ReuseRefusal, number>();

  try {
    // If signing fails the map is empty, and each file that needs an address gets a gap of its own
    // unless a local copy serves.
    const urls =
      keys.length > 0
        ? await signMediaUrls([...new Set(keys)], { signal: stop.signal }).catch(
            () => new Map<string, string>(),
          )
        : new Map<string, string>();

    const pull = async ({ record, remote, inline, gap: knownGap }: DocumentAsset) => {
      const label = record.name;
      onProgress({ ...progress, label });
      const local = localAssets.get(record.id);
      let gap = knownGap;
      let content: Blob | null = inline ? new Blob([inline.text], { type: record.mimeType }) : null;
      let isLocal = false;
      const keepLocal = (file: File) => {
        content = file;
        isLocal = true;
        gap = undefined;
        progress.reused++;
      };
      if (inline) gap = undefined;
      else if (remote) {
        const { file, refused } = await checkLocalMediaReuse(local, mappings.get(record.id), remote, record);
        if (refused) refusals.set(refused, (refusals.get(refused) ?? 0) + 1);
        if (file) keepLocal(file);
        else if (downloadLater) gap = { reason: "pending" };
        else {
          try {
            const url = remote.key.startsWith(PUBLIC_KEYS) ? remote.url : urls.get(remote.key);
            if (!url) throw new Error("not authorised for this media key");
            const onBytes = (received: number, total: number | null) =>
              onProgress({ ...progress, label, bytes: { received, total: total ?? remote.bytes ?? null } });
            content = await downloadMediaFile(url, stop.signal, onBytes, stallMs);
            gap = undefined;
          } catch (error) {
            // An abort has to end the pull; without this line it would count as one failed file.
            stop.signal.throwIfAborted();
            console.warn("[velk/pull]", record.id, "could not be downloaded:", error);
            gap = { reason: "download_failed" };
          }
        }
      }
      if (!content && record.type !== "SEQUENCE") {
        // Also reached after a failed or postponed download: the same content under another key
        // still closes the gap.
        const copy = await findLocalCopy(local, record);
        if (copy) keepLocal(copy);
      }
      stop.signal.throwIfAborted();
      // A local file stays in place if it is this project's own, and is otherwise stored for it.
      // Without content an empty file is stored, so the asset has a handle all the same.
      const handle =
        isLocal && local && isFileFor(projectId, record.id, local.handle)
          ? local.handle
          : (
              await storeAssetFile(
                projectId,
                safeId(record.id),
                record.mimeType,
                content ?? new Blob([], { type: record.mimeType }),
              )
            ).handle;
      // Read from the file as it now stands, for `checkLocalMediaReuse` to compare with. After a
      // gap the size is 0, and such a file is refused there as empty.
      const { size: bytes, lastModified: sourceModified } = await handle.getFile();
      const mapping: RemoteMapping | null = remote
        ? {
            projectId,
            assetId: record.id,
            url: remote.url,
            key: remote.key,
            sourceHash: record.hash,
            ...(remote.bytes !== undefined && { cloudBytes: remote.bytes }),
            bytes,
            sourceModified,
          }
        : null;
      progress.done++;
      onProgress({ ...progress, label });
      return { id: record.id, handle, mapping, gap };
    };

    // Filled by position, so the results follow the document's order though jobs finish in any
    // order.
    const results: (Awaited<ReturnType<typeof pull>> | undefined)[] = [];
    const jobs = assets.map((entry, at) => ({
      weight: entry.remote && !entry.inline ? (entry.remote.bytes ?? 0) : 0,
      run: async () => {
        results[at] = await pull(entry);
      },
    }));
    await runBounded(jobs, stop);
    // An abort while no job is running lets `runBounded` end without an error; this keeps a
    // partial result from being returned.
    if (signal?.aborted) throw new DOMException("Aborted", "AbortError");

    const found = results.flatMap((result) => result ?? []);
    const remotes = found.flatMap(({ mapping }) => mapping ?? []);
    if (remotes.length > 0) logReuse(projectId, progress.reused, remotes.length, refusals);
    return {
      handles: new Map(found.map(({ id, handle }) => [id, handle])),
      gaps: new Map(found.flatMap(({ id, gap }) => (gap ? [[id, gap] as const] : []))),
      remotes,
    };
  } finally {
    signal?.removeEventListener("abort", onAbort);
  }
}

function logReuse(projectId: string, reused: number, total: number, refusals: Map<ReuseRefusal, number>) {
  const reasons = [...refusals].map(([reason, count]) => `${reason} ${count}`).join(", ");
  const rest = reasons ? `; downloaded ${total - reused} (${reasons})` : "";
  console.info(
    `[velk/pull] ${projectId}: kept ${reused} of ${total} media files already on this device${rest}`,
  );
}
