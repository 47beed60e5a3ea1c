/*
 * Two nested gates pick the page: without a signed-in user, or while auth reports headless, the
 * signed-out page; otherwise the app page if the address lies below a known base, else the entry
 * attempt. Both are keyed, so another user id or base builds the page anew.
 */
import { useLocation } from "@solidjs/router";
import { useAuth } from "@ui/controls";
import { Show } from "solid-js";
import { OrvelAppPage } from "./app-page";
import { OrvelEntryAttemptPage } from "./entry-page";
import { orvelRouteBase } from "./paths";
import { SignedOutPage } from "./signed-out-page";

/** Orvel inside the application; other addresses lead there once it knows who is signed in. */
export default function OrvelWebRoute() {
  const auth = useAuth();
  const location = useLocation();
  const base = () => orvelRouteBase(location.pathname);
  return (
    <Show when={auth.user() && !auth.headless() && auth.user()!.id} keyed fallback={<SignedOutPage />}>
      {(owner) => (
        <Show when={base()} keyed fallback={<OrvelEntryAttemptPage />}>
          {(base) => <OrvelAppPage owner={owner} routeBase={base} />}
        </Show>
      )}
    </Show>
  );
}
