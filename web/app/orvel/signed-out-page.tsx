/*
 * Shows the entry skeleton together with a notice that leads back to the dashboard or on to
 * signing in. Title, button label and text each ask signInHasEnded, so somebody whose session
 * ended is asked to sign in again, while anybody else reads what Orvel offers.
 */
import { OrvelNotice } from "@orvel/host/notice";
import { OrvelEntrySkeleton } from "@orvel/wall/entry-skeleton";
import { signInHasEnded } from "@service/session";
import { useNavigate } from "@solidjs/router";
import { openSignIn } from "@ui/controls";

/** Orvel for somebody who isn't signed in. */
export function SignedOutPage() {
  const navigate = useNavigate();
  return (
    <main aria-label="Orvel" class="absolute inset-0">
      <OrvelEntrySkeleton />
      <OrvelNotice
        title={signInHasEnded() ? "Sign in again to open Orvel" : "Sign in to open Orvel"}
        actions={[
          { label: "Back to dashboard", act: () => navigate("/") },
          { label: signInHasEnded() ? "Sign in again" : "Sign in", act: openSignIn },
        ]}
      >
        {signInHasEnded()
          ? "Your Velk sign-in has ended, for example after signing out on another device."
          : "Pictures to look through, for everyone with a Velk account."}
      </OrvelNotice>
    </main>
  );
}
