/*
 * Keeps the account's list of projects and the media of the one that is shown, as signals for the
 * library to read. The list is loaded at creation, after a change of user and on refresh; each
 * load also starts counting files and brings the shown project up to date if its version has
 * moved. Loading the list and opening a project each have their own AbortController. A new run
 * aborts the one before it, and checks after each wait keep late answers from changing anything.
 */
import { listProjectMedia, type ProjectMediaIndex } from "@document/store";
import { watchForRefresh } from "@ground/page";
import { currentUser, mayReachService, onAuthEvent } from "@service/session";
import { type CloudProject, listCloudProjects, StudioApiError, withinPatience } from "@service/studio";
import { userFacingErrorMessage } from "@ui/kit";
import { batch, createMemo, createSignal, onCleanup } from "solid-js";
import { projectIndexCache, readStoredProjectList, storeProjectList } from "../account";
import type { SavedProjectDocument } from "../assets/other-projects";

/**
 * Newest first. A date that can't be read counts as 0 and goes to the end, and equal times are
 * settled by name.
 */
const byAge = (a: CloudProject, b: CloudProject) =>
  (Date.parse(b.updated_at) || 0) - (Date.parse(a.updated_at) || 0) || a.name.localeCompare(b.name);

/** A project that was never saved to the account has no list of its media there. */
const hasSyncedMedia = ({ version, doc_bytes }: CloudProject): boolean => version > 0 && doc_bytes !== null;

/** Of so many projects the list tells how much they hold; it reads each of them for that. */
const COUNTED = 30;

/** How many files can be chosen in a project that was looked into already. */
function createFileCounts(countOffered: (media: ProjectMediaIndex) => number) {
  // Media are kept instead of numbers, so the memo can count again when a signal that countOffered
  // reads has changed.
  const [known, setKnown] = createSignal<ReadonlyMap<string, ProjectMediaIndex>>(new Map());
  const counts = createMemo(() => new Map([...known()].map(([key, media]) => [key, countOffered(media)])));
  // The version belongs to the key: what was counted for version 3 is not given out for version 4,
  // which has no count until its media are noted.
  const keyOf = ({ id, version }: CloudProject) => `${id}@${version}`;
  const note = (project: CloudProject, media: ProjectMediaIndex) =>
    void setKnown((before) => new Map(before).set(keyOf(project), media));
  return {
    note,
    countOf: (project: CloudProject) => counts().get(keyOf(project)),
    async countFiles(found: readonly CloudProject[], signal: AbortSignal): Promise<void> {
      // One project at a time, so a long list doesn't start many loads at once. A project that
      // fails is left without a count, and the rest go on.
      for (const project of found) {
        const media = await projectIndexCache.load(project, signal).catch(() => null);
        if (signal.aborted) return;
        if (media) note(project, media);
      }
    },
  };
}

