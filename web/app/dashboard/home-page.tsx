import { splitUserName } from "@engine/cloud";
import { isDesktopApp, loadOnceOnline } from "@engine/page";
import { APP_IDENTITY, createSettingSignal, isFeatureOff, pageSettings } from "@engine/settings";
import { newProjectId } from "@engine/store/projects";
import { useNavigate, useSearchParams } from "@solidjs/router";
import { RetryButton, useAuth } from "@ui/controls";
import { AppMark, Icon, LivingMark } from "@ui/icons";
import {
  Button,
  EmptyState,
  Notice,
  Tabs,
  TabsSegment,
  TabsSegments,
  Tooltip,
  TooltipContent,
  TooltipTrigger,
} from "@ui/kit";
import {
  createEffect,
  createMemo,
  createResource,
  createSignal,
  For,
  lazy,
  onCleanup,
  Show,
  Suspense,
  untrack,
  useContext,
} from "solid-js";
import { FeedbackPrompt } from "../feedback/feedback-prompt";
import { isPhoneBrowser } from "../root/device";
import { openRouteOrRecorder } from "../root/recorder-route";
import { studioRoute } from "../root/routes";
import { ToolRailContext } from "../root/tool-rail";
import { PageAccountCorner } from "../sign-in/account-corner";
import { loadEditorAhead } from "../studio/later-files";
import { startTeamProject } from "../team/move-to-team";
import { canCreateTeamProjects, currentTeam, loadTeam } from "../team/team";
import { CardGrid, CardTitle, ProjectGridSkeleton, pageClass, pictureClass } from "./card";
import { HomeProjectCard } from "./home-project-card";
import { dashboardLaunchers } from "./launchers";
import { createProjectActions, type ProjectActions } from "./project-actions";
import {
  type DashboardProject,
  dashboardProjectSource,
  isTeamProject,
  onProjectsChanged,
  type ProjectListing,
  steadyStorage,
} from "./project-list";
import { useRefetchOnReturn } from "./refetch-on-return";

const PhoneProjectNotice = lazy(() => loadOnceOnline(() => import("./phone-project-notice")));
const TemplateBrowser = lazy(() => loadOnceOnline(() => import("../templates/template-browser")));
const ProjectTemplatesShelf = lazy(() => loadOnceOnline(() => import("../templates/published/shelf")));
const MediaLibraryTab = lazy(async () => ({
  default: (await loadOnceOnline(() => import("@library/saved"))).MediaLibraryTab,
}));

const HOME_TABS = [
  { id: "projects", label: "Recent projects" },
  { id: "library", label: "Media library" },
] as const;
type HomeTab = (typeof HOME_TABS)[number]["id"];

/** Two whole rows, so that the templates begin in sight. One card is for a new project, which phones don't offer. */
const RECENT_CARDS = 8;
/** One row each for what is one's own and what is the team's. */
const CARDS_BESIDE_TEAM = 4;

export default function DashboardHome() {
  const auth = useAuth();
  const navigate = useNavigate();
  const [query] = useSearchParams();
  loadEditorAhead();
  const firstName = () => {
    const { first, last } = splitUserName(auth.user());
    return first || last.split(" ")[0] || null;
  };
  return (
    <>
      <HomePage
        firstName={firstName()}
        ownerId={auth.user()?.id ?? null}
        initialTab={query.tab === "library" ? "library" : "projects"}
        onNavigate={navigate}
        onCreateProject={() => navigate(studioRoute(newProjectId()))}
      />
      <FeedbackPrompt />
    </>
  );
}

