import { pendingTeamInviteToken } from "@service/session";
import { createSignal, Show } from "solid-js";
import { inviterOf, loadInvitation, type TeamInvite } from "./invitation";

/** Tells somebody who isn't signed in why they are here. */
export function TeamInviteSignInNote() {
  const token = pendingTeamInviteToken();
  const [invite, setInvite] = createSignal<TeamInvite | null>(null);
  if (token) {
    void loadInvitation(token).then((found) => {
      if (!("error" in found) && !found.expired && !found.joined) setInvite(found);
    });
  }
  // The form below must not move when the answer comes.
  return (
    <Show when={token}>
      <div role="note" class="h-16 px-6 py-3">
        <Show when={invite()}>
          {(found) => (
            <>
              <p class="truncate font-medium text-sm">
                {inviterOf(found())} invited you to {found().teamName}
              </p>
              <p class="text-muted-foreground">Sign in, or create an account, to join the team.</p>
            </>
          )}
        </Show>
      </div>
    </Show>
  );
}
