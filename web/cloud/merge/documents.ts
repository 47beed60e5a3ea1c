import {
  type DocumentAsset,
  isLayerRow,
  isSameJson,
  localEntityRow,
  type ProjectDocument,
  shareEntityRows,
} from "@document/store";
import { type Fields, mergeFields } from "@document/store/shared";
import { bindDurableEntityIds, type FontRecord } from "@document/world/core";
import type { Entities } from "./layers";

/** Whose change holds where both sides changed the same: that of the side that edited last. */
export type MergeSide = "ours" | "theirs";

interface MergeOptions {
  prefer: MergeSide;
}

/** What people want to know of a merge, by the names of layers. */
export interface MergeNews {
  /** Deleted on one side and changed on the other. */
  returned: string[];
  /** Changed on both sides, and only the later change holds. */
  overruled: string[];
}

interface ListRules<Item> {
  /** Whether somebody changed the item. */
  isSame?: (a: Item, b: Item) => boolean;
  merge?: (base: Item | undefined, preferred: Item, other: Item) => Item;
}

/**
 * Merges lists of things with ids. What one side made or changed stays, also where the other removed it. The result is
 * sorted by id.
 */
export function mergeKeyedLists<Item extends object>(
  base: readonly Item[],
  theirs: readonly Item[],
  ours: readonly Item[],
  keyOf: (item: Item) => string,
  { prefer }: MergeOptions,
  {
    isSame = isSameJson,
    merge = (was, here, there) => mergeFields(was, here as Fields, there as Fields) as Item,
  }: ListRules<Item> = {},
): Item[] {
  const byKey = (items: readonly Item[]) => new Map(items.map((item) => [keyOf(item), item]));
  const before = byKey(base);
  const [preferred, other] = prefer === "ours" ? [byKey(ours), byKey(theirs)] : [byKey(theirs), byKey(ours)];
  return [...new Set([...preferred.keys(), ...other.keys()])].sort().flatMap((key) => {
    const [was, here, there] = [before.get(key), preferred.get(key), other.get(key)];
    if (here && there) return merge(was, here, there);
    const left = (here ?? there)!;
    return was && isSame(was, left) ? [] : left;
  });
}

/** These tell of the file, and change together when it is replaced. */
const OF_FILE = [
  "hash",
  "size",
  "lastModified",
  "mimeType",
  "type",
  "width",
  "height",
  "duration",
  "frameRate",
];

function mergeAsset(
  base: DocumentAsset | undefined,
  here: DocumentAsset,
  there: DocumentAsset,
): DocumentAsset {
  const sides = [here, there] as const;
  const [ours, theirs] = sides.map((asset) => asset.record as unknown as Fields) as [Fields, Fields];
  const record = mergeFields(
    base?.record,
    ours,
    theirs,
    undefined,
    OF_FILE,
  ) as unknown as DocumentAsset["record"];
  // Either side may have uploaded the file meanwhile.
  const holders = sides.filter((asset) => asset.record.hash === record.hash);
  const { remote, inline, gap } = holders.find((asset) => asset.remote ?? asset.inline) ?? holders[0] ?? here;
  return { record, ...(remote && { remote }), ...(inline && { inline }), ...(gap && { gap }) };
}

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

type Versions = readonly [base: ProjectDocument, theirs: ProjectDocument, ours: ProjectDocument];
const assetId = ({ record }: DocumentAsset) => record.id;

function mergeAssets(
  [base, theirs, ours]: Versions,
  options: MergeOptions,
  entities: ProjectDocument["entities"],
  programs: readonly DocumentAsset[],
): DocumentAsset[] {
  // Where the file lies is no change by the person.
  const isSame = (a: DocumentAsset, b: DocumentAsset) => isSameJson(a.record, b.record);
  const rules = { isSame, merge: mergeAsset };
  const assets = mergeKeyedLists(base.assets, theirs.assets, ours.assets, assetId, options, rules);
  const kept = new Set(assets.map(assetId));
  assets.push(...programs.filter((asset) => !kept.has(assetId(asset))));
  const newest = options.prefer === "ours" ? [theirs, ours] : [ours, theirs];
  const lost = new Map(
    [base, ...newest].flatMap((from) => from.assets.map((asset) => [assetId(asset), asset])),
  );
  for (const asset of assets) lost.delete(assetId(asset));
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
  return assets.sort((a, b) => (assetId(a) < assetId(b) ? -1 : 1));
}