export function HomePage(props: {
  firstName: string | null;
  ownerId: string | null;
  initialTab: HomeTab;
  onNavigate: (path: string) => void;
  onCreateProject: () => void;
}) {
  const source = dashboardProjectSource;
  const rail = useContext(ToolRailContext);
  let load: AbortController | undefined;
  const [listing, { refetch }] = createResource(
    () => ({ ownerId: props.ownerId }),
    async ({ ownerId }): Promise<ProjectListing> => {
      load?.abort();
      load = new AbortController();
      return source.projects(ownerId, load.signal).catch(() => ({ projects: [], offline: true }));
    },
    { storage: steadyStorage },
  );
  const actions = createProjectActions();
  /** The editor needs a computer, so on a phone a project only tells how to go on there. */
  const [phoneProject, setPhoneProject] = createSignal<DashboardProject | null>(null);
  const isFirstLoad = () => listing.state === "pending" || listing.state === "unresolved";
  const projects = () => listing.latest?.projects ?? [];
  /** Who has made nothing yet isn't back. Until that is known, the page goes by what it found here last. */
  const [wasHere, setWasHere] = createSettingSignal(pageSettings().define<boolean>("home.wasHere", false));
  createEffect(() => !isFirstLoad() && !listing.latest?.offline && setWasHere(projects().length > 0));
  const greeting = () => {
    if (wasHere()) return props.firstName ? `Welcome back, ${props.firstName}` : "Welcome back";
    return props.firstName ? `Welcome, ${props.firstName}` : `Welcome to ${APP_IDENTITY.name}`;
  };
  const [tab, setTab] = createSignal(untrack(() => props.initialTab));
  const hasTabs = () => !isFeatureOff("home.media-library-tab") && props.ownerId !== null;
  const isLibrary = () => hasTabs() && tab() === "library";
  /** Until then nobody knows where a team's projects stand: they would jump. */
  const [hasAskedForTeam, setHasAskedForTeam] = createSignal(false);
  const personal = createMemo(() => {
    const most = (currentTeam() ? CARDS_BESIDE_TEAM : RECENT_CARDS) - (isPhoneBrowser() ? 0 : 1);
    return projects()
      .filter((project) => !isTeamProject(project) || (hasAskedForTeam() && !currentTeam()))
      .slice(0, most);
  });
  const open = (project: DashboardProject) =>
    isPhoneBrowser() ? setPhoneProject(project) : props.onNavigate(studioRoute(project.id));
  createEffect(() => props.ownerId && void loadTeam().then(() => setHasAskedForTeam(true)));
  onProjectsChanged(() => {
    void refetch();
    // Somebody may have changed it while this page was out of sight.
    if (props.ownerId) void loadTeam({ force: true });
  });
  const freshness = useRefetchOnReturn(
    () => void refetch(),
    () => (props.ownerId ? { loading: listing.loading, offline: !!listing.latest?.offline } : null),
  );
  createEffect(() => {
    if (!listing.loading) freshness.settled(!!listing.latest?.offline);
  });
  onCleanup(() => {
    load?.abort();
    freshness.dispose();
  });

  return (
    <main class={pageClass}>
      {/* The desktop's title bar and the rail of tools say whose page this is. */}
      <Show when={!isDesktopApp() && !rail?.visible()}>
        <span
          role="img"
          aria-label={APP_IDENTITY.name}
          class="absolute top-3 left-3 grid size-10 place-items-center max-md:top-0 max-md:left-2"
        >
          <LivingMark class="size-6" />
        </span>
      </Show>
      <header class="flex items-center justify-between gap-4">
        <h1 class="truncate font-medium text-2xl tracking-[-0.02em]">{greeting()}</h1>
        <PageAccountCorner />
      </header>
      <Show when={dashboardLaunchers().length > 1}>
        <nav aria-label="Apps" class="mt-6 flex flex-wrap gap-x-9 gap-y-5">
          <For each={dashboardLaunchers()}>
            {(app) => (
              <Tooltip>
                <TooltipTrigger
                  type="button"
                  class="grid w-14 justify-center justify-items-center gap-2 whitespace-nowrap rounded-xl text-muted-foreground outline-offset-4 hover:text-foreground"
                  onClick={() => openRouteOrRecorder(app.link, props.onNavigate)}
                >
                  <AppMark app={app.id} />
                  {app.name}
                </TooltipTrigger>
                <TooltipContent>{app.description}</TooltipContent>
              </Tooltip>
            )}
          </For>
        </nav>
      </Show>
      <section aria-label="Your work" class="mt-10">
        <div class="mb-3 flex h-7 items-center justify-between">
          <Show when={hasTabs()} fallback={<h2 class="font-medium text-base">Recent projects</h2>}>
            <Tabs value={tab()} onChange={(value) => setTab(value as HomeTab)}>
              <TabsSegments aria-label="Your work">
                <For each={HOME_TABS}>{({ id, label }) => <TabsSegment value={id}>{label}</TabsSegment>}</For>
              </TabsSegments>
            </Tabs>
          </Show>
          <Show
            when={isLibrary()}
            fallback={
              <Show when={projects().length > 0 && !isPhoneBrowser()}>
                <Button variant="link" onClick={() => props.onNavigate("/projects")}>
                  All projects
                </Button>
              </Show>
            }
          >
            <Show when={!isPhoneBrowser()}>
              <Button variant="link" onClick={() => props.onNavigate("/library")}>
                Open media library
              </Button>
            </Show>
          </Show>
        </div>
        <Show when={isLibrary()}>
          {/* Another person's files are looked through anew. */}
          <Show when={props.ownerId} keyed>
            <Suspense>
              <MediaLibraryTab
                projects={projects().flatMap(({ cloud, name }) =>
                  cloud ? [{ ...cloud, name, version: cloud.version ?? 0 }] : [],
                )}
                projectsOffline={listing.latest?.offline ?? false}
                onOpen={(id) => props.onNavigate(studioRoute(id))}
              />
            </Suspense>
          </Show>
        </Show>
        <Show when={!isLibrary()}>
          <ListingNotice
            listing={listing.latest}
            isLoading={listing.loading}
            onRetry={() => void refetch()}
          />
          <Show
            when={isFirstLoad() || currentTeam() || projects().length > 0}
            fallback={
              <Show when={!listing.latest?.unreadable}>
                <DashboardEmptyState
                  unavailable={listing.latest?.offline ?? false}
                  onCreate={props.onCreateProject}
                />
              </Show>
            }
          >
            <CardGrid isLoading={isFirstLoad()}>
              <Show when={!isPhoneBrowser()}>
                <NewProjectCard onCreate={props.onCreateProject} />
              </Show>
              <Show
                when={!isFirstLoad()}
                fallback={<ProjectGridSkeleton count={3} label="Loading recent projects" />}
              >
                {/* Elsewhere the card for a new one stands here. */}
                <Show when={isPhoneBrowser() && personal().length === 0}>
                  <p class="col-span-full text-muted-foreground">No projects of your own yet.</p>
                </Show>
                <For each={personal()}>
                  {(project) => (
                    <HomeProjectCard
                      project={project}
                      ownerId={props.ownerId}
                      source={source}
                      actions={actions}
                      onOpen={() => open(project)}
                    />
                  )}
                </For>
              </Show>
            </CardGrid>
          </Show>
        </Show>
        <Show when={phoneProject()}>
          {(project) => (
            <PhoneProjectNotice
              project={project()}
              source={source}
              offline={listing.latest?.offline ?? false}
              onClose={() => setPhoneProject(null)}
            />
          )}
        </Show>
      </section>
      <Show when={!isLibrary() && currentTeam()}>
        {(team) => (
          <TeamSection
            name={team().name}
            ownerId={props.ownerId}
            projects={projects().filter(isTeamProject)}
            isLoading={isFirstLoad()}
            actions={actions}
            onOpen={open}
            onNavigate={props.onNavigate}
          />
        )}
      </Show>
      <Suspense>
        <ProjectTemplatesShelf onNavigate={props.onNavigate} />
        <TemplateBrowser
          projects={{
            listing: isFirstLoad() ? undefined : listing.latest,
            isLoading: listing.loading,
            ownerId: props.ownerId,
            source,
            // What is on this device costs next to nothing to read.
            onMenuOpen: () => (props.ownerId ? freshness.freshen() : void refetch()),
            onRetry: () => void refetch(),
          }}
          onNavigate={props.onNavigate}
        />
      </Suspense>
    </main>
  );
}

