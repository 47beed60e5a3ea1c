import { projectOfRoute } from "@contracts/tabs";

/** Has small programs go on that made something in whatever project the page opens. */
export function keepPrograms(): void {
  const shownProject = () => projectOfRoute(location.hash.slice(1) || "/");
  let last: string | null = null;
  const restore = async () => {
    const projectId = shownProject();
    if (projectId === last) return;
    last = projectId;
    // Most projects have none, and need none of this.
    if (!projectId || !localStorage.getItem(`velk.page-programs.${projectId}`)) return;
    const [{ resumePrograms }, { openWorld }] = await Promise.all([
      import("@templates/elements"),
      import("./procedure"),
    ]);
    // Another tab may have taken the project.
    if (shownProject() === projectId) await resumePrograms(await openWorld());
  };
  const tell = (error: unknown) =>
    console.error("[velk] the programs of this project could not go on", error);
  addEventListener("hashchange", () => void restore().catch(tell));
  void restore().catch(tell);
}
