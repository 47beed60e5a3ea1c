import {
  fetchSharedDocument,
  fetchSharedProject,
  noteSharedView,
  noteSharedViewEnded,
  type SharedProject,
  ShareError,
  signSharedMediaUrls,
} from "@cloud/share";
import { fillFiles } from "@cloud/sync";
import { removeReplacedFiles } from "@cloud/upkeep/shared-views";
import {
  type DocumentAsset,
  importProjectDocument,
  listRemoteMappings,
  openProjectDatabase,
  type ProjectDocument,
  parseProjectDocument,
  putRemoteMappings,
} from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { serviceOrigin } from "@service/session";
import { decodeDocumentBody, PUBLIC_KEYS, pullProjectMedia } from "@service/studio";

export interface OpenSharedProject extends SharedProject {
  /** The project on this device that holds the copy. No list shows it. */
  localId: string;
}

const LOCAL_ID_LENGTH = 21;

/** The same link leads to the same copy. */
async function sharedViewLocalId(token: string): Promise<string> {
  const hash = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(`velk-view:${token}`));
  const text = btoa(String.fromCharCode(...new Uint8Array(hash)));
  return text.replace(/\+/g, "-").replace(/\//g, "_").slice(0, LOCAL_ID_LENGTH);
}

/** Open media are read where they lie: a stranger's document must not send this page to any address it likes. */
function withoutForeignAddress(asset: DocumentAsset): DocumentAsset {
  const { remote, ...rest } = asset;
  if (!remote?.key.startsWith(PUBLIC_KEYS)) return asset;
  const isOurs = URL.canParse(remote.url) && new URL(remote.url).origin === new URL(serviceOrigin()).origin;
  return isOurs ? asset : { ...rest, gap: { reason: "download_failed" } };
}

async function install(localId: string, document: ProjectDocument): Promise<void> {
  const database = await openProjectDatabase(localId);
  const [assets, mappings] = await Promise.all([database.getAll("assets"), listRemoteMappings(localId)]);
  const localAssets = new Map(assets.map((asset) => [asset.id, asset]));
  const media = await pullProjectMedia({ document, localAssets, mappings, downloadLater: true });
  const marked = document.assets.map((asset) => ({ ...asset, gap: media.gaps.get(asset.record.id) }));
  await importProjectDocument(localId, { ...document, assets: marked }, media.handles);
  await putRemoteMappings(media.remotes);
}

/**
 * Brings a shared project to this device, as its owner last saved it. Its files come once it is on the screen. Rejects
 * with a `ShareError`.
 */
export async function loadSharedProject(token: string): Promise<OpenSharedProject> {
  const localId = await sharedViewLocalId(token);
  try {
    const [shared, { bytes }] = await Promise.all([fetchSharedProject(token), fetchSharedDocument(token)]);
    const document = await parseProjectDocument(await decodeDocumentBody(bytes));
    // Before there is anything that would have to be given up again.
    noteSharedView(localId);
    const assets = document.assets.map(withoutForeignAddress);
    await install(localId, { ...document, assets, projectId: localId });
    return { ...shared, localId };
  } catch (error) {
    if (error instanceof ShareError) {
      if (error.kind === "not_found") noteSharedViewEnded(localId);
      throw error;
    }
    console.warn("[velk/share] a shared project could not be opened", error);
    throw new ShareError("failed", error instanceof Error ? error.message : "Malformed document");
  }
}

/** Brings the files of the open copy here, and clears away those of the one before. Answers how many can't be had. */
export async function fillSharedMedia(
  world: EditorWorld,
  token: string,
  signal: AbortSignal,
  onProgress: (done: number, total: number) => void = () => {},
): Promise<number> {
  const sign = (keys: string[]) => signSharedMediaUrls(token, keys, signal);
  await fillFiles(world, new Set(), new Map(), onProgress, signal, sign).catch((error) => {
    if (!signal.aborted) console.warn("[velk/share] the files could not be loaded", error);
  });
  const assets = [...world.assets.values()];
  if (!signal.aborted) {
    const names = new Set(assets.map(({ handle }) => handle.name));
    removeReplacedFiles(world.projectId, names, performance.timeOrigin).catch((error) =>
      console.warn("[velk/share] files of an earlier copy stay for now", error),
    );
  }
  return assets.filter(({ velkGap }) => velkGap).length;
}
