/*
 * Puts the application together: which page answers to which path, and what stands around the
 * pages. The router keeps `Layout` as its root and swaps the matched page inside it, and most
 * pages are loaded when they are first shown. A few small components just redirect, such as older
 * paths to the first page, or the first page to the studio. Dialogs, toasts and the version
 * watcher stand beside the page and so outlast a change of path.
 */
import { canonicalDesktopPath, DESKTOP_STUDIO } from "@contracts/tabs";
import "@editor/notices";
import { isDesktopApp } from "@ground/page";
import { isFeatureOff } from "@ground/settings";
import { currentUser } from "@service/session";
import {
  HashRouter,
  Navigate,
  Route,
  Router,
  useLocation,
  useNavigate,
  useSearchParams,
} from "@solidjs/router";
import { laterPage, onDemand } from "@ui/controls";
import { PageSpinner, TextMenu, Toaster } from "@ui/kit";
import { ignoreSecondPress, markPointing, ThemePreferenceProvider } from "@ui/theme";
import { createEffect, type JSX, lazy, onCleanup, type ParentProps, Show, Suspense } from "solid-js";
import { DashboardOverlayHost } from "./account/overlays";
import { CONFIRM_EMAIL_PATH, RESET_PASSWORD_CONFIRM_PATH } from "./forms/wording";
import { PhoneRouteGate } from "./rail/phone-gate";
import { OpeningProjectScreen } from "./root/opening-screen";
import { ProblemPage } from "./root/problem-page";
import { QuestionDialog } from "./root/question";
import { openRouteOrRecorder } from "./root/recorder-route";
import { pendingShareLoginTarget } from "./shared-view/visit";
import { AuthProvider } from "./sign-in/auth-provider";
import { SignInGates } from "./sign-in/gates";
import { VersionWatcher } from "./start/version-watcher";
import { DesktopTabHost } from "./tabs/desktop-tab-host";

/** A page that loads when it is first shown, or says that it can't: without a connection a reload would lead nowhere. */
const page = (load: Parameters<typeof laterPage>[0]) =>
  laterPage(load, (props) => (
    <ProblemPage
      title="This page couldn’t be loaded"
      onRetry={() => props.onRetry()}
      isRetrying={props.isRetrying}
    >
      It comes by itself as soon as there is a connection.
    </ProblemPage>
  ));

const DashboardHome = page(() => import("./dashboard/home-page"));
/**
 * Two pages come from this module: its default export is the page of all projects, and the team
 * page is a named one. The browser loads the module once for both.
 */
const projectPages = () => import("./dashboard/project-grid");
const AllProjectsPage = page(projectPages);
/**
 * A page loader has to give its component as `default`, so the named export is wrapped.
 */
const TeamProjectsPage = page(async () => ({ default: (await projectPages()).TeamProjectsPage }));
const LibraryPage = page(() => import("./library/library-page"));
const ProjectPageRoot = page(() => import("./studio/project-page"));
const SharedViewRoute = page(() => import("./shared-view/shared-view-page"));
const TasteRoute = page(() => import("./taste/taste-page"));
const CreationsPageRoute = page(() => import("./production/production-page"));
const TemplatesPage = page(() => import("./templates/published/templates-page"));
const StockBrowser = page(() => import("./stock/stock-page"));
/**
 * The choice is made inside the loader, so just the module that fits the desktop application or
 * the browser is fetched.
 */
const OrvelPage = page(() => (isDesktopApp() ? import("./orvel/tab-page") : import("./orvel/orvel-page")));
/**
 * Holds both pages that mailed links lead to, as named exports; each is wrapped as `default`
 * below.
 */
const mailedLinkPages = () => import("./sign-in/mailed-link-pages");
const PasswordResetPage = page(async () => ({ default: (await mailedLinkPages()).PasswordResetPage }));
const EmailChangeConfirmPage = page(async () => ({
  default: (await mailedLinkPages()).EmailChangeConfirmPage,
}));

// It needs the list of projects, which the first page doesn't wait for.
const DeviceProjectsOffer = onDemand(
  async () => (await import("./projects/device-projects")).default,
  // Nobody waits for it.
  () => null,
);

/**
 * The import stands inside a function, so the gallery is fetched only when its route is opened,
 * and that route exists in development alone.
 */
const loadKitGallery = async () => ({ default: (await import("@ui/controls/gallery")).KitGallery });

function Layout(props: ParentProps) {
  // `markPointing` runs right here, and what it returns is kept as the cleanup for when the layout
  // goes away. The next line works the same way.
  onCleanup(markPointing());
  onCleanup(ignoreSecondPress());
  // The order of nesting matters. What stands inside `AuthProvider` can use the session.
  // `Suspense` encloses the page alone, so while a page loads, the spinner takes the place of the
  // page and leaves the desktop tabs, the overlays and the sign-in gates standing.
  return (
    <ThemePreferenceProvider>
      <AuthProvider>
        <DesktopTabHost>
          <PhoneRouteGate>
            <Suspense fallback={<PageSpinner label="Loading the page" class="h-full" />}>
              {props.children}
            </Suspense>
          </PhoneRouteGate>
        </DesktopTabHost>
        <DashboardOverlayHost />
        <SignInGates />
        <DeviceProjectsOffer />
      </AuthProvider>
      <QuestionDialog />
      <TextMenu />
      <Toaster />
      <VersionWatcher />
    </ThemePreferenceProvider>
  );
}

