import { settleEdits } from "@canvas/gestures";
import { addLeaveHandler, desktopTabsState } from "@ground/page";
import { useEngine } from "@ui/controls";
import { toast } from "@ui/kit";
import { createEffect, onCleanup } from "solid-js";
import { storePendingTemplate, takeFeaturedTemplateRequest } from "./pending-template";

/** Whether the person is at this page. Reactive in the desktop's tabs. */
function isInFront(): boolean {
  const tabs = desktopTabsState();
  return tabs ? tabs.activeId === tabs.ownId : document.visibilityState === "visible";
}

/** Places the template that somebody chose for this project elsewhere, once the project is there. */
export function FeaturedTemplatePlacer(): null {
  const engine = useEngine();
  const { world } = engine;
  let isPlacing = false;
  let isClosed = false;

  async function check() {
    if (isPlacing || !engine.initialized || !isInFront()) return;
    const request = takeFeaturedTemplateRequest(world.projectId);
    if (!request) return;
    isPlacing = true;
    const { slug, fresh, at } = request;
    try {
      const [{ catalogueEntry }, { placeTemplate }, { refreshTemplateCatalog }] = await Promise.all([
        import("@templates/catalogue"),
        import("@templates/catalogue/place"),
        import("@templates/catalogue/arrivals"),
      ]);
      // This page may not have heard yet of one that came without a release.
      if (!catalogueEntry(slug)) await refreshTemplateCatalog();
      const entry = catalogueEntry(slug);
      if (!entry) return void toast.error("That template is no longer available");
      settleEdits(world);
      await placeTemplate(world, entry);
    } catch (error) {
      // The project was closed under it: it gets its template when it opens again.
      if (isClosed) return storePendingTemplate(world.projectId, slug, fresh, at);
      console.error(`[velk/featured-templates] could not place ${slug}`, error);
      toast.error("Couldn’t add the template to this project");
    } finally {
      isPlacing = false;
    }
  }

  createEffect(() => void (engine.initialized && isInFront() && check()));
  const listening = new AbortController();
  document.addEventListener("visibilitychange", () => void check(), listening);
  // Another window that only stands in sight must not take what the person goes to this moment.
  addEventListener("focus", () => void check(), listening);
  onCleanup(
    addLeaveHandler(() =>
      isPlacing
        ? { ok: false, reason: "A template is being added to this project. Please try again in a moment." }
        : { ok: true },
    ),
  );
  onCleanup(() => {
    isClosed = true;
    listening.abort();
  });
  return null;
}
