/*
 * Shows a person's recent projects or their media library under one heading, and a section for
 * their team below the projects. `YourWork` holds the chosen tab and the project picked on a
 * phone, and makes the one set of project actions that both card lists share. Project data comes
 * in through the accessors of `projects`; a click on a card goes back up through `open`, which
 * either navigates or raises the phone notice. `RecentProjects` and `TeamSection` each decide
 * between skeleton, cards and empty text, and both draw their cards with `ProjectCards`.
 */
import { isFeatureOff } from "@ground/settings";
import { onDemand } from "@ui/controls";
import { Button, EmptyState, PageSpinner, Tabs, TabsSegment, TabsSegments } from "@ui/kit";
import { createSignal, For, Show, untrack } from "solid-js";
import reel from "../forms/reel.webp";
import {
  CardGrid,
  CardGridSection,
  ListingNotice,
  NewProjectCard,
  ProjectGridSkeleton,
} from "../projects/card";
import { createProjectActions, type ProjectActions } from "../projects/project-actions";
import { type DashboardProject, dashboardProjectSource, isTeamProject } from "../projects/project-list";
import { isPhoneBrowser } from "../root/device";
import { studioRoute } from "../root/routes";
import { startTeamProject } from "../team/move-to-team";
import { canCreateTeamProjects, currentTeam } from "../team/team";
import { HomeProjectCard } from "./home-project-card";
import { CARDS_BESIDE_TEAM, type HomeProjects } from "./home-projects";

const PhoneProjectNotice = onDemand(async () => (await import("./phone-project-notice")).default);
/**
 * The import runs inside the function, so loading the dashboard doesn't pull in the media
 * library's code with it.
 */
const MediaLibraryTab = onDemand(
  async () => (await import("@library/saved")).MediaLibraryTab,
  () => <PageSpinner label="Loading media" class="py-24" />,
);

/**
 * `as const` keeps the ids as literals, which makes `HomeTab` the union "projects" | "library". A
 * tab added here widens that type by itself, but `isLibrary` knows only the one id, so a third tab
 * would show the recent projects until the view below handles it.
 */
const HOME_TABS = [
  { id: "projects", label: "Recent projects" },
  { id: "library", label: "Media library" },
] as const;
export type HomeTab = (typeof HOME_TABS)[number]["id"];

/** What the person has made and saved lately, and below it what belongs to their team. */
export function YourWork(props: {
  projects: HomeProjects;
  /**
   * Null hides the tabs and with them the media library. A change from one id to another rebuilds
   * the library tab, because its `Show` is keyed on this value.
   */
  ownerId: string | null;
  /**
   * Read once, when the component is set up. A later change of this prop doesn't move the person
   * to another tab.
   */
  initialTab: HomeTab;
  onNavigate: (path: string) => void;
  onCreateProject: () => void;
}) {
  // Taken out of the props once, so a different `HomeProjects` object passed later would go
  // unnoticed. Updates arrive through its accessors, which are called inside the markup and
  // tracked there.
  const { projects } = props;
  const actions = createProjectActions();
  const [tab, setTab] = createSignal(untrack(() => props.initialTab));
  const hasTabs = () => !isFeatureOff("home.media-library-tab") && props.ownerId !== null;
  // Both conditions are needed because `tab` keeps its value while the tabs are hidden. With
  // `tab()` at "library" and `ownerId` turning null, this gives false and the recent projects
  // appear; once an id is back, the library shows again.
  const isLibrary = () => hasTabs() && tab() === "library";
  /** The editor needs a computer, so on a phone a project only tells how to go on there. */
  const [phoneProject, setPhoneProject] = createSignal<DashboardProject | null>(null);
  // Shared by the recent and the team cards, so both act alike: on a phone the project goes into
  // `phoneProject`, which mounts the notice, and elsewhere the page changes to the project's
  // studio route.
  const open = (project: DashboardProject) =>
    isPhoneBrowser() ? setPhoneProject(project) : props.onNavigate(studioRoute(project.id));

  return (
    <>
      <section aria-label="Your work" class="mt-10">
        <div class="mb-3 flex h-7 items-center justify-between phone:h-11">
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
              <Show when={projects.all().length > 0 && !isPhoneBrowser()}>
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
        <Show
          when={isLibrary()}
          fallback={
            <RecentProjects
              projects={projects}
              ownerId={props.ownerId}
              actions={actions}
              onOpen={open}
              onCreate={props.onCreateProject}
            />
          }
        >
          {/* Another person's files are looked through anew. */}
          <Show when={props.ownerId} keyed>
            <MediaLibraryTab
              projects={projects
                .all()
                .flatMap(({ cloud, name }) =>
                  cloud ? [{ ...cloud, name, version: cloud.version ?? 0 }] : [],
                )}
              projectsOffline={projects.isOffline()}
              onOpen={(id) => props.onNavigate(studioRoute(id))}
            />
          </Show>
        </Show>
        <Show when={phoneProject()}>
          {(project) => (
            <PhoneProjectNotice
              project={project()}
              source={dashboardProjectSource}
              offline={projects.isOffline()}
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
            projects={projects.all().filter(isTeamProject)}
            isLoading={projects.isFirstLoad()}
            actions={actions}
            onOpen={open}
            onNavigate={props.onNavigate}
          />
        )}
      </Show>
    </>
  );
}

