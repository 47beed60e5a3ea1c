import { isDesktopApp } from "@engine/page";
import { OrvelEntrySkeleton } from "@orvel/wall/entry-skeleton";
import { useLocation, useNavigate } from "@solidjs/router";
import { useAuth } from "@ui/controls";
import { Show } from "solid-js";
import { openSignIn } from "../sign-in/open";
import { OrvelAppPage } from "./app-page";
import { OrvelEntryAttemptPage } from "./entry-page";
import { OrvelNotice } from "./notice";
import { allowsInAppOrvel, orvelRouteBase } from "./paths";

/** Orvel's pages in the application, and the way to those that stand beside it. */
export default function OrvelWebRoute() {
  const auth = useAuth();
  const location = useLocation();
  const base = () => orvelRouteBase(location.pathname);
  const isHere = () => !isDesktopApp() && !!base() && allowsInAppOrvel(location.search);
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

function SignedOutPage() {
  const navigate = useNavigate();
  return (
    <main aria-label="Orvel" class="absolute inset-0">
      <OrvelEntrySkeleton />
      <OrvelNotice
        title="Sign in to open Orvel"
        actions={[
          { label: "Back to dashboard", act: () => navigate("/") },
          { label: "Sign in", act: openSignIn },
        ]}
      >
        Pictures to look through, for everyone with a Velk account.
      </OrvelNotice>
    </main>
  );
}
