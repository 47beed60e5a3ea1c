import { currentSession, signOutOtherDevices, updateUser, verifyMailedToken } from "@engine/cloud";
import { APP_IDENTITY } from "@engine/settings";
import { useNavigate } from "@solidjs/router";
import { Spinner, toast } from "@ui/kit";
import { createSignal, type JSX, Match, onMount, Switch } from "solid-js";
import { PasswordField } from "./fields";
import { EntryButton, EntryCard, EntryFrame, FormError } from "./frame";
import { openSignIn } from "./open";
import { authErrorText, passwordLengthProblem } from "./wording";

const NOT_CONFIGURED = "Sign-in is not configured.";

type Phase = "checking" | "invalid" | "ready";

/** What a link in a mail proves, redeemed once: a reload must not try the same token again. */
async function redeemLink(
  type: "recovery" | "email_change",
): Promise<{ isValid: boolean; problem?: string }> {
  const query = new URLSearchParams(location.search);
  const token = query.get("token_hash");
  if (query.has("error")) return { isValid: false };
  if (!token || (type === "recovery" && query.get("type") !== type)) {
    return { isValid: type === "recovery" && currentSession() !== null };
  }
  const { error } = await verifyMailedToken(type, token);
  history.replaceState(history.state, "", location.pathname);
  if (error?.code === "not_configured") return { isValid: false, problem: NOT_CONFIGURED };
  // Such a link is still good: it says so, instead of sending the person for another one.
  if (error?.code === "offline") return { isValid: false, problem: error.message };
  return { isValid: !error };
}

function LinkPage(props: {
  type: "recovery" | "email_change";
  checking: string;
  invalid: { title: string; text: string; action: JSX.Element };
  children: JSX.Element;
}) {
  const [phase, setPhase] = createSignal<Phase>("checking");
  const [problem, setProblem] = createSignal<string>();
  onMount(async () => {
    const link = await redeemLink(props.type);
    setProblem(link.problem);
    setPhase(link.isValid ? "ready" : "invalid");
  });
  return (
    <EntryFrame>
      <Switch>
        <Match when={phase() === "checking"}>
          <EntryCard class="flex items-center gap-1 text-muted-foreground">
            <Spinner />
            <span role="status">{props.checking}</span>
          </EntryCard>
        </Match>
        <Match when={phase() === "invalid"}>
          <EntryCard title={props.invalid.title} line={problem() ?? props.invalid.text}>
            {props.invalid.action}
          </EntryCard>
        </Match>
        <Match when={phase() === "ready"}>{props.children}</Match>
      </Switch>
    </EntryFrame>
  );
}

/** Where the link in a reset mail leads, and the one that confirms a new account. */
export function PasswordResetPage() {
  const navigate = useNavigate();
  const backToSignIn = () => {
    navigate("/", { replace: true });
    openSignIn();
  };
  return (
    <LinkPage
      type="recovery"
      checking="Checking your reset link…"
      invalid={{
        title: "Reset link not valid",
        text: "This reset link has expired or was already used. Request a new one from the sign-in page.",
        action: <EntryButton onClick={backToSignIn}>Back to sign in</EntryButton>,
      }}
    >
      <NewPasswordForm onDone={() => navigate("/", { replace: true })} />
    </LinkPage>
  );
}

type Fault = { field: "password" | "confirm" | null; text: string };

function NewPasswordForm(props: { onDone: () => void }) {
  const [password, setPassword] = createSignal("");
  const [confirm, setConfirm] = createSignal("");
  const [fault, setFault] = createSignal<Fault | null>(null);
  const [isBusy, setBusy] = createSignal(false);
  const [isSaved, setSaved] = createSignal(false);

  function findFault(): Fault | null {
    const short = passwordLengthProblem(password());
    if (short) return { field: "password", text: short };
    return password() === confirm() ? null : { field: "confirm", text: "The two passwords do not match." };
  }

  /** The new password stays when this fails; then only this is tried again. */
  async function signOutOthers() {
    const first = await signOutOtherDevices();
    const { error } = first.error ? await signOutOtherDevices() : first;
    if (error) {
      const text = "Your new password is saved, but signing out your other devices failed. Try again.";
      setFault({ field: null, text });
      return;
    }
    toast.success("Password updated");
    props.onDone();
  }

  async function submit(event: SubmitEvent) {
    event.preventDefault();
    if (isBusy()) return;
    const form = event.currentTarget as HTMLFormElement;
    setFault(isSaved() ? null : findFault());
    if (fault()) {
      form.querySelector<HTMLElement>("[aria-invalid]")?.focus();
      return;
    }
    setBusy(true);
    if (!isSaved()) {
      const { error } = await updateUser({ password: password() });
      if (error) setFault({ field: null, text: authErrorText(error.message) });
      else setSaved(true);
    }
    if (isSaved()) await signOutOthers();
    setBusy(false);
  }

  const submitLabel = () => {
    if (isBusy()) return "Saving…";
    return isSaved() ? "Sign out other devices" : "Save password";
  };
  return (
    <EntryCard title="Choose a new password" line={`It works in every ${APP_IDENTITY.name} app.`}>
      <form noValidate class="grid gap-3" onSubmit={submit}>
        <PasswordField
          label="New password"
          autocomplete="new-password"
          placeholder="At least 8 characters"
          value={password()}
          invalid={fault()?.field === "password"}
          disabled={isSaved()}
          onInput={setPassword}
        />
        <PasswordField
          label="Confirm password"
          autocomplete="new-password"
          value={confirm()}
          invalid={fault()?.field === "confirm"}
          disabled={isSaved()}
          onInput={setConfirm}
        />
        <FormError>{fault()?.text}</FormError>
        <EntryButton type="submit" disabled={isBusy()}>
          {submitLabel()}
        </EntryButton>
      </form>
    </EntryCard>
  );
}

/** Where the link leads that confirms another e-mail address. */
export function EmailChangeConfirmPage() {
  const navigate = useNavigate();
  const goOn = () => navigate("/", { replace: true });
  return (
    <LinkPage
      type="email_change"
      checking="Confirming your new email…"
      invalid={{
        title: "Link not valid",
        text: "This link has expired or was already used. Change your email again from your account settings.",
        action: <EntryButton onClick={goOn}>Back to {APP_IDENTITY.name}</EntryButton>,
      }}
    >
      <EntryCard
        title="Email confirmed"
        line={`Your new email now signs you in to every ${APP_IDENTITY.name} app.`}
      >
        <EntryButton onClick={goOn}>Continue</EntryButton>
      </EntryCard>
    </LinkPage>
  );
}
