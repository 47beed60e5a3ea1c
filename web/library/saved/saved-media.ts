import {
  createRowJoiner,
  flattenFolderTree,
  type LibraryFileRow,
  libraryRowsByPath,
  type ProjectMediaIndex,
} from "@document/store";
import type { CloudProject } from "@service/studio";
import { type Accessor, createEffect, createMemo, createResource, createSignal, onCleanup } from "solid-js";
import { libraryListingStore, projectIndexCache } from "../account";

export type ProjectSummary = Pick<CloudProject, "id" | "name" | "updated_at" | "version">;

/** What is known of the media of the chosen project. */
interface ShownProject {
  id: string;
  media: ProjectMediaIndex | null;
  /** The newest version couldn't be had. */
  isOld?: boolean;
}

const FOLDER = "folder:";
const INDENT = "\u00a0\u00a0";

/** What a person has saved at the chosen place: in the account, in one of its folders or in a project. */
export function createSavedMedia(projects: Accessor<readonly ProjectSummary[]>) {
  const { listing, error, loading, refresh, mount } = libraryListingStore;
  onCleanup(mount());
  const [scope, setScope] = createSignal("all");
  const scopes = createMemo(() => [
    { value: "all", label: "All media" },
    { value: "unorganized", label: "Unorganized" },
    ...flattenFolderTree(listing()?.folders ?? []).map(({ folder, depth }) => ({
      value: FOLDER + folder.id,
      label: INDENT.repeat(depth) + folder.name,
    })),
    ...projects().map(({ id, name }) => ({ value: id, label: name })),
  ]);

  // A folder or project may be deleted elsewhere while somebody looks into it.
  createEffect(() => {
    const isKnown = scope().startsWith(FOLDER) ? listing() : projects().length > 0;
    if (isKnown && !scopes().some(({ value }) => value === scope())) setScope("all");
  });

  const project = createMemo(() => projects().find(({ id }) => id === scope()) ?? null);
  const [projectMedia, { refetch }] = createResource(
    () => project() ?? false,
    async (wanted, { value: before }: { value?: ShownProject }): Promise<ShownProject | undefined> => {
      const { id } = wanted;
      const media = await projectIndexCache.load(wanted).catch(() => null);
      // An older version of it is better than nothing.
      return media || before?.id !== id ? { id, media } : { ...before, isOld: true };
    },
    // Without a first value the whole page would wait for it.
    { initialValue: undefined },
  );
  /** Undefined while it loads, null when it can't be had. */
  const shownMedia = () => {
    const known = projectMedia.latest;
    return known?.id === scope() ? known.media : undefined;
  };

  const joinRow = createRowJoiner();
  const rows = createMemo((): readonly LibraryFileRow[] | null | undefined => {
    const account = listing();
    if (project()) {
      const media = shownMedia();
      const known = libraryRowsByPath(account?.rows ?? []);
      if (!media) return media;
      return media.entries.map(({ row }) => joinRow(row, known.get(row.path)));
    }
    if (!account) return error() ? null : undefined;
    if (scope() === "all") return account.rows;
    const folders = new Set(account.folders.map(({ id }) => id));
    const folderOf = ({ folder_id }: LibraryFileRow) =>
      folder_id && folders.has(folder_id) ? FOLDER + folder_id : "unorganized";
    return account.rows.filter((row) => folderOf(row) === scope());
  });

  return {
    scope,
    setScope,
    scopes,
    /** The one that was chosen, if it is one. */
    project,
    /** Undefined while they load, null when they can't be had. */
    rows,
    isLoading: () => loading() || projectMedia.loading,
    retry: () => void (project() ? refetch() : refresh()),
    isTruncated: () => !project() && !!listing()?.truncated && !loading(),
    isOld: () => !!(project() ? shownMedia() && projectMedia.latest?.isOld : listing() && error()),
    /** How many files the saved copy of the project lacks. */
    missing: () => (project() && shownMedia()?.unavailable.length) || 0,
  };
}
