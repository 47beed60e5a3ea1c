import { DESKTOP_HOME, desktopTabRoute, projectOfRoute } from "@contracts/tabs";

const KEY = "velk.last-route";

/** Remembers what the person looks at, so that the next launch can show it again. */
export function rememberRoute(route: string): void {
  try {
    localStorage.setItem(KEY, route);
  } catch {
    // Then the next launch begins on the dashboard.
  }
}

/** The route to open beside the dashboard after a launch; null when there is nothing to return to. */
export async function routeToRestore(): Promise<string | null> {
  const route = desktopTabRoute(localStorage.getItem(KEY));
  if (!route || route === DESKTOP_HOME) return null;
  const project = projectOfRoute(route);
  if (!project) return route;
  // One that was deleted, or never held anything, would come back empty.
  const { getProjectEntry } = await import("@document/store/projects");
  return (await getProjectEntry(project)) ? route : null;
}