/** What belongs to the person's team, a row of it. */
function TeamSection(props: {
  name: string;
  ownerId: string | null;
  projects: DashboardProject[];
  isLoading: boolean;
  actions: ProjectActions;
  onOpen: (project: DashboardProject) => void;
  onNavigate: (path: string) => void;
}) {
  const mayCreate = () => canCreateTeamProjects() && !isPhoneBrowser();
  return (
    <section aria-label={props.name} class="mt-10">
      <div class="mb-3 flex h-7 items-center justify-between gap-4">
        <h2 class="truncate font-medium text-base">{props.name}</h2>
        <Show when={!isPhoneBrowser()}>
          <Button variant="link" onClick={() => props.onNavigate("/projects/team")}>
            Team folder
          </Button>
        </Show>
      </div>
      <CardGrid isLoading={props.isLoading}>
        <Show when={mayCreate()}>
          <NewProjectCard
            title={`New project in ${props.name}`}
            detail={`Shared with ${props.name}`}
            onCreate={() => void startTeamProject((id) => props.onNavigate(studioRoute(id)))}
          />
        </Show>
        <Show
          when={!props.isLoading}
          fallback={<ProjectGridSkeleton count={3} label={`Loading ${props.name} projects`} />}
        >
          <For each={props.projects.slice(0, CARDS_BESIDE_TEAM - (mayCreate() ? 1 : 0))}>
            {(project) => (
              <HomeProjectCard
                project={project}
                ownerId={props.ownerId}
                source={dashboardProjectSource}
                actions={props.actions}
                onOpen={() => props.onOpen(project)}
              />
            )}
          </For>
          <Show when={props.projects.length === 0}>
            <p class="col-span-full max-w-120 text-muted-foreground lg:col-span-2">
              {mayCreate()
                ? `Nothing here yet. Start a new project here, or right-click one of your projects and choose Move to ${props.name}. Everyone in ${props.name} can open it then.`
                : "Nothing here yet. Projects your team shares will show up here."}
            </p>
          </Show>
        </Show>
      </CardGrid>
    </section>
  );
}

