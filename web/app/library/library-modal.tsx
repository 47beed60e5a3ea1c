import { isReadOnlyHere } from "@cloud/live/state";
import {
  type LibraryRouteTarget,
  libraryPickerRequest,
  PROJECT_MEDIA_REQUEST,
  wantedLibraryTarget,
} from "@library/picker";
import { useNavigate } from "@solidjs/router";
import { onDemand } from "@ui/controls";
import { createEffect, createMemo, createSignal, on, Show } from "solid-js";
import { studioRoute } from "../root/routes";
import { useLibraryRouteTarget } from "./route";

const LibraryView = onDemand(async () => (await import("@library/view")).LibraryView);

/** The media library over the open project. Stands once in the project's page. */
export function LibraryModal() {
  const route = useLibraryRouteTarget();
  const navigate = useNavigate();
  // A link leads there, too.
  if (route.target() && !libraryPickerRequest()) libraryPickerRequest.set(PROJECT_MEDIA_REQUEST);
  // Whoever asks for a place a second time is led there again, though the address says the same.
  const [target, setTarget] = createSignal(route.target(), { equals: false });
  const lead = (next: LibraryRouteTarget | null) => {
    if (!next) return;
    setTarget(next);
    route.open(next);
  };
  createEffect(on(wantedLibraryTarget, lead, { defer: true }));
  const address = createMemo(() => JSON.stringify(route.target()));
  createEffect(
    on(address, (next) => next !== JSON.stringify(target()) && setTarget(route.target()), { defer: true }),
  );
  // Whoever may only look at the project changes nothing in it from here.
  createEffect(() => route.target() && isReadOnlyHere() && close());
  const close = () => {
    route.close();
    libraryPickerRequest.set(null);
  };
  return (
    <Show when={route.target() && libraryPickerRequest() && !isReadOnlyHere()}>
      <LibraryView
        target={target}
        onClose={close}
        onOpenProject={(id) => {
          close();
          navigate(studioRoute(id));
        }}
      />
    </Show>
  );
}