/** The account's projects, and the media of the one that is looked at. */
export function createProjectSources(
  openProjectId: string | null,
  countOffered: (media: ProjectMediaIndex) => number,
) {
  const [projects, setProjects] = createSignal<readonly CloudProject[]>([]);
  const [areLoading, setAreLoading] = createSignal(true);
  const [listError, setListError] = createSignal<string | null>(null);
  // The version lets a later load of the list tell whether these media are out of date.
  const [shown, setShown] = createSignal<{ id: string; version: number; media: ProjectMediaIndex } | null>(
    null,
  );
  const [isOpening, setIsOpening] = createSignal(false);
  const [openError, setOpenError] = createSignal<string | null>(null);
  const counts = createFileCounts(countOffered);
  /** Whose media are on their way. */
  let coming: CloudProject | null = null;
  // Two controllers, so that reloading the list doesn't by itself break off a project that is
  // being opened.
  let listing = new AbortController();
  let opening = new AbortController();
  onCleanup(() => {
    listing.abort();
    closeProject();
  });

  async function loadProjectList(): Promise<void> {
    listing.abort();
    const { signal } = (listing = new AbortController());
    setAreLoading(true);
    setListError(null);
    // Read before the wait, so the answer is stored under the account that asked for it.
    const ownerId = currentUser()?.id;
    let isAnswered = false;
    try {
      const asked = listCloudProjects(withinPatience(signal));
      // The request is already under way while the stored list is read. The callback tells
      // showStored when its list would come too late.
      if (ownerId && projects().length === 0) void showStored(ownerId, () => isAnswered || signal.aborted);
      const found = (await asked).toSorted(byAge);
      if (signal.aborted) return;
      isAnswered = true;
      setProjects(found);
      if (ownerId) storeProjectList(ownerId, found).catch(() => {});
      const others = found.filter((project) => project.id !== openProjectId && hasSyncedMedia(project));
      // The list is sorted by now, so these are the ones changed last. The open project and those
      // without synced media are taken out before the cut and use up none of the places.
      void counts.countFiles(others.slice(0, COUNTED), signal);
      // What is on its way goes before what is shown: with version 3 shown and 4 loading, a list
      // that says 4 must not start the load again.
      const known = coming ?? shown();
      const newer = known && found.find(({ id }) => id === known.id);
      if (known && !newer) closeProject();
      else if (newer && newer.version !== known.version) void openProjectMedia(newer);
    } catch (error) {
      const isSignedOut = error instanceof StudioApiError && error.kind === "unauthenticated";
      const text = isSignedOut
        ? "Sign in to see the media of your projects."
        : userFacingErrorMessage(error, "Could not load your projects");
      if (!signal.aborted) setListError(text);
    } finally {
      // An aborted run leaves the flag alone, since it now belongs to the run that took over.
      if (!signal.aborted) setAreLoading(false);
    }
  }

  /** Until the account answers, or while it can't, those are listed that this device knew last. */
  async function showStored(ownerId: string, isTooLate: () => boolean): Promise<void> {
    const known = await readStoredProjectList(ownerId).catch(() => null);
    // Checked after the read, because the account may have answered in the meantime or another
    // list may be in place.
    if (known && !isTooLate() && projects().length === 0) setProjects(known);
  }

  function closeProject(): void {
    // The abort comes first, so a load under way can't show its media or its error after the
    // reset. An aborted load skips its own tidying up, which is why `coming` and isOpening are
    // cleared here.
    opening.abort();
    coming = null;
    setShown(null);
    setIsOpening(false);
    setOpenError(null);
  }

  async function openProjectMedia(project: CloudProject): Promise<void> {
    opening.abort();
    const { signal } = (opening = new AbortController());
    coming = null;
    setOpenError(null);
    const show = (media: ProjectMediaIndex) =>
      void setShown({ id: project.id, version: project.version, media });
    const known = projectIndexCache.peek(project);
    if (known) {
      setIsOpening(false);
      show(known);
      return;
    }
    // An older version of the same project stays visible while the newer one loads; media of a
    // different project go at once.
    if (shown()?.id !== project.id) setShown(null);
    if (!hasSyncedMedia(project)) {
      setIsOpening(false);
      setOpenError("This project has not synced any media yet.");
      return;
    }
    setIsOpening(true);
    coming = project;
    try {
      const media = await projectIndexCache.load(project, signal);
      if (!signal.aborted) show(media);
    } catch (error) {
      if (!signal.aborted) setOpenError(userFacingErrorMessage(error, "Could not open this project"));
    } finally {
      if (!signal.aborted) {
        coming = null;
        setIsOpening(false);
      }
    }
  }

  /** Tries once more after a failure, with the project as it is by now. */
  async function reopenProject(id: string | undefined): Promise<void> {
    opening.abort();
    // Claims the opening for the time of the list load, so going elsewhere cancels the retry. If
    // that load itself opens or closes a project, this signal is aborted too and the work isn't
    // done twice.
    const { signal } = (opening = new AbortController());
    setIsOpening(true);
    await loadProjectList();
    if (signal.aborted) return;
    const project = projects().find((one) => one.id === id);
    if (project) return openProjectMedia(project);
    setIsOpening(false);
    setOpenError("This project is no longer in your account.");
  }

  onCleanup(
    onAuthEvent((_event, session, before) => {
      // A session renewed for the same person changes nothing here.
      if (session?.user.id === before?.user.id) return;
      closeProject();
      // The list has to be empty before the load, or the stored list of the new account would not
      // be shown.
      setProjects([]);
      void loadProjectList();
    }),
  );
  // A page that stays open hears of new projects, and of what came into the shown one.
  onCleanup(
    watchForRefresh(
      () => void loadProjectList(),
      () => currentUser() !== null,
      { isOnline: mayReachService },
    ),
  );
  void loadProjectList();
  return {
    projects,
    areLoading,
    listError,
    isSignedOut: () => currentUser() === null,
    loadProjectList,
    shown,
    isOpening,
    openError,
    openProjectMedia,
    reopenProject,
    closeProject,
    /** Shows what was saved from here, without loading it again. */
    noteSaved({ project, document }: SavedProjectDocument): void {
      const { id, version, updated_at } = project;
      const media = listProjectMedia({ projectId: id, document, fallbackCreatedAt: updated_at });
      projectIndexCache.put(project, media);
      // Batched, so that nothing that reads these signals runs with the new version beside the old
      // media.
      batch(() => {
        // The project keeps its position; the order by date returns with the next load of the
        // list.
        setProjects((before) => before.map((known) => (known.id === id ? project : known)));
        counts.note(project, media);
        if (shown()?.id === id) setShown({ id, version, media });
      });
    },
    countOf: counts.countOf,
    /** The person is about to look at it. */
    prefetch: (project: CloudProject) => hasSyncedMedia(project) && projectIndexCache.prefetch(project),
  };
}
