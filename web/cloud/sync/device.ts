import type { AssetRecord } from "@document/sources";
import {
  asInRoom,
  checkpointEntityJournal,
  countProjectContents,
  type DocumentAsset,
  type DocumentSnapshot,
  editsIn,
  exportProjectDocument,
  getProjectEntry,
  getProjectName,
  getSyncState,
  importProjectDocument,
  isAllShared,
  isOwnWork,
  keepLocalBackup,
  lastLocalEditTime,
  listMediaOfProject,
  listRemoteMappings,
  markThumbnailInCloud,
  noteSavedVersion,
  openBaseDatabase,
  type ProjectDocument,
  parseProjectDocument,
  putRemoteMappings,
  readWithOwnChanges,
  snapshotProjectDocument,
  TEXT_ASSETS,
  updateSyncState,
} from "@document/store";
import {
  type CloudSave,
  decodeDocumentBody,
  encodeDocumentBody,
  fetchCloudHead,
  fetchVersionBody,
  keepCloudBase,
  listPresentMedia,
  pullProjectMedia,
  StudioApiError,
  saveCloudProject,
  saveCloudThumbnail,
} from "@service/studio";
import type { ProjectCopies } from "./copies";
import { learnFilePlace } from "./files";

/** The last version that both sides had, kept so that merging needs no second download. */
async function keepVersion(projectId: string, version: number, sha256: string, body: Uint8Array) {
  await (await openBaseDatabase())
    .put("bases", { projectId, version, sha256, body })
    .catch((error) => console.warn("[velk/cloud] could not keep the saved version", error));
}

/** Gives the account the picture by which other devices show the project, when it is a new one. */
export async function savePicture(projectId: string, userId: string): Promise<void> {
  const entry = await getProjectEntry(projectId);
  if (!entry?.thumbnail || !entry.velkThumbnailAt || entry.velkThumbnailCloudAt) return;
  const cloudTime = await saveCloudThumbnail(projectId, entry.thumbnail, userId).catch((error) => {
    // Whoever only looks at a team's project keeps the picture for themselves.
    if (error instanceof StudioApiError && error.kind === "locked") return entry.velkThumbnailAt!;
    throw error;
  });
  await markThumbnailInCloud(projectId, entry.velkThumbnailAt, cloudTime);
  // Whoever looks for an older version tells it by what it looked like.
  const version = (await getSyncState(projectId))?.syncedVersion;
  if (version) await noteSavedVersion({ projectId, version, picture: entry.thumbnail }).catch(() => {});
}

/** Keeps a copy that is about to be replaced; false when it could not be kept. */
export async function backUpLocalCopy(
  { document, json, sha256 }: DocumentSnapshot,
  reason: "merge" | "restore",
  /** The copy that is about to be put back stays, however old it is. */
  spared?: string,
) {
  const backup = {
    projectId: document.projectId,
    takenAt: new Date().toISOString(),
    reason,
    body: await encodeDocumentBody(json),
    sha256,
    entities: document.entities.length,
    layers: countProjectContents(document).layers,
    picture: (await getProjectEntry(document.projectId).catch(() => null))?.thumbnail,
  };
  return keepLocalBackup(backup, spared);
}

/** A project that no list of this device has yet, and what the account learns of it with its first version. */
export interface NewProject extends Pick<CloudSave, "name" | "provisional" | "provenance"> {
  assets: ReadonlyMap<string, AssetRecord>;
}

interface CopyOptions {
  signal?: AbortSignal;
  /** How long the account may send nothing while it is asked for a version. */
  patienceMs?: number;
  made?: NewProject;
  /** The person has left the project: their last changes go to the account also while a teammate edits it. */
  isLeft?: boolean;
  /** Whether the project is open and goes with its room: then the account gets what all there have. */
  isInRoom?(): boolean;
}

/** A program whose file was damaged here stays in the account, from where it comes back to this device. */
async function withSavedTexts(
  copy: DocumentSnapshot,
  readSaved: () => Promise<ProjectDocument | null>,
): Promise<DocumentSnapshot> {
  const isLost = ({ record, gap }: DocumentAsset) =>
    TEXT_ASSETS.has(record.type) && gap?.reason === "unreadable";
  if (!copy.document.assets.some(isLost)) return copy;
  const saved = new Map((await readSaved())?.assets.map((asset) => [asset.record.id, asset]));
  const assets = copy.document.assets.map((asset) => {
    const { record, inline } = (isLost(asset) && saved.get(asset.record.id)) || {};
    return inline && record?.hash === asset.record.hash ? { record: asset.record, inline } : asset;
  });
  return snapshotProjectDocument({ ...copy.document, assets });
}

