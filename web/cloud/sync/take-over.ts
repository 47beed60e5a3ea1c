import { keepUndoInTurn } from "@document/clips";
import { restoreProjectFonts } from "@document/fonts";
import { type AssetRecord, markAssetsChanged } from "@document/sources";
import {
  checkpointEntityJournal,
  type DocumentAsset,
  isSameJson,
  listRemoteMappings,
  type ProjectDocument,
  putRemoteMappings,
} from "@document/store";
import {
  activateScene,
  type EditorWorld,
  hasComponent,
  isLayer,
  isLive,
  parentOf,
  saveWorldState,
  stackingOrderOf,
} from "@document/world/core";
import { takeOverRows } from "@document/world/rows";
import { templates } from "@document/world/templates";
import { markFoldersChanged } from "@picture/media/import";
import { refreshAssetMedia, refreshAssetTiming } from "@picture/media/shown";
import { pullProjectMedia } from "@service/studio";
import { type Combination, combineWithCloudHead, type ProjectCopies } from "./copies";
import { backUpLocalCopy } from "./device";
import { takeOverReasons } from "./files";
import { tellMerge, tellReturned } from "./news";

/** The files of media that are new in a document, by asset. */
export type NewMedia = ReadonlyMap<string, Pick<AssetRecord, "handle" | "velkGap">>;

const mediaOf = ({ assets }: ProjectDocument) => new Map(assets.map((asset) => [asset.record.id, asset]));

/** Media that are here already keep their file: only what the person can change of them is taken over. */
function takeOverMedia(world: EditorWorld, before: ProjectDocument, after: ProjectDocument, files: NewMedia) {
  const { queue } = world.store;
  const [known, next] = [mediaOf(before), mediaOf(after)];
  const changed: string[] = [];
  for (const [id, { record }] of next) {
    const here = world.assets.get(id);
    const file = files.get(id);
    if (here && !file && isSameJson(known.get(id)?.record, record)) continue;
    const { handle, velkGap } = file ?? here ?? {};
    // A layer whose media have no file yet shows a placeholder.
    if (!handle) continue;
    world.assets.set(id, { ...(record as AssetRecord), handle, ...(velkGap && { velkGap }) });
    changed.push(id);
  }
  for (const id of known.keys()) if (!next.has(id) && world.assets.delete(id)) changed.push(id);
  for (const id of changed) {
    queue.scheduleMedia(world, "assets", id);
    if (files.has(id)) refreshAssetMedia(world, id);
    else refreshAssetTiming(world, id);
  }
  if (changed.length > 0) markAssetsChanged(world);

  const folders = new Map(after.folders.map((folder) => [folder.id, folder]));
  const ofFolders = new Set<string>();
  for (const [id, folder] of folders) {
    if (isSameJson(world.folders.get(id), folder)) continue;
    world.folders.set(id, folder);
    ofFolders.add(id);
  }
  for (const { id } of before.folders) if (!folders.has(id) && world.folders.delete(id)) ofFolders.add(id);
  for (const id of ofFolders) queue.scheduleMedia(world, "folders", id);
  if (ofFolders.size > 0) markFoldersChanged(world);

  const fonts = after.fonts.filter((font) => !before.fonts.some((one) => isSameJson(one, font)));
  restoreProjectFonts(world, fonts);
  for (const { source } of fonts) queue.scheduleMedia(world, "fonts", source);
}

/**
 * Changes the open project into what `after` says, which was made of `before`, its own state. The person's steps can
 * still be undone, and the view, the playhead and the selection stay as they are. Answers the names of layers that were
 * deleted here and are back.
 */
export function applyMergedDocument(
  world: EditorWorld,
  before: ProjectDocument,
  after: ProjectDocument,
  files: NewMedia,
): string[] {
  takeOverMedia(world, before, after, files);
  const returned = new Set(takeOverRows(world, before.entities, after.entities));
  keepUndoInTurn(world);
  if (before.world.background !== after.world.background) {
    world.background = after.world.background;
    saveWorldState(world);
  }
  const { Scene, Name } = world.components;
  const { scene } = world.selection;
  if (scene !== null && !isLive(world, scene)) {
    activateScene(world, stackingOrderOf(world, null).find((eid) => hasComponent(world, eid, Scene)) ?? null);
  }
  const tops = [...returned].filter((eid) => isLayer(world, eid) && !returned.has(parentOf(world, eid) ?? 0));
  return tops.flatMap((eid) => Name[eid] || []);
}

/** Brings the files of media that are new in a combination, as far as they needn't be downloaded. */
export async function readyNewMedia(
  world: EditorWorld,
  { local, next }: Combination,
  signal: AbortSignal,
): Promise<NewMedia> {
  const { projectId } = world;
  const known = mediaOf(local.document);
  const isNew = ({ record }: DocumentAsset) => {
    const here = known.get(record.id)?.record;
    return !here || here.hash !== record.hash;
  };
  const assets = next.document.assets.filter(isNew);
  if (assets.length === 0) return new Map();
  const { handles, gaps, remotes } = await pullProjectMedia({
    document: { projectId, assets },
    localAssets: world.assets,
    mappings: await listRemoteMappings(projectId),
    signal,
    downloadLater: true,
  });
  await putRemoteMappings(remotes);
  return new Map([...handles].map(([id, handle]) => [id, { handle, velkGap: gaps.get(id) }]));
}

interface Moment {
  signal: AbortSignal;
  /** Changes into which others must not break in, such as a drag. */
  isOccupied(): boolean;
  /** Rises with every change of the project. */
  revision(): number;
}

/**
 * Brings the account's changes into the open project, together with those made here. False when the person went on
 * working meanwhile: nothing has happened then.
 */
export async function takeOverFromAccount(
  world: EditorWorld,
  copies: ProjectCopies,
  { signal, isOccupied, revision }: Moment,
): Promise<boolean> {
  const { queue, worldState } = world.store;
  await queue.drain();
  await worldState.flush();
  const before = revision();
  const readAt = Date.now();
  const isStale = () => signal.aborted || isOccupied() || revision() !== before;
  const found = await combineWithCloudHead(copies);
  if (!found) return true;
  const { local, next, theirs, then, news } = found;
  const files = await readyNewMedia(world, found, signal);
  if (isStale()) return false;
  if (found.isMerged) await backUpLocalCopy(local, "merge");
  await copies.updateState({ installing: { hash: next.sha256, then } });
  if (isStale()) {
    await copies.updateState({ installing: undefined });
    return false;
  }
  const returned = applyMergedDocument(world, local.document, next.document, files);
  await queue.drain();
  await checkpointEntityJournal(world.projectId, theirs.entities, readAt);
  await copies.updateState({ ...then, installing: undefined });
  await takeOverReasons(world, next.document);
  await templates.realizeMounts(world);
  if (found.isMerged) tellMerge(news);
  else tellReturned(returned);
  return true;
}
