import { projectOfRoute } from "@contracts/tabs";

/** Has small programs go on that made something in whatever project the page opens. */
export function keepPrograms(): void {
  const shownProject = () => projectOfRoute(location.hash.slice(1) || "/");
  let last: string | null = null;
  const resumed = new WeakSet<object>();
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
    if (shownProject() !== projectId) return;
    const world = await openWorld();
    if (resumed.has(world)) return;
    resumed.add(world);
    await resumePrograms(world);
  };
  const tell = (error: unknown) =>
    console.error("[velk] the programs of this project could not go on", error);
  // Tabs also go to a project without a change of the hash that one could hear.
  navigation.addEventListener("currententrychange", () => void restore().catch(tell));
  void restore().catch(tell);
}