export function NewProjectCard(props: { title?: string; detail?: string; onCreate: () => void }) {
  return (
    <button
      type="button"
      class="group block self-start rounded-lg text-left"
      onClick={() => props.onCreate()}
    >
      <span
        class={`${pictureClass} bg-muted group-hover:text-foreground group-hover:ring-1 group-hover:ring-border-input`}
      >
        <Icon name="plus-add" />
      </span>
      <CardTitle>{props.title ?? "New project"}</CardTitle>
      <Show when={props.detail}>
        <span class="block truncate text-muted-foreground">{props.detail}</span>
      </Show>
    </button>
  );
}

/** Says which projects a list lacks, and offers to read it again. */
export function ListingNotice(props: { listing?: ProjectListing; isLoading: boolean; onRetry: () => void }) {
  const text = () => {
    if (props.listing?.unreadable)
      return "The list of projects on this device can’t be read. The projects themselves are untouched.";
    return props.listing?.projects.length
      ? "Cloud projects are unavailable. Showing projects saved on this device."
      : "Couldn’t load your projects. Try again when you’re connected.";
  };
  return (
    <Show when={props.listing?.offline || props.listing?.unreadable}>
      <Notice
        kind="warning"
        class="mb-4"
        action={<RetryButton busy={props.isLoading} onRetry={props.onRetry} />}
      >
        {text()}
      </Notice>
    </Show>
  );
}

export function DashboardEmptyState(props: { unavailable: boolean; onCreate: () => void }) {
  return (
    <div class="grid justify-items-center pt-12 pb-6">
      <div class="mb-7 grid aspect-video w-52 place-items-center bg-black text-[#5a5a5a] shadow-[0_0_0_16px_var(--color-canvas)]">
        <Icon name="velk-logo" class="size-9 p-0" />
      </div>
      <EmptyState
        page
        class="pt-0"
        title={
          props.unavailable
            ? "Your work will appear here when it’s available"
            : "Make room for your next idea"
        }
        action={
          !props.unavailable &&
          !isPhoneBrowser() && <Button onClick={() => props.onCreate()}>Create a project</Button>
        }
      >
        {props.unavailable
          ? "You can still open Studio to find projects on this device."
          : isPhoneBrowser()
            ? "Start a project in Studio on a computer. Your recent projects will be right here."
            : "Start a project in Studio. Your recent projects and their media will be right here."}
      </EmptyState>
    </div>
  );
}
