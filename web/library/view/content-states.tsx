import type { IconName } from "@ui/icons";
import { Button, EmptyState, Spinner } from "@ui/kit";
import { createSignal, onCleanup, Show } from "solid-js";
import { libraryListingStore } from "../account";
import { targetAcceptsKind } from "../picker";
import { useLibrary } from "./context";

const SLOW_MS = 200;

interface State {
  icon?: IconName;
  title: string;
  body?: string;
  action?: { label: string; run: () => void };
}

/** Why nothing is listed: it is on its way, could not be had, or there is nothing. */
export function NothingHere() {
  const { places, contents, mode, target, world, show } = useLibrary();
  const { listing, error, refresh } = libraryListingStore;
  const retry = (run: () => unknown) => ({ label: "Retry", run: () => void run() });
  const { projects } = places;
  const isLoading = () => {
    const home = places.home();
    if (home === "account") return !listing() && !error();
    return home === "other" ? projects.isOpening() : home === undefined && projects.areLoading();
  };
  const accountState = (): State => ({
    icon: "alert-warning",
    title:
      error() === "signed-out" ? "Sign in to see your media library" : "Could not load your media library",
    body:
      mode === "files"
        ? "You can still choose files from your computer."
        : "You can still use the files in This Project.",
    action:
      error() === "signed-out" && world
        ? { label: "Show This Project", run: () => show({ home: "project", folderId: null }) }
        : retry(refresh),
  });
  const state = (): State => {
    const home = places.home();
    if (!home) {
      if (projects.listError())
        return {
          icon: "project",
          title: "Could not load your projects",
          body: projects.listError()!,
          action: retry(projects.loadProjectList),
        };
      return {
        icon: "project",
        title: "No projects yet",
        body: "Start a project in Studio and its media will appear here.",
      };
    }
    if (home === "account" && !listing()) return accountState();
    if (home === "other" && projects.openError())
      return {
        icon: "alert-warning",
        title: "Could not open this project",
        body: projects.openError()!,
        action: retry(() => projects.reopenProject(places.place()?.projectId)),
      };
    if (contents.isSearching() || contents.filter() !== "ALL") return { title: "No matching files" };
    if (places.folder()) return { title: "This folder is empty" };
    if (places.place()?.unorganized)
      return {
        icon: "navigation.folder",
        title: "No unorganized media",
        body: "Files in library folders are still available in All media.",
      };
    const wanted = target();
    const waiting = (home === "other" && projects.shown()?.media.unavailable) || [];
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
      <EmptyState
        icon={state().icon}
        title={state().title}
        class="h-full"
        action={
          <Show when={state().action}>
            {(action) => (
              <Button variant="secondary" onClick={() => action().run()}>
                {action().label}
              </Button>
            )}
          </Show>
        }
      >
        {state().body}
      </EmptyState>
    </Show>
  );
}

/** What is there at once needs no sign that it is on its way. */
export function SlowSpinner() {
  const [isSlow, setSlow] = createSignal(false);
  const timer = setTimeout(() => setSlow(true), SLOW_MS);
  onCleanup(() => clearTimeout(timer));
  return (
    <Show when={isSlow()}>
      <div role="status" class="grid h-full place-items-center text-muted-foreground">
        <Spinner label="Loading media" />
      </div>
    </Show>
  );
}
