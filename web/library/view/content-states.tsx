/*
 * Chooses the message shown in place of files and draws it with at most one button. `NothingHere`
 * first waits out loading, then tests the causes from the outermost inwards: no place, no list, a
 * project that won't open, a search or filter, an empty folder, and last a place without media.
 * The first cause that fits wins, so the order of the tests decides what is said. Each cause
 * becomes a plain `State`, which `StateText` renders.
 */
import { openSignIn, RetryButton } from "@ui/controls";
import type { IconName } from "@ui/icons";
import { Button, EmptyState, Spinner } from "@ui/kit";
import { createSignal, Match, onCleanup, Show, Switch } from "solid-js";
import { libraryListingStore } from "../account";
import { targetAcceptsKind } from "../picker";
import type { LibraryContents } from "./contents";
import { useLibrary } from "./context";

/**
 * Milliseconds before the spinner appears.
 */
const SLOW_MS = 200;

interface State {
  icon?: IconName;
  title: string;
  body?: string;
  /** It could not be had. */
  retry?: () => unknown;
  action?: { label: string; run: () => void };
}

/**
 * With both a search and a kind set, clearing the search is offered first; if still nothing
 * matches, the button then resets the kind.
 */
const noMatches = (contents: LibraryContents): State => ({
  icon: "search",
  title: "No matching files",
  action: contents.isSearching()
    ? { label: "Clear search", run: () => contents.searchFor("") }
    : { label: "Show all kinds", run: () => contents.setFilter("ALL") },
});

/** There are files, but the search or the chosen kind leaves none. */
export const NoMatchingFiles = () => <StateText state={noMatches(useLibrary().contents)} />;

/** Why nothing is listed: it is on its way, could not be had, or there is nothing. */
export function NothingHere() {
  const { places, contents, files, mode, target, world, props } = useLibrary();
  const { listing, error, refresh } = libraryListingStore;
  const { projects } = places;
  // What counts as loading depends on the place. The account waits until it has a list or an
  // error, another project while it opens, and no place at all while the projects load. The
  // current project does not wait.
  const isLoading = () => {
    const home = places.home();
    if (home === "account") return !listing() && !error();
    return home === "other" ? projects.isOpening() : home === undefined && projects.areLoading();
  };
  // Used when the account's list is missing and when there is no place because of a missing
  // sign-in. The body names what still works: choosing from the computer, or the files of the open
  // project.
  const accountState = (): State => {
    const body =
      mode === "files"
        ? "You can still choose files from your computer."
        : world && "You can still use the files in this project.";
    if (error() !== "signed-out")
      return { icon: "alert-warning", title: "Could not load your media library", body, retry: refresh };
    // Unlike a failed load, a missing sign-in can't be cured by a retry, so signing in is offered
    // instead.
    return {
      icon: "lock-closed-small",
      title: "Sign in to see your media library",
      body: body ?? "It holds the media of all your projects.",
      action: { label: "Sign in", run: openSignIn },
    };
  };
  const state = (): State => {
    const home = places.home();
    // Without any place, a missing sign-in is named before a failed project list, and both before
    // the claim that there are no projects.
    if (!home) {
      if (error() === "signed-out") return accountState();
      if (projects.listError())
        return {
          icon: "project",
          title: "Could not load your projects",
          body: projects.listError()!,
          retry: projects.loadProjectList,
        };
      const { onShowSaved } = props;
      // Saved files exist but no project does, so the message points to them instead of saying
      // that there is nothing.
      if (onShowSaved && listing()?.rows.length)
        return {
          icon: "project",
          title: "Your files aren’t in a project yet",
          body: "They are on the start page. The media of your projects will appear here.",
          action: { label: "Show your files", run: onShowSaved },
        };
      return {
        icon: "project",
        title: "No projects yet",
        body: "Start a project in Studio and its media will appear here.",
      };
    }
    // Tests for the list and not for the error: if a refresh fails while an older list is known,
    // that list still counts.
    if (home === "account" && !listing()) return accountState();
    if (home === "other" && projects.openError())
      return {
        icon: "alert-warning",
        title: "Could not open this project",
        body: projects.openError()!,
        // The place is read at the click, so the project that is then chosen is reopened.
        retry: () => projects.reopenProject(places.place()?.projectId),
      };
    // Must come before the folder test, or a folder whose files are merely filtered out would be
    // called empty.
    if (contents.isSearching() || contents.filter() !== "ALL") return noMatches(contents);
    if (places.folder())
      return {
        icon: "navigation.folder",
        title: "This folder is empty",
        body:
          home === "account" && files.isManaging()
            ? "To put a file here, choose “Move to” in its menu."
            : undefined,
      };
    if (places.place()?.unorganized)
      return {
        icon: "navigation.folder",
        title: "No unorganized media",
        body: "Files in library folders are still available in All media.",
      };
    const wanted = target();
    const waiting = (home === "other" && projects.shown()?.media.unavailable) || [];
    // Counts only what the target could take: of three waiting files, two of them of an accepted
    // kind, the message speaks of two. At zero it falls through to the general text.
    const count = waiting.filter(({ kind }) => !wanted || targetAcceptsKind(kind, wanted)).length;
    if (count > 0)
      return {
        icon: "info",
        title: "Media is still syncing",
        body: `${count} ${count === 1 ? "file is" : "files are"} not available from another project yet.`,
      };
    return {
      icon: "navigation.folder",
      title: "No pictures or videos here yet",
      body:
        home === "account"
          ? "Media saved to your account will appear here, even after its project is deleted."
          : home === "project"
            ? "Import media into this project and it will appear here."
            : "This project does not contain any cloud-ready pictures or videos.",
    };
  };
  return (
    <Show when={!isLoading()} fallback={<SlowSpinner />}>
      <StateText state={state()} />
    </Show>
  );
}

/**
 * `Match` hands its child an accessor, which is why the retry is called twice over: once to get
 * the function, once to run it.
 */
function StateText(props: { state: State }) {
  return (
    <EmptyState
      page
      icon={props.state.icon}
      title={props.state.title}
      action={
        <Switch>
          <Match when={props.state.retry}>{(run) => <RetryButton onRetry={() => void run()()} />}</Match>
          <Match when={props.state.action}>
            {(action) => (
              <Button variant="secondary" onClick={() => action().run()}>
                {action().label}
              </Button>
            )}
          </Match>
        </Switch>
      }
    >
      {props.state.body}
    </EmptyState>
  );
}

/** What is there at once needs no sign that it is on its way. */
export function SlowSpinner() {
  const [isSlow, setSlow] = createSignal(false);
  const timer = setTimeout(() => setSlow(true), SLOW_MS);
  // If the media arrive within the 200 ms, the spinner is removed before it was ever visible, and
  // its timer goes with it.
  onCleanup(() => clearTimeout(timer));
  return (
    <Show when={isSlow()}>
      <div role="status" class="grid h-full place-items-center text-muted-foreground">
        <Spinner label="Loading media" />
      </div>
    </Show>
  );
}
