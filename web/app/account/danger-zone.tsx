/*
 * Shows the settings section from which people delete their account: a button opens a confirm
 * dialog, which warns what goes, takes the password where one is set, and hands the work to
 * `leaveForGood`. That gives back null on success or a sentence to show, and this decides whether
 * the dialog closes with a toast or stays open with the problem in it. `isDeleting` guards the
 * whole run: while it is true, the dialog neither closes nor starts a second deletion.
 */
import { isFeatureOff } from "@ground/settings";
import { hasPasswordSignIn } from "@service/session";
import { useLocation, useNavigate } from "@solidjs/router";
import { SettingRow, SettingsSection, useAuth } from "@ui/controls";
import { Button, ConfirmDialog, toast } from "@ui/kit";
import { createSignal, onMount, Show } from "solid-js";
import { PasswordField } from "../forms/fields";
import { FormError } from "../forms/frame";
import { currentTeam, loadTeam } from "../team/team";
import { leaveForGood } from "./delete-account";

/**
 * Worked out once, when the module loads, so a later change of the feature setting doesn't alter
 * the text.
 */
const WHAT_GOES = isFeatureOff("home.launcher-orvel")
  ? "Your projects, media and versions are removed."
  : "Your projects, media and versions are removed, and your Orvel profile and boards with them.";

/** What becomes of the team's projects, where the person has one. */
function whatTeamKeeps(): string {
  const team = currentTeam();
  if (!team) return "";
  // Both sentences begin with a space, because the description joins them straight onto
  // `WHAT_GOES`.
  return team.isOwner
    ? ` Your team ${team.name} ends: the others can still look at its projects and copy them.`
    : ` Projects of ${team.name} stay with the team.`;
}

export function DangerZoneSection() {
  const auth = useAuth();
  const location = useLocation();
  const navigate = useNavigate();
  const [isOpen, setOpen] = createSignal(false);
  const [password, setPassword] = createSignal("");
  const [problem, setProblem] = createSignal<string | null>(null);
  const [isDeleting, setDeleting] = createSignal(false);
  onMount(() => void loadTeam());
  const hasPassword = () => hasPasswordSignIn(auth.user());

  function close() {
    // A closed dialog would hide the outcome of a deletion that is still running.
    if (isDeleting()) return;
    setOpen(false);
    setPassword("");
    setProblem(null);
  }
  async function confirm() {
    if (isDeleting()) return;
    // People who sign in without a password get no field, so for them the password goes on as it
    // started.
    if (hasPassword() && !password()) return void setProblem("Enter your password to confirm.");
    setDeleting(true);
    setProblem(null);
    // The callback runs once the account is deleted but before local copies are removed, so the
    // studio page lets go of its project first. Replacing the history entry keeps Back from
    // returning there.
    const found = await leaveForGood(password(), () => {
      if (location.pathname === "/studio") navigate("/", { replace: true });
    });
    // Has to come before `close()`, which does nothing while this is true.
    setDeleting(false);
    if (found) return void setProblem(found);
    close();
    toast.success("Your account has been deleted.");
  }

  return (
    <SettingsSection title="Danger zone">
      <SettingRow
        title="Permanently delete your Velk account and all associated data."
        action={
          <Button variant="destructive" onClick={() => setOpen(true)}>
            Delete account
          </Button>
        }
      />
      <ConfirmDialog
        open={isOpen()}
        onClose={close}
        title="Delete account"
        description={`This is permanent and cannot be undone. ${WHAT_GOES}${whatTeamKeeps()} Every Velk app uses the same account, so it goes there too.`}
        confirmLabel={isDeleting() ? "Deleting…" : "Yes, delete my account"}
        destructive
        busy={isDeleting()}
        onConfirm={() => void confirm()}
      >
        <form
          noValidate
          class="grid gap-2"
          onSubmit={(event) => {
            // Enter in the password field submits the form. Without this the browser would send it
            // itself and reload the page.
            event.preventDefault();
            void confirm();
          }}
        >
          <Show when={hasPassword()}>
            <PasswordField
              label="Password"
              autocomplete="current-password"
              value={password()}
              invalid={!!problem()}
              disabled={isDeleting()}
              onInput={setPassword}
            />
          </Show>
          <FormError>{problem()}</FormError>
        </form>
      </ConfirmDialog>
    </SettingsSection>
  );
}