/** The pages by their paths. */
function routes(): JSX.Element {
  // A feature that is off is treated in two ways: the "/orvel" paths get no route and end at
  // "*404", while "/library" keeps its route and leads to the first page. The last route takes
  // whatever no other one matches.
  return (
    <>
      <Route path="/" component={StartPage} />
      <Route path="/home" component={ToDashboard} />
      <Route path="/auth/callback" component={ToStart} />
      <Route path={RESET_PASSWORD_CONFIRM_PATH} component={PasswordResetPage} />
      <Route path={CONFIRM_EMAIL_PATH} component={EmailChangeConfirmPage} />
      <Route path="/record" component={RecordRoutePage} />
      <Route path="/projects" component={AllProjectsPage} />
      <Route path="/projects/team" component={TeamProjectsPage} />
      <Route path="/studio" component={StudioPage} />
      <Route path="/view/:token" component={SharedViewRoute} />
      <Route path="/stock" component={StockBrowser} />
      <Route path="/templates" component={TemplatesPage} />
      <Route path="/taste" component={TasteRoute} />
      <Route path="/production" component={CreationsPageRoute} />
      {!isFeatureOff("home.launcher-orvel") && (
        <Route path={["/orvel/*", "/orvel-solid/*", "/orvel-entry"]} component={OrvelPage} />
      )}
      {/* The kit at a glance, for whoever changes it. */}
      {import.meta.env.DEV && <Route path="/kit" component={lazy(loadKitGallery)} />}
      <Route path="/library" component={isFeatureOff("web.library-page") ? ToStart : LibraryPage} />
      <Route path="*404" component={NotFoundPage} />
    </>
  );
}

/** The desktop process serves one file, so its pages are told apart behind the "#". */
export function AppRoot() {
  // With the hash router, "/studio?project=7" stands in the address as "#/studio?project=7", and
  // the part before the "#" stays the same file. Both routers get the same routes and layout.
  return "desktop" in globalThis ? (
    <HashRouter root={Layout}>{routes()}</HashRouter>
  ) : (
    <Router root={Layout}>{routes()}</Router>
  );
}

/** Older links name a project on the first page. */
function StartPage() {
  const location = useLocation();
  // `URL` needs a whole address, so a filler host is put before the search part; the path is plain
  // "/". The shared rule for desktop paths then decides whether this search part belongs to the
  // studio.
  const leadsToStudio = () =>
    canonicalDesktopPath(new URL(`http://app.invalid/${location.search}`)) === DESKTOP_STUDIO;
  const navigate = useNavigate();
  // Whoever came from a shared project to sign in goes on there.
  createEffect(() => {
    // While nobody is signed in, the pending target isn't even asked for. The effect runs again
    // when the user changes, so it also catches a sign-in that happens on this page.
    const target = currentUser() && pendingShareLoginTarget();
    // Replaces the entry in the history, so that going back doesn't land here and get sent on
    // again.
    if (target) navigate(target, { replace: true });
  });
  // The search part is carried over, so "/?project=7" arrives in the studio with its project still
  // named. Otherwise the dashboard is shown under the first page's own address.
  return (
    <Show when={leadsToStudio()} fallback={<DashboardHome />}>
      <Navigate href={DESKTOP_STUDIO + location.search} />
    </Show>
  );
}

/** The editor is the largest part of the application: what covers a project that opens covers its arrival, too. */
function StudioPage() {
  // This inner `Suspense` takes precedence over the one in `Layout`, so its spinner doesn't appear
  // while the editor loads. With a project in the address the opening screen is shown; without one
  // the place stays empty.
  const [query] = useSearchParams<{ project?: string }>();
  return (
    <Suspense
      fallback={<Show when={query.project}>{(id) => <OpeningProjectScreen projectId={id()} />}</Show>}
    >
      <ProjectPageRoot />
    </Suspense>
  );
}

/**
 * Drops the search part of the address, unlike `ToDashboard`.
 */
const ToStart = () => <Navigate href="/" />;

/**
 * Keeps the search part, so "/home?dashboard=team" becomes "/?dashboard=team" and still names the
 * section to open.
 */
function ToDashboard() {
  return <Navigate href={`/${useLocation().search}`} />;
}

/** The recorder has a window of its own; behind it stands the dashboard. */
function RecordRoutePage() {
  const navigate = useNavigate();
  // Isn't waited for: the redirect below is returned at once, while the recorder opens on its own.
  // With the feature off, the redirect is all that happens.
  if (!isFeatureOff("home.launcher-recorder")) void openRouteOrRecorder("/record", navigate);
  return <ToStart />;
}

/**
 * Gets no `onRetry`, unlike the page for failed loading, since trying again wouldn't make the path
 * exist.
 */
const NotFoundPage = () => (
  <ProblemPage title="This page doesn’t exist">
    The address may be misspelt, or what it led to is gone.
  </ProblemPage>
);