/** A project on this device and in the account of the person who is signed in. */
export function copiesOfProject(
  projectId: string,
  userId: string,
  { signal, patienceMs, made, isLeft, isInRoom }: CopyOptions = {},
): ProjectCopies {
  let readAt = 0;
  const copies: ProjectCopies = {
    async readLocal() {
      readAt = Date.now();
      const [assets, remotes, state] = await Promise.all([
        made?.assets ?? listMediaOfProject(projectId),
        listPresentMedia(projectId, userId, signal),
        getSyncState(projectId),
      ]);
      const { refusedFiles, syncedVersion = 0 } = state ?? {};
      const read = await readWithOwnChanges(projectId, () =>
        exportProjectDocument({ projectId, assets: [...assets.values()], remotes, refusedFiles }),
      );
      let { copy, own } = read;
      const isShared = isInRoom?.() && own.seq !== undefined;
      const isBehind = isShared && editsIn(own).length > 0;
      if (isShared) {
        if (own.rows.some(({ isInEdits }) => isInEdits))
          copy = await snapshotProjectDocument(asInRoom(copy.document, own));
        own = { ...own, rows: own.rows.filter((row) => !row.ops && isOwnWork(row)) };
      }
      const readSaved = async () =>
        syncedVersion > 0 ? copies.fetchVersion(syncedVersion).catch(() => null) : null;
      return { ...(await withSavedTexts(copy, readSaved)), own, ...(isBehind && { isBehind }) };
    },
    readState: () => getSyncState(projectId),
    updateState: (change) => updateSyncState(projectId, { ...change, userId }),
    readEditTime: () => lastLocalEditTime(projectId),
    fetchHead: () =>
      fetchCloudHead(projectId, signal ?? (patienceMs ? AbortSignal.timeout(patienceMs) : undefined)),
    async fetchVersion(version, sha256) {
      const kept = await (await openBaseDatabase()).get("bases", projectId);
      // After a restored backup the account may have another version under the same number.
      const isSame = kept?.version === version && (!sha256 || !kept.sha256 || kept.sha256 === sha256);
      const isKept = isSame && typeof kept.body !== "string";
      const body = isKept
        ? (kept.body as Uint8Array)
        : await fetchVersionBody(projectId, version, signal, patienceMs);
      const document = await parseProjectDocument(await decodeDocumentBody(body));
      if (document.projectId !== projectId) throw new Error("The saved version belongs to another project.");
      const isNewer = version > (kept?.version ?? 0) || (version === kept?.version && !isSame);
      if (isNewer) await keepVersion(projectId, version, sha256 ?? "", body);
      return document;
    },
    tellBase: (version, sha256, own) =>
      keepCloudBase(projectId, { version, sha256, upTo: own?.seq, sent: own && editsIn(own) }, signal),
    async save({ document, json, sha256, own }, baseVersion) {
      const savedAt = readAt;
      // What was too large for the room travels this way.
      const upTo = own && (isInRoom?.() || isAllShared(own)) ? own.seq : undefined;
      const letters = (upTo !== undefined && own?.letters) || [];
      const told = letters.length > 0 ? `${json.slice(0, -1)},"letters":${JSON.stringify(letters)}}` : json;
      const body = await encodeDocumentBody(told);
      // Later on another device may have renamed it.
      const name = baseVersion === 0 ? (made?.name ?? (await getProjectName(projectId))) : "";
      const { provisional, provenance } = made ?? {};
      const origin = { provisional, provenance, isLeft, ownerId: userId };
      const save = { ...origin, upTo, id: projectId, baseVersion, sha256, name, body, signal };
      const { project } = await saveCloudProject(save);
      await keepVersion(projectId, project.version, sha256, body);
      await noteSavedVersion({ projectId, version: project.version, isOwn: true }).catch(() => {});
      await checkpointEntityJournal(projectId, document.entities, savedAt);
      return project;
    },
    async learnFiles({ entities, assets }, at = readAt) {
      await checkpointEntityJournal(projectId, entities, at);
      const [local, known] = await Promise.all([
        listMediaOfProject(projectId),
        listRemoteMappings(projectId),
      ]);
      for (const { record, remote } of assets) {
        const here = local.get(record.id);
        const isNews = known.get(record.id)?.sourceHash !== record.hash;
        if (remote && isNews && here?.hash === record.hash) await learnFilePlace(projectId, here, remote);
      }
    },
    async install(document, lost, theirs) {
      // What is merged lives on in the result.
      if (lost) await backUpLocalCopy(lost, "merge");
      const [localAssets, mappings] = await Promise.all([
        listMediaOfProject(projectId),
        listRemoteMappings(projectId),
      ]);
      const media = await pullProjectMedia({ document, localAssets, mappings, signal, downloadLater: true });
      const assets = document.assets.map((asset) => ({ ...asset, gap: media.gaps.get(asset.record.id) }));
      await importProjectDocument(projectId, { ...document, assets }, media.handles, theirs);
      // A picture that the account doesn't have shows the copy from before, and no longer gets there.
      const { velkThumbnailAt: at, velkThumbnailCloudAt } = (await getProjectEntry(projectId)) ?? {};
      if (at && !velkThumbnailCloudAt) await markThumbnailInCloud(projectId, at, at);
      await putRemoteMappings(media.remotes);
    },
  };
  return copies;
}
