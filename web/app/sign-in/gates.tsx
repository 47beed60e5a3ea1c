import { currentUser, refreshUser, serviceTrouble } from "@service/session";
import { useLocation } from "@solidjs/router";
import { closeSignIn, isSignInOpen, onDemand, openSignIn } from "@ui/controls";
import { createEffect, createMemo, createSignal, on, Show } from "solid-js";
import { CONFIRM_EMAIL_PATH, RESET_PASSWORD_CONFIRM_PATH } from "../forms/wording";
import { accountViewOf, needsAccount } from "../root/account-view";
import { needsOnboarding } from "./onboarding-record";

const SignInPage = onDemand(async () => (await import("./sign-in-page")).default);
const OnboardingDialog = onDemand(async () => (await import("./onboarding-dialog")).default);

/** Asks whoever is new for their name. */
function OnboardingGate() {
  const location = useLocation();
  const isRedeemingLink = () => [RESET_PASSWORD_CONFIRM_PATH, CONFIRM_EMAIL_PATH].includes(location.pathname);
  const newcomer = createMemo(() => (needsOnboarding(currentUser()) ? currentUser()!.id : null));
  const [known, setKnown] = createSignal<string | null>(null);
  // They may have answered on another device, or right before the browser crashed, which forgets what it stored last.
  createEffect(on(newcomer, (id) => id && void refreshUser().then(() => setKnown(id))));
  return (
    // Nobody can answer while the service is away, and work on this device goes on.
    <Show when={newcomer() && newcomer() === known() && !isRedeemingLink() && !serviceTrouble()}>
      <OnboardingDialog />
    </Show>
  );
}

/** What stands above the application while somebody signs in, and while they are new. */
export function SignInGates() {
  const location = useLocation();
  createEffect(() => currentUser() && closeSignIn());
  // Such as an invitation, which needs an account to be accepted.
  const wanted = accountViewOf(location.query.dashboard);
  if (!currentUser() && wanted && needsAccount(wanted)) openSignIn();
  return (
    <>
      <Show when={isSignInOpen() && !currentUser()}>
        <SignInPage onClose={closeSignIn} />
      </Show>
      <OnboardingGate />
    </>
  );
}
