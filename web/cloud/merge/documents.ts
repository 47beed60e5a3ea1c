import {
  type DocumentAsset,
  isSameJson,
  materializeEntityRecords,
  type ProjectDocument,
  projectEntityRows,
} from "@engine/store";
import { bindDurableEntityIds, type FontRecord } from "@engine/world/core";
import { mergeEntityRecords } from "./layers";

/** Whose change holds where both sides changed the same. */
export type MergeSide = "ours" | "theirs";

/** Merges lists of things with ids, each as a whole. The result is sorted by id. */
export function mergeKeyedLists<Item>(
  base: readonly Item[],
  preferred: readonly Item[],
  other: readonly Item[],
  idOf: (item: Item) => string,
  isSame: (a: Item | undefined, b: Item | undefined) => boolean = isSameJson,
): Item[] {
  const [before, here, there] = [base, preferred, other].map(
    (items) => new Map(items.map((item) => [idOf(item), item])),
  ) as [Map<string, Item>, Map<string, Item>, Map<string, Item>];
  const ids = [...new Set([...here.keys(), ...there.keys()])].sort();
  return ids.flatMap((id) => (isSame(before.get(id), here.get(id)) ? there.get(id) : here.get(id)) ?? []);
}

/** Where the file lies is no change by the person. */
const isSameAsset = (a: DocumentAsset | undefined, b: DocumentAsset | undefined) =>
  isSameJson(a?.record, b?.record) && isSameJson(a?.inline, b?.inline);

/** Texts of the layers and programs that may name media. */
function readTexts(document: Pick<ProjectDocument, "entities" | "assets">): (id: string) => boolean {
  const texts = new Set<string>();
  const note = (value: unknown): void => {
    if (typeof value === "string") texts.add(value);
    else if (typeof value === "object" && value !== null) Object.values(value).forEach(note);
  };
  for (const { id: _id, velkEntityId: _velkEntityId, Name: _name, ...fields } of document.entities)
    note(fields);
  const programs = document.assets.flatMap(({ inline }) => inline?.text ?? []);
  return (id) => texts.has(id) || programs.some((text) => text.includes(id));
}

function mergeAssets(
  base: ProjectDocument,
  preferred: ProjectDocument,
  other: ProjectDocument,
  entities: ProjectDocument["entities"],
): DocumentAsset[] {
  const idOf = ({ record }: DocumentAsset) => record.id;
  const assets = mergeKeyedLists(base.assets, preferred.assets, other.assets, idOf, isSameAsset);
  const kept = new Set(assets.map(idOf));
  const lost = new Map(
    [base, other, preferred].flatMap(({ assets }) => assets.map((asset) => [idOf(asset), asset] as const)),
  );
  for (const id of kept) lost.delete(id);
  // One side removed media that the other has put to use.
  for (let isSettled = lost.size === 0; !isSettled; ) {
    const isNamed = readTexts({ entities, assets });
    const needed = [...lost].filter(([id]) => isNamed(id));
    isSettled = needed.length === 0;
    for (const [id, asset] of needed) {
      assets.push(asset);
      lost.delete(id);
    }
  }
  assets.sort((a, b) => (idOf(a) < idOf(b) ? -1 : 1));
  // Either side may have uploaded the file meanwhile.
  const uploaded = new Map(
    [other, preferred].flatMap(({ assets }) =>
      assets.flatMap((asset) => (asset.remote ? [[idOf(asset), asset] as const] : [])),
    ),
  );
  return assets.map((asset) => {
    const copy = asset.remote ? undefined : uploaded.get(idOf(asset));
    if (!copy || copy.record.hash !== asset.record.hash) return asset;
    return { ...asset, remote: copy.remote, gap: copy.gap };
  });
}

/** The folders, none of them in one that is gone or in itself. */
function mergeFolders(base: ProjectDocument, preferred: ProjectDocument, other: ProjectDocument) {
  const folders = mergeKeyedLists(base.folders, preferred.folders, other.folders, ({ id }) => id);
  const parents = new Map(folders.map(({ id, parentId }) => [id, parentId]));
  for (const { id } of folders) {
    const path = new Set<string | null>([id]);
    let at = parents.get(id) ?? null;
    while (at !== null && parents.has(at) && !path.has(at)) {
      path.add(at);
      at = parents.get(at) ?? null;
    }
    if (at === id || !parents.has(parents.get(id) ?? "")) parents.set(id, null);
  }
  return folders.map((folder) => {
    const parentId = parents.get(folder.id) ?? null;
    return folder.parentId === parentId ? folder : { ...folder, parentId };
  });
}

/**
 * Brings together what two devices made of the same version of a project. The answer depends on the documents alone,
 * so that every device gets the same one. Nothing is lost but where both sides changed the same.
 */
export async function mergeProjectDocuments(
  base: ProjectDocument,
  theirs: ProjectDocument,
  ours: ProjectDocument,
  prefer: MergeSide,
): Promise<ProjectDocument> {
  const { projectId } = ours;
  if (base.projectId !== projectId || theirs.projectId !== projectId) {
    throw new Error("Cannot merge documents of different projects");
  }
  const [preferred, other] = prefer === "ours" ? [ours, theirs] : [theirs, ours];
  const before = projectEntityRows(base.entities);
  const [here, there] = [preferred, other].map(({ entities }) => projectEntityRows(entities, before));
  const rows = materializeEntityRecords(mergeEntityRecords(before, here!, there!), ours.entities);
  const { entities, index } = await bindDurableEntityIds(projectId, rows);
  const folders = mergeFolders(base, preferred, other);
  const folderIds = new Set(folders.map(({ id }) => id));
  const assets = mergeAssets(base, preferred, other, entities).map((asset) => {
    const { folderId } = asset.record;
    return !folderId || folderIds.has(folderId)
      ? asset
      : { ...asset, record: { ...asset.record, folderId: null } };
  });
  const isBackgroundKept = base.world.background === preferred.world.background;
  return {
    format: theirs.format,
    projectId,
    idbVersion: Math.max(theirs.idbVersion, ours.idbVersion),
    entities,
    entityIdentity: index,
    world: {
      camera: ours.world.camera,
      background: (isBackgroundKept ? other : preferred).world.background,
    },
    folders,
    fonts: mergeKeyedLists(
      base.fonts,
      preferred.fonts,
      other.fonts,
      ({ source, weight }: FontRecord) => `${source}|${weight ?? ""}`,
    ),
    assets,
  };
}
