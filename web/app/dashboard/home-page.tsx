/*
 * Draws the home page: a greeting, the launchers of the apps, the person's work and the templates.
 * The outer component reads the account and the address and hands them down as plain props with
 * the callbacks for moving on; the inner one draws from those. One set of projects is created
 * there and shared by the work section and the template browser, so both show the same listing and
 * reload it together. The templates are loaded lazily, after the rest of the page can be seen.
 */
import { newProjectId } from "@document/store/projects";
import { isDesktopApp, loadPart } from "@ground/page";
import { APP_IDENTITY, createSettingSignal, pageSettings } from "@ground/settings";
import { splitUserName } from "@service/session";
import { useNavigate, useSearchParams } from "@solidjs/router";
import { useAuth } from "@ui/controls";
import { AppMark, LivingMark } from "@ui/icons";
import { Tooltip, TooltipContent, TooltipTrigger } from "@ui/kit";
import { createEffect, For, lazy, Show, Suspense, useContext } from "solid-js";
import { FeedbackPrompt } from "../feedback/feedback-prompt";
import { loadEditorAhead } from "../later-files";
import { pageClass } from "../projects/card";
import { dashboardProjectSource } from "../projects/project-list";
import { PageAccountCorner } from "../rail/account-corner";
import { dashboardLaunchers } from "../rail/launchers";
import { ToolRailContext } from "../rail/tool-rail";
import { useOrvelOptIn } from "../root/orvel-opt-in";
import { openRouteOrRecorder } from "../root/recorder-route";
import { studioRoute } from "../root/routes";
import { createHomeProjects } from "./home-projects";
import { type HomeTab, YourWork } from "./your-work";

// Both come together: the one above would move the other.
const TemplateBrowser = lazy(() => loadPart(() => import("../templates/template-browser")));
const ProjectTemplatesShelf = lazy(() => loadPart(() => import("../templates/published/shelf")));

export default function DashboardHome() {
  const auth = useAuth();
  const navigate = useNavigate();
  const [query] = useSearchParams();
  loadEditorAhead();
  const firstName = () => {
    const { first, last } = splitUserName(auth.user());
    // Falls back to the first word of the last name, then to null: an empty first name with the
    // last name “Lee Park” gives “Lee”. An empty string would slip through ?? and leave a greeting
    // without a name, hence the ||.
    return first || last.split(" ")[0] || null;
  };
  // Only “library” in the address picks that tab; anything else, or nothing, means the projects.
  // The id of a new project is drawn at the click, so each click leads to a project of its own.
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
  // The page may stand without a rail around it. That counts as a rail that isn't visible, so
  // outside the desktop app the page then shows its own mark.
  const rail = useContext(ToolRailContext);
  const orvel = useOrvelOptIn();
  // Handed over as a function, so that the projects are looked up anew when the owner changes.
  const projects = createHomeProjects(() => props.ownerId);
  /** Who has made nothing yet isn't back. Until that is known, the page goes by what it found here last. */
  const [wasHere, setWasHere] = createSettingSignal(pageSettings().define<boolean>("home.wasHere", false));
  // Only an answer that really came may change the setting. A failed lookup also yields an empty
  // list, marked as offline, and would otherwise greet somebody with many projects as new.
  createEffect(
    () => !projects.isFirstLoad() && !projects.isOffline() && setWasHere(projects.all().length > 0),
  );
  // Both halves cope with a missing name: “Welcome back” stands alone, while a newcomer without a
  // name is welcomed to the application instead.
  const greeting = () => {
    if (wasHere()) return props.firstName ? `Welcome back, ${props.firstName}` : "Welcome back";
    return props.firstName ? `Welcome, ${props.firstName}` : `Welcome to ${APP_IDENTITY.name}`;
  };

  // The lazy parts have a Suspense of their own without a fallback. Without it, waiting for their
  // code would suspend whatever boundary lies further out, and the greeting and the projects with
  // it.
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
        <h1 class="truncate font-medium text-2xl tracking-[-0.02em] phone:text-xl">{greeting()}</h1>
        <PageAccountCorner />
      </header>
      <Show when={dashboardLaunchers().length > 1}>
        <nav
          aria-label="Apps"
          class="mt-6 flex flex-wrap gap-x-9 gap-y-5 phone:grid phone:max-w-90 phone:grid-cols-4 phone:justify-items-center phone:gap-x-2"
        >
          <For each={dashboardLaunchers(orvel)}>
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
      <YourWork
        projects={projects}
        ownerId={props.ownerId}
        initialTab={props.initialTab}
        onNavigate={props.onNavigate}
        onCreateProject={props.onCreateProject}
      />
      <Suspense>
        <ProjectTemplatesShelf onNavigate={props.onNavigate} />
        <TemplateBrowser
          projects={{
            listing: projects.isFirstLoad() ? undefined : projects.listing(),
            isLoading: projects.isLoading(),
            ownerId: props.ownerId,
            source: dashboardProjectSource,
            onMenuOpen: projects.freshen,
            onRetry: projects.reload,
          }}
          onNavigate={props.onNavigate}
        />
      </Suspense>
    </main>
  );
}
