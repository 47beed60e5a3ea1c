import { type Accessor, createEffect, createMemo, createResource, createSignal, onCleanup } from "solid-js";
import {
  dashboardProjectSource,
  isTeamProject,
  onProjectsChanged,
  type ProjectListing,
  steadyStorage,
} from "../projects/project-list";
import { isPhoneBrowser } from "../root/device";
import { currentTeam, loadTeam } from "../team/team";
import { useRefetchOnReturn } from "./refetch-on-return";

/** Two whole rows, so that the templates begin in sight. One card is for a new project, which phones don't offer. */
const RECENT_CARDS = 8;
/** One row each for what is one's own and what is the team's. */
export const CARDS_BESIDE_TEAM = 4;

export type HomeProjects = ReturnType<typeof createHomeProjects>;

/** The projects that the home page shows. They are read again whenever somebody may have changed them. */
export function createHomeProjects(ownerId: Accessor<string | null>) {
  let load: AbortController | undefined;
  const [listing, { refetch }] = createResource(
    () => ({ ownerId: ownerId() }),
    async ({ ownerId }): Promise<ProjectListing | undefined> => {
      load?.abort();
      load = new AbortController();
      return dashboardProjectSource
        .projects(ownerId, load.signal)
        .catch(() => ({ projects: [], offline: true }));
    },
    // Without a first value the whole page would wait for it.
    { storage: steadyStorage, initialValue: undefined },
  );
  const reload = () => void refetch();
  const all = () => listing.latest?.projects ?? [];
  /** Until then nobody knows where a team's projects stand: they would jump. */
  const [hasAskedForTeam, setHasAskedForTeam] = createSignal(false);
  const recent = createMemo(() => {
    const most = (currentTeam() ? CARDS_BESIDE_TEAM : RECENT_CARDS) - (isPhoneBrowser() ? 0 : 1);
    return all()
      .filter((project) => !isTeamProject(project) || (hasAskedForTeam() && !currentTeam()))
      .slice(0, most);
  });
  createEffect(() => ownerId() && void loadTeam().then(() => setHasAskedForTeam(true)));
  onProjectsChanged(() => {
    reload();
    // Somebody may have changed it while this page was out of sight.
    if (ownerId()) void loadTeam({ force: true });
  });
  const isOffline = () => !!listing.latest?.offline;
  const freshness = useRefetchOnReturn(reload, () =>
    ownerId() ? { loading: listing.loading, offline: isOffline() } : null,
  );
  createEffect(() => {
    if (!listing.loading) freshness.settled(isOffline());
  });
  onCleanup(() => {
    load?.abort();
    freshness.dispose();
  });
  return {
    listing: () => listing.latest,
    isLoading: () => listing.loading,
    /** Nothing is known yet. */
    isFirstLoad: () => listing.latest === undefined,
    isOffline,
    all,
    /** Those that the person has had open last, without what has a place of its own. */
    recent,
    reload,
    // What is on this device costs next to nothing to read.
    freshen: () => (ownerId() ? freshness.freshen() : reload()),
  };
}
