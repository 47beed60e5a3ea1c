import { isDesktopApp } from "@engine/page";
import { OrvelNotice } from "@orvel/host/notice";
import { OrvelEntrySkeleton } from "@orvel/wall/entry-skeleton";
import { useLocation, useNavigate } from "@solidjs/router";
import { useAuth } from "@ui/controls";
import { lazy, Show, Suspense } from "solid-js";
import { openSignIn } from "../sign-in/open";
import { OrvelAppPage } from "./app-page";
import { OrvelEntryAttemptPage } from "./entry-page";
import { allowsInAppOrvel, orvelRouteBase } from "./paths";

const OrvelTabHost = lazy(async () => ({ default: (await import("@orvel/host/tab-host")).OrvelTabHost }));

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
          when={!isDesktopApp()}
          fallback={
            <Suspense fallback={<OrvelEntrySkeleton />}>
              <OrvelTabHost />
            </Suspense>
          }
        >
          <Show
            when={isHere() && base()}
            keyed
            fallback={<OrvelEntryAttemptPage documentPath={documentPath()} />}
          >
            {(base) => <OrvelAppPage owner={owner} routeBase={base} />}
          </Show>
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