/**
 * Draws cards for whatever list it is given, without cutting or sorting it. `For` goes by object
 * identity: a project that is the same object after an update keeps its card, while a fresh object
 * for the same project gets a new one.
 */
function ProjectCards(props: {
  projects: readonly DashboardProject[];
  ownerId: string | null;
  actions: ProjectActions;
  onOpen: (project: DashboardProject) => void;
}) {
  return (
    <For each={props.projects}>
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
  );
}

/**
 * Picks what stands under the listing notice. The first load shows the grid with a skeleton, and a
 * person with a team or with any project gets the grid too. Only when all three are missing does
 * the empty state take over, and it stays away if the listing is marked unreadable, which leaves
 * the notice alone.
 */
function RecentProjects(props: {
  projects: HomeProjects;
  ownerId: string | null;
  actions: ProjectActions;
  onOpen: (project: DashboardProject) => void;
  onCreate: () => void;
}) {
  // These are functions, so taking them out of the object loses no updates as long as they are
  // called in the markup. `all` decides whether the grid appears, while `recent` fills it, so the
  // grid can stand with no project cards.
  const { listing, isLoading, isFirstLoad, isOffline, all, recent, reload } = props.projects;
  return (
    <>
      <ListingNotice listing={listing()} isLoading={isLoading()} onRetry={reload} />
      <Show
        when={isFirstLoad() || currentTeam() || all().length > 0}
        fallback={
          <Show when={!listing()?.unreadable}>
            <DashboardEmptyState unavailable={isOffline()} onCreate={props.onCreate} />
          </Show>
        }
      >
        <CardGrid isLoading={isFirstLoad()}>
          <Show when={!isPhoneBrowser()}>
            <NewProjectCard onCreate={props.onCreate} />
          </Show>
          <Show
            when={!isFirstLoad()}
            fallback={<ProjectGridSkeleton count={3} label="Loading recent projects" />}
          >
            {/* Elsewhere the card for a new one stands here. */}
            <Show when={isPhoneBrowser() && recent().length === 0}>
              <p class="col-span-full text-muted-foreground">No projects of your own yet.</p>
            </Show>
            <ProjectCards
              ownerId={props.ownerId}
              actions={props.actions}
              onOpen={props.onOpen}
              projects={recent()}
            />
          </Show>
        </CardGrid>
      </Show>
    </>
  );
}

/**
 * `unavailable` is looked at before the device, so its wording is the same on a phone and on a
 * computer. The button needs both an available list and a computer; on a phone the text points to
 * one instead.
 */
export function DashboardEmptyState(props: { unavailable: boolean; onCreate: () => void }) {
  return (
    <div class="grid justify-items-center pt-12 pb-6">
      {/* A film on its canvas. */}
      <div
        aria-hidden="true"
        class="mb-7 aspect-video w-52 bg-[length:auto_100%] bg-[position:-440px_0] shadow-[0_0_0_16px_var(--color-canvas)]"
        style={{ "background-image": `url(${reel})` }}
      />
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

/** What belongs to the person's team, a row of it. */
function TeamSection(props: {
  name: string;
  ownerId: string | null;
  /**
   * The team's whole list, already filtered by `YourWork`. It is cut to one row only where the
   * cards are drawn, so the check for an empty team looks at the full length.
   */
  projects: DashboardProject[];
  isLoading: boolean;
  actions: ProjectActions;
  onOpen: (project: DashboardProject) => void;
  onNavigate: (path: string) => void;
}) {
  // Steers three things that have to agree: whether the card for a new project stands, how many
  // projects fit beside it, and which empty text is shown. That card takes one place of the row,
  // so with N for `CARDS_BESIDE_TEAM` there are N - 1 projects next to it, or N without it.
  const mayCreate = () => canCreateTeamProjects() && !isPhoneBrowser();
  // The card for a new project sits outside the loading check and is there while the skeleton
  // still shows. The empty text sits inside it, so a team isn't called empty before its projects
  // have loaded.
  return (
    <CardGridSection
      title={props.name}
      class="mt-10"
      isLoading={props.isLoading}
      controls={
        <Show when={!isPhoneBrowser()}>
          <Button variant="link" onClick={() => props.onNavigate("/projects/team")}>
            Team folder
          </Button>
        </Show>
      }
    >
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
        <ProjectCards
          ownerId={props.ownerId}
          actions={props.actions}
          onOpen={props.onOpen}
          projects={props.projects.slice(0, CARDS_BESIDE_TEAM - (mayCreate() ? 1 : 0))}
        />
        <Show when={props.projects.length === 0}>
          <p class="col-span-full max-w-120 text-muted-foreground lg:col-span-2">
            {mayCreate()
              ? `Nothing here yet. Start a new project here, or right-click one of your projects and choose Move to ${props.name}. Everyone in ${props.name} can open it then.`
              : "Nothing here yet. Projects your team shares will show up here."}
          </p>
        </Show>
      </Show>
    </CardGridSection>
  );
}
