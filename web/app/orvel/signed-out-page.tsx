import { OrvelNotice } from "@orvel/host/notice";
import { OrvelEntrySkeleton } from "@orvel/wall/entry-skeleton";
import { useNavigate } from "@solidjs/router";
import { openSignIn } from "../sign-in/open";

/** Orvel for somebody who isn't signed in. */
export function SignedOutPage() {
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
