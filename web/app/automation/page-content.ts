import { projectOfRoute } from "@contracts/tabs";

/** Whatever project the page opens gets back what small programs have put on its layers. */
export function keepPageContent(): void {
  const shownProject = () => projectOfRoute(location.hash.slice(1) || "/");
  let last: string | null = null;
  const restore = async () => {
    const projectId = shownProject();
    if (projectId === last) return;
    last = projectId;
    // Most projects have none, and need none of this.
    if (!projectId || !localStorage.getItem(`velk.page-programs.${projectId}`)) return;
    const [{ restorePageContent }, { openWorld }] = await Promise.all([
      import("@templates/elements"),
      import("./procedure"),
    ]);
    // Another tab may have taken the project.
    if (shownProject() === projectId) await restorePageContent(await openWorld());
  };
  const tell = (error: unknown) => console.error("[velk] page content could not be made again", error);
  addEventListener("hashchange", () => void restore().catch(tell));
  void restore().catch(tell);
}