/** The folders, none of them in itself, and where each that is gone leaves its content. */
function mergeFolders([base, theirs, ours]: Versions, options: MergeOptions) {
  const folders = mergeKeyedLists(base.folders, theirs.folders, ours.folders, ({ id }) => id, options);
  const parents = new Map(folders.map(({ id, parentId }) => [id, parentId]));
  const former = new Map(
    [base, theirs, ours].flatMap((from) => from.folders.map(({ id, parentId }) => [id, parentId])),
  );
  const findStanding = (id: string | null | undefined) => {
    const path = new Set<string>();
    let at = id ?? null;
    while (at !== null && !parents.has(at) && !path.has(at)) {
      path.add(at);
      at = former.get(at) ?? null;
    }
    return at !== null && parents.has(at) ? at : null;
  };
  for (const { id, parentId } of folders) parents.set(id, findStanding(parentId));
  for (const { id } of folders) {
    const path = new Set<string | null>();
    let at: string | null = id;
    while (at !== null && !path.has(at)) {
      path.add(at);
      at = parents.get(at) ?? null;
    }
    if (at === id) parents.set(id, null);
  }
  const placed = folders.map((folder) => {
    const parentId = parents.get(folder.id) ?? null;
    return folder.parentId === parentId ? folder : { ...folder, parentId };
  });
  return { folders: placed, findStanding };
}

function nameOf(id: string, entities: Entities): string {
  let layer = entities.get(id);
  while (layer && !isLayerRow(layer.properties)) layer = entities.get(layer.parentId ?? "");
  return nameLayer(layer?.properties ?? {});
}

/** How a layer is called to people. */
export function nameLayer({ Name, Chars, Scene }: Fields): string {
  const words = [Name, Chars].find((text) => typeof text === "string" && text.trim() !== "") as
    | string
    | undefined;
  const name = words?.trim().split("\n", 1)[0] ?? (Scene ? "Scene" : "Layer");
  return name.length > 40 ? `${name.slice(0, 39)}…` : name;
}

/** The layers of a merge, with all that follows from it. Those that are here keep their numbers. */
async function mergeEntities(projectId: string, [base, theirs, ours]: Versions, { prefer }: MergeOptions) {
  // The editor's own code, which a page that shows no project hasn't loaded.
  const { mergeLayers, playInTurn } = await import("./layers");
  const hasTemplates = [...ours.entities, ...theirs.entities].some((row) => "MountScript" in row);
  const templates = hasTemplates ? await import("./programs") : null;
  const known: Parameters<typeof shareEntityRows>[1] = new Map();
  const read = ({ entities, assets }: ProjectDocument): Entities =>
    shareEntityRows(templates?.readSettings(entities, assets) ?? entities, known);
  const versions = [read(base), read(theirs), read(ours)] as const;
  const [from, to] = prefer === "ours" ? [ours, theirs] : [theirs, ours];
  const media = [...to.assets, ...from.assets];
  const { entities: merged, returned, overruled } = mergeLayers(...versions, prefer === "theirs", media);
  const entities = new Map(merged);
  playInTurn(entities, versions.slice(1), media);
  const eids = new Map(ours.entities.map(({ eid, velkEntityId }) => [velkEntityId!, eid]));
  let next = Math.max(0, ...eids.values());
  for (const id of entities.keys()) if (!eids.has(id)) eids.set(id, ++next);
  const rows = Array.from(entities, ([id, entity]) => localEntityRow(id, entity, (of) => eids.get(of)));
  const programs =
    (await templates?.writePrograms(
      rows,
      [ours.entities, theirs.entities],
      [...from.assets, ...to.assets],
    )) ?? [];
  const bound = await bindDurableEntityIds(
    projectId,
    rows.sort((a, b) => a.eid - b.eid),
  );
  const namesOf = (ids: readonly string[]) => [...new Set(ids.map((id) => nameOf(id, entities)))];
  const news: MergeNews = { returned: namesOf(returned), overruled: namesOf(overruled) };
  return { entities: bound.entities, entityIdentity: bound.index, programs, news };
}

/**
 * Brings together what two devices made of the same version of a project. The answer depends on the documents alone,
 * so that every device gets the same one.
 */
export async function mergeProjectDocuments(
  base: ProjectDocument,
  theirs: ProjectDocument,
  ours: ProjectDocument,
  options: MergeOptions,
): Promise<{ document: ProjectDocument; news: MergeNews }> {
  const { projectId } = ours;
  if (base.projectId !== projectId || theirs.projectId !== projectId) {
    throw new Error("Cannot merge documents of different projects");
  }
  const versions = [base, theirs, ours] as const;
  const { entities, entityIdentity, programs, news } = await mergeEntities(projectId, versions, options);
  const { folders, findStanding } = mergeFolders(versions, options);
  const assets = mergeAssets(versions, options, entities, programs).map((asset) => {
    const folderId = findStanding(asset.record.folderId);
    return folderId === (asset.record.folderId ?? null)
      ? asset
      : { ...asset, record: { ...asset.record, folderId } };
  });
  const [preferred, other] = options.prefer === "ours" ? [ours, theirs] : [theirs, ours];
  const isBackgroundKept = base.world.background === preferred.world.background;
  const fontKey = ({ source, weight }: FontRecord) => `${source}|${weight ?? ""}`;
  const document = {
    format: theirs.format,
    projectId,
    idbVersion: Math.max(theirs.idbVersion, ours.idbVersion),
    entities,
    entityIdentity,
    world: {
      camera: ours.world.camera,
      background: (isBackgroundKept ? other : preferred).world.background,
    },
    folders,
    fonts: mergeKeyedLists(base.fonts, theirs.fonts, ours.fonts, fontKey, options),
    assets,
  };
  return { document, news };
}
