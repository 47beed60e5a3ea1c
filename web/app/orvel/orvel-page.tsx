import { useLocation } from "@solidjs/router";
import { useAuth } from "@ui/controls";
import { Show } from "solid-js";
import { OrvelAppPage } from "./app-page";
import { OrvelEntryAttemptPage } from "./entry-page";
import { allowsInAppOrvel, orvelRouteBase } from "./paths";
import { SignedOutPage } from "./signed-out-page";

/** Orvel's pages in the application, and the way to those that stand beside it. */
export default function OrvelWebRoute() {
  const auth = useAuth();
  const location = useLocation();
  const base = () => orvelRouteBase(location.pathname);
  const isHere = () => !!base() && allowsInAppOrvel(location.search);
  const documentPath = () => (base() ? location.pathname + location.search + location.hash : undefined);
  return (
    <Show when={auth.user() && !auth.headless() && auth.user()!.id} keyed fallback={<SignedOutPage />}>
      {(owner) => (
        <Show
          when={isHere() && base()}
          keyed
          fallback={<OrvelEntryAttemptPage documentPath={documentPath()} />}
        >
          {(base) => <OrvelAppPage owner={owner} routeBase={base} />}
        </Show>
      )}
    </Show>
  );
}
