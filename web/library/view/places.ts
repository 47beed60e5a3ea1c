import { assetsRevision } from "@document/sources";
import {
  createRowJoiner,
  type LibraryFolderRow,
  libraryRowsByPath,
  listProjectMediaFolders,
  type RemoteMapping,
  remotesRevision,
} from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { createFolderTree } from "@picture/media/import";
import { createEffect, createMemo, createResource, createSignal, on } from "solid-js";
import { libraryListingStore } from "../account";
import {
  buildLibraryEntries,
  entriesAcceptedByTarget,
  type LibraryEntry,
  reuseUnchangedLibraryEntries,
} from "../assets/entries";
import { listUploads } from "../assets/uploads";
import { type LibraryPickerTarget, targetAcceptsKind } from "../picker";
import { createFolderView } from "./folder-view";
import { createProjectSources } from "./projects";

/** What the library shows: all files of the account, the open project's, or another project's. */
export interface LibraryPlace {
  home: "account" | "project" | "other";
  /** Of another project. */
  projectId?: string;
  /** Null for the top level, where the account shows the files of all its folders. */
  folderId: string | null;
  /** Only the account's files that lie in no folder. */
  unorganized?: boolean;
}

export type FolderHome = LibraryPlace["home"];

/** Where the person is in the library, and which files and folders are there. */
export function createLibraryPlaces(options: {
  /** The open project; none on the library's own page and where files are picked for a form. */
  world: EditorWorld | undefined;
  /** The page lists projects only. */
  isPage: boolean;
  target: () => LibraryPickerTarget | null;
  accepts?: (file: { name: string; type: string }) => boolean;
}) {
  const { world, isPage } = options;
  const { listing } = libraryListingStore;
  const projects = createProjectSources(world?.projectId ?? null, ({ entries }) => {
    const rows = entries.map(({ row }) => row);
    return offered(buildLibraryEntries({ rows }, [], [])).length;
  });
  const [place, setPlace] = createSignal<LibraryPlace | null>(
    isPage ? null : { home: "account", folderId: null },
  );

  // ── Files ──────────────────────────────────────────────────────────────
  const tree = world && createFolderTree(world);
  const assets = createMemo(() => {
    if (!world) return [];
    assetsRevision(world);
    return [...world.assets.values()];
  });
  const [remotes] = createResource(
    () => world && { listing: listing(), assets: assets(), revision: remotesRevision() },
    async (_, { value = [] }): Promise<RemoteMapping[]> => {
      const found = await listUploads(world!);
      // Everything below is built anew for another list.
      return JSON.stringify(found) === JSON.stringify(value) ? value : found;
    },
    { initialValue: [] as RemoteMapping[] },
  );
  const steady = (build: () => LibraryEntry[]) =>
    createMemo<readonly LibraryEntry[]>((before) => reuseUnchangedLibraryEntries(before, build()), []);

  const all = steady(() => buildLibraryEntries(listing(), assets(), remotes.latest));
  const isOffered = ({ row }: LibraryEntry) =>
    !row || !options.accepts || options.accepts({ name: row.name, type: row.mime });
  const offered = (entries: readonly LibraryEntry[]) => {
    const target = options.target();
    const isWanted = target && ((kind: LibraryEntry["kind"]) => targetAcceptsKind(kind, target));
    return entriesAcceptedByTarget(entries, isWanted).filter(isOffered);
  };
  const accountEntries = createMemo(() => offered(all().filter(({ row }) => row)));
  const projectEntries = createMemo(() => offered(all().filter(({ assetId }) => assetId !== null)));

  const accountRows = createMemo(() => libraryRowsByPath(listing()?.rows ?? []));
  const joinRow = createRowJoiner();
  const otherEntries = steady(() => {
    const media = projects.shown()?.media;
    if (!media) return [];
    const folders = new Map(media.entries.map(({ row, folderId }) => [row.id, folderId]));
    const rows = media.entries.map(({ row }) => joinRow(row, accountRows().get(row.path)));
    const entries = buildLibraryEntries({ rows }, assets(), remotes.latest).filter(({ row }) => row);
    return offered(
      entries.map((entry) => ({
        ...entry,
        name: entry.row!.name,
        projFolderId: folders.get(entry.row!.id) ?? null,
      })),
    );
  });
  const entriesOf = (home: FolderHome | undefined) => {
    if (home === "account") return accountEntries();
    if (home === "project") return projectEntries();
    return home === "other" ? otherEntries() : [];
  };

  // ── Folders ────────────────────────────────────────────────────────────
  const projectFolders = createMemo(() => (tree ? listProjectMediaFolders({ folders: tree.all() }) : []));
  /** Places of folders that are yet to be saved. */
  const [folderOrder, setFolderOrder] = createSignal<ReadonlyMap<string, number> | null>(null);
  const inNewOrder = (folders: readonly LibraryFolderRow[] = []) => {
    const order = folderOrder();
    return order
      ? folders.map((folder) => ({ ...folder, sort: order.get(folder.id) ?? folder.sort }))
      : folders;
  };
  const accountFolders = createMemo(() => inNewOrder(listing()?.folders));
  const otherFolders = createMemo(() => inNewOrder(projects.shown()?.media.folders));
  const entryProjectFolder = ({ projFolderId }: LibraryEntry) => projFolderId;
  const folders = {
    account: createFolderView(accountFolders, accountEntries, ({ libFolderId }) => libFolderId),
    project: createFolderView(projectFolders, projectEntries, entryProjectFolder),
    other: createFolderView(otherFolders, otherEntries, entryProjectFolder),
  };

  // ── Where the person is ────────────────────────────────────────────────
  const home = () => place()?.home;
  const folder = () => {
    const at = place();
    return at?.folderId ? (folders[at.home].get(at.folderId) ?? null) : null;
  };
  // A folder may be deleted elsewhere while somebody looks into it.
  createEffect(() => {
    const at = place();
    const isKnown = at?.home === "account" ? listing() : at?.home === "project" || projects.shown();
    if (at?.folderId && isKnown && !folder()) setPlace({ ...at, folderId: null });
  });
  // A project may be deleted elsewhere, or belong to somebody who has signed out. The page begins with the one that was
  // changed last.
  createEffect(
    on([place, projects.projects], ([at, [first]]) => {
      if (at ? at.home !== "other" || projects.projects().some(({ id }) => id === at.projectId) : !isPage)
        return;
      if (!isPage) goTo({ home: "account", folderId: null });
      else if (first) goTo({ home: "other", projectId: first.id, folderId: null });
      else if (at) setPlace(null);
    }),
  );

  const goTo = (next: LibraryPlace) => {
    const before = place();
    setPlace(next);
    if (next.home !== "other") return projects.closeProject();
    if (before?.projectId === next.projectId && projects.shown()) return;
    const project = projects.projects().find(({ id }) => id === next.projectId);
    if (project) void projects.openProjectMedia(project);
  };

  return {
    projects,
    place,
    home,
    goTo,
    /** The open folder. */
    folder,
    folders,
    setFolderOrder,
    entriesOf,
    accountEntries,
    projectEntries,
    /** The files that lie where the person looks, at any depth and in any order. */
    entries: () => entriesOf(home()),
    /** Whether a file is listed at the place itself. */
    isHere(entry: LibraryEntry): boolean {
      const at = place();
      if (!at) return false;
      if (at.home === "account" && at.folderId === null && !at.unorganized) return true;
      return folders[at.home].placeOf(entry) === at.folderId;
    },
  };
}

export type LibraryPlaces = ReturnType<typeof createLibraryPlaces>;
