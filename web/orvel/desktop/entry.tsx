/*
 * Mounts Orvel in a tab of the desktop application once the host has named the signed-in person.
 * Two signals decide what is seen: neither set gives the skeleton, a viewer gives the application,
 * and a failure gives a button to sign in again. They are set together, at the start and when a
 * renewal finds somebody else. One abort signal, ended on disposal, closes the session questions
 * and the listening for news of the viewer.
 */
import type { DesktopOrvelViewer } from "@contracts/orvel-desktop";
import {
  desktopOriginalPath,
  isOrvelSolidDesktopDocument,
  ORVEL_SOLID_DESKTOP_BASE,
  pathOf,
} from "@contracts/orvel-paths";
import { Button, TextMenu, Toaster } from "@ui/kit";
import { ignoreSecondPress, markPointing, ThemePreferenceProvider } from "@ui/theme";
import { createSignal, Match, onCleanup, onMount, Show, Switch } from "solid-js";
import { OrvelHost } from "../app/host";
import { prefetchOrvelPlace } from "../app/prefetch-place";
import { OrvelEntrySkeleton } from "../wall/entry-skeleton";
import { followDesktopViewer, loadDesktopSession, pickFromDesktopLibrary } from "./host-messages";
import { routeExternalLinks } from "./links";

const goTo = (address: string) => location.assign(address);

/** The desktop application takes this for the wish to sign in anew, and leads back here. */
function signInAgain(): void {
  // The way back is encoded as one parameter, so characters such as & or ? in it stay part of it.
  goTo(`/orvel-entry?return=${encodeURIComponent(desktopOriginalPath(pathOf(location)))}`);
}

/** All of Orvel as the page that a tab of the desktop application shows, for whoever is signed in there. */
export function OrvelDesktopEntry(props: {
  /** Stands in for the browser's own way to another page. */
  goTo?: (address: string) => void;
}) {
  const [viewer, setViewer] = createSignal<DesktopOrvelViewer | null>(null);
  const [hasFailed, setFailed] = createSignal(false);
  const page = new AbortController();

  function show(next: DesktopOrvelViewer | null): void {
    if (page.signal.aborted) return;
    // Starts these requests before the viewer is set, so they are under way when OrvelHost is
    // built.
    if (next) prefetchOrvelPlace(next.id, ORVEL_SOLID_DESKTOP_BASE);
    setViewer(next);
    setFailed(!next);
  }

  async function resynchronize(): Promise<boolean> {
    let next: DesktopOrvelViewer | null;
    try {
      next = await loadDesktopSession(true, page.signal);
    } catch {
      // No answer says nothing of who is signed in, and an upload may be under way.
      return false;
    }
    // The same person gives true, and nobody where nobody was shown gives false. Another person,
    // or none in place of one, replaces the page by the failure screen.
    if (next?.id === viewer()?.id) return next !== null;
    show(null);
    return false;
  }

  onMount(() => {
    document.documentElement.dataset.orvelSolidDesktop = "true";
    onCleanup(routeExternalLinks(props.goTo ?? goTo));
    onCleanup(markPointing());
    onCleanup(ignoreSecondPress());
    const isAtHome = isOrvelSolidDesktopDocument(location.href, location.origin);
    // At another address, or without the application's flag, the page fails at once and asks the
    // host nothing.
    if (!isAtHome || window.velkOrvelDesktop?.solidEnabled !== true) return show(null);
    loadDesktopSession(false, page.signal).then(show, () => show(null));
    // Only news of the person shown is taken; before the first answer there is no id to match, and
    // it is dropped. OrvelHost is keyed by id, so a new name or photo reaches it without building
    // it anew.
    followDesktopViewer((next) => next.id === viewer()?.id && setViewer(next), page.signal);
  });
  onCleanup(() => page.abort());

  return (
    <ThemePreferenceProvider initialColorMode="dark">
      <Switch
        fallback={
          <main aria-busy="true" class="relative h-screen">
            <span role="status" class="sr-only">
              Loading inspiration
            </span>
            <OrvelEntrySkeleton />
          </main>
        }
      >
        <Match when={hasFailed()}>
          <main role="status" class="grid h-screen place-content-center justify-items-center gap-4 text-sm">
            <p>Orvel could not finish opening. </p>
            <Button variant="secondary" onClick={signInAgain}>
              Try again
            </Button>
          </main>
        </Match>
        <Match when={viewer()}>
          <Show when={viewer()?.id} keyed>
            {(id) => (
              <OrvelHost
                viewer={viewer() ?? { id }}
                routeBase={ORVEL_SOLID_DESKTOP_BASE}
                resynchronize={resynchronize}
                library={pickFromDesktopLibrary}
                onAuthRequired={signInAgain}
              />
            )}
          </Show>
        </Match>
      </Switch>
      <TextMenu />
      <Toaster />
    </ThemePreferenceProvider>
  );
}
