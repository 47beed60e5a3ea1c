/*
 * Shows the creations of the signed-in person, or an invitation to sign in. The keyed id rebuilds
 * the page for another person, so no component state of the one before carries over. Whether
 * pictures or films are shown is kept in the address's query, which is both read and written here.
 */
import { CreationsPage } from "@ai/creations/page";
import { currentUser } from "@service/session";
import { useNavigate, useSearchParams } from "@solidjs/router";
import { openSignIn } from "@ui/controls";
import { Button, EmptyState } from "@ui/kit";
import { Show } from "solid-js";
import { AppMenu } from "../rail/app-menu";
import { trackEvent } from "../start/analytics";

/** The creations of whoever is signed in. Another person gets a page of their own. */
export default function CreationsPageRoute() {
  // Anything but "video" in the address, a missing mode included, counts as "image". A change
  // replaces the history entry, so Back leaves the page instead of stepping through modes.
  const [query, setQuery] = useSearchParams<{ mode?: string }>();
  return (
    <Show when={currentUser()?.id} keyed fallback={<SignInFirst />}>
      {(ownerId) => (
        <CreationsPage
          ownerId={ownerId}
          mode={query.mode === "video" ? "video" : "image"}
          onMode={(mode) => setQuery({ mode }, { replace: true })}
          navigation={<AppMenu />}
          track={trackEvent}
        />
      )}
    </Show>
  );
}

function SignInFirst() {
  const navigate = useNavigate();
  return (
    <main>
      <EmptyState
        page
        isWhole
        icon="ai-generate"
        title="Make pictures and films from words"
        action={
          <div class="flex gap-2">
            <Button variant="secondary" onClick={() => navigate("/")}>
              Back to dashboard
            </Button>
            <Button onClick={() => openSignIn()}>Sign in</Button>
          </div>
        }
      >
        Your creations are kept in your account, so they are there on each of your devices.
      </EmptyState>
    </main>
  );
}
