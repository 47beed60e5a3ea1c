import { libraryPickerRequest, PROJECT_MEDIA_REQUEST, wantedLibraryTarget } from "@library/picker";
import { useNavigate } from "@solidjs/router";
import { onDemand } from "@ui/controls";
import { createEffect, on, Show } from "solid-js";
import { studioRoute } from "../root/routes";
import { useLibraryRouteTarget } from "./route";

const LibraryView = onDemand(async () => (await import("@library/view")).LibraryView);

/** The media library over the open project. Stands once in the project's page. */
export function LibraryModal() {
  const route = useLibraryRouteTarget();
  const navigate = useNavigate();
  // A link leads there, too.
  if (route.target() && !libraryPickerRequest()) libraryPickerRequest.set(PROJECT_MEDIA_REQUEST);
  createEffect(on(wantedLibraryTarget, (target) => target && route.open(target), { defer: true }));
  const close = () => {
    route.close();
    libraryPickerRequest.set(null);
  };
  return (
    <Show when={route.target() && libraryPickerRequest()}>
      <LibraryView
        target={route.target}
        onClose={close}
        onOpenProject={(id) => {
          close();
          navigate(studioRoute(id));
        }}
      />
    </Show>
  );
}
