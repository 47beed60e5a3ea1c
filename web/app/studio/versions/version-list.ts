import {
  countProjectContents,
  type LocalBackup,
  listLocalBackups,
  listSavedVersions,
  parseProjectDocument,
} from "@document/store";
import { type CloudVersion, decodeDocumentBody, listCloudVersions } from "@service/studio";
import { type Accessor, createResource } from "solid-js";

export interface Version extends CloudVersion {
  isFromHere: boolean;
  picture?: Blob;
}

interface VersionList {
  /** Null when the account can't be reached. */
  versions: Version[] | null;
  hasMore: boolean;
}

async function readVersions(projectId: string, before?: number): Promise<VersionList> {
  const [list, saved] = await Promise.all([
    listCloudVersions(projectId, { before }).catch(() => null),
    listSavedVersions(projectId).catch(() => new Map()),
  ]);
  const versions = list?.versions.map((version) => ({
    ...version,
    isFromHere: saved.get(version.version)?.isOwn === true,
    picture: saved.get(version.version)?.picture,
  }));
  return { versions: versions ?? null, hasMore: list?.hasMore ?? false };
}

/** Copies from before layers were counted as people do tell it by what is in them. */
async function countLayers({ layers, body }: LocalBackup): Promise<number> {
  if (layers !== undefined) return layers;
  const text = typeof body === "string" ? body : await decodeDocumentBody(body);
  return countProjectContents(await parseProjectDocument(text)).layers;
}

async function readBackups(projectId: string): Promise<(LocalBackup & { layers: number })[]> {
  const backups = await listLocalBackups(projectId).catch((): LocalBackup[] => []);
  return Promise.all(
    backups.map(async (backup) => ({
      ...backup,
      layers: await countLayers(backup).catch(() => backup.entities),
    })),
  );
}

/** What the account and this device have kept of a project, read anew each time that somebody looks at it. */
export function createProjectVersions(projectId: string, isOpen: Accessor<boolean>) {
  const nothing: VersionList = { versions: [], hasMore: false };
  // Without a first value the whole editor would wait for them.
  const [list, { mutate }] = createResource(isOpen, () => readVersions(projectId), { initialValue: nothing });
  const [backups] = createResource(isOpen, () => readBackups(projectId), { initialValue: [] });
  const versions = () => list.latest.versions ?? [];
  return {
    versions,
    backups: () => backups.latest,
    isLoading: () => list.loading,
    isReachable: () => list.latest.versions !== null,
    hasMore: () => list.latest.hasMore,
    /** False when the account can't be reached. */
    async readOlder(): Promise<boolean> {
      const older = await readVersions(projectId, versions().at(-1)?.version);
      if (older.versions) mutate({ versions: [...versions(), ...older.versions], hasMore: older.hasMore });
      return older.versions !== null;
    },
  };
}

export type ProjectVersions = ReturnType<typeof createProjectVersions>;
