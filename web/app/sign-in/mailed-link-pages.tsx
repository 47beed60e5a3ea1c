/*
 * Turns the token of a mailed link into a new password or a confirmed email address. Both pages
 * take the token from the query, keep a phase, and let LinkPage draw what belongs to it. They use
 * the token at different moments: the reset page first only reads whose link it is and redeems it
 * when the new password is saved, while the address page uses it as soon as somebody is signed in.
 * Without a token the reset page can still serve the person signed in, who then has to give the
 * present password.
 */
import { APP_IDENTITY } from "@ground/settings";
import {
  type BackendError,
  confirmNewAddress,
  currentUser,
  readMailedLink,
  redeemMailedLink,
  updateUser,
} from "@service/session";
import { useNavigate } from "@solidjs/router";
import { openSignIn } from "@ui/controls";
import { Spinner, toast } from "@ui/kit";
import { createEffect, createSignal, type JSX, Match, onMount, Show, Switch } from "solid-js";
import { PasswordField } from "../forms/fields";
import { EntryButton, EntryCard, EntryFrame, EntryNote, FormError } from "../forms/frame";
import { authErrorText, passwordLengthProblem } from "../forms/wording";

type Phase = "checking" | "invalid" | "ready";

/**
 * Children are read only in the "ready" phase, and Solid creates them at that moment. The password
 * form relies on this: it compares its email with the signed-in user once, when it is created.
 */
function LinkPage(props: {
  phase: Phase;
  checking: string;
  invalid: { title: string; text: string; action: JSX.Element };
  children: JSX.Element;
}) {
  return (
    <EntryFrame>
      <Switch>
        <Match when={props.phase === "checking"}>
          <EntryCard class="flex items-center gap-1 text-muted-foreground">
            <Spinner />
            <span role="status">{props.checking}</span>
          </EntryCard>
        </Match>
        <Match when={props.phase === "invalid"}>
          <EntryCard title={props.invalid.title} line={props.invalid.text}>
            {props.invalid.action}
          </EntryCard>
        </Match>
        <Match when={props.phase === "ready"}>{props.children}</Match>
      </Switch>
    </EntryFrame>
  );
}

/** The token of a mailed link, or null when the address has none that could be good. */
function readToken(type: "recovery" | "email_change"): string | null {
  const query = new URLSearchParams(location.search);
  // A missing type counts as the expected one, but a different one rules the token out:
  // "?type=email_change&token_hash=x" gives null on the reset page. An error in the query does so
  // too, whatever else is there.
  return query.has("error") || (query.get("type") ?? type) !== type ? null : query.get("token_hash");
}

/** A link that couldn't be tried is still good: it says so, instead of sending the person for another one. */
const troubleOf = ({ code, message }: BackendError): string | null =>
  ["not_configured", "offline"].includes(code) ? message : null;

/** Where the link in a reset mail leads, and the one that confirms a new account. */
export function PasswordResetPage() {
  const navigate = useNavigate();
  // Replacing the entry keeps the Back button from leading to the used link again.
  const goOn = () => navigate("/", { replace: true });
  const token = readToken("recovery");
  const [phase, setPhase] = createSignal<Phase>("checking");
  const [trouble, setTrouble] = createSignal<string | null>(null);
  const [email, setEmail] = createSignal("");
  onMount(async () => {
    // A null token can mean a refused link or no link at all, and the next steps must tell these
    // apart.
    const isRefused = new URLSearchParams(location.search).has("error");
    const link = token ? await readMailedLink(token) : null;
    if (link?.error) setTrouble(troubleOf(link.error));
    // The link's own address comes first. The signed-in user's stands in only when the page was
    // opened with neither token nor error, so a refused link never turns into a form for whoever
    // is signed in.
    setEmail(link?.data?.email ?? ((!token && !isRefused && currentUser()?.email) || ""));
    // The email has to be set before the phase, because "ready" creates the form that reads it. An
    // empty email means there is no account to change.
    setPhase(email() ? "ready" : "invalid");
  });
  return (
    <LinkPage
      phase={phase()}
      checking="Checking your reset link…"
      invalid={{
        title: "Reset link not valid",
        text:
          trouble() ??
          "This reset link has expired or was already used. Request a new one from the sign-in page.",
        action: (
          <EntryButton
            onClick={() => {
              goOn();
              openSignIn();
            }}
          >
            Back to sign in
          </EntryButton>
        ),
      }}
    >
      <NewPasswordForm email={email()} token={token} onDone={goOn} />
    </LinkPage>
  );
}

/**
 * A null field means that the text concerns no single field, so none is marked.
 */
type Fault = { field: "current" | "password" | "confirm" | null; text: string };

/**
 * Codes that aren't listed here become a fault without a field.
 */
const FIELD_OF: Record<string, Fault["field"]> = { wrong_password: "current", weak_password: "password" };

/** The person sees whose account it is before they are in it: anybody may have sent them the link. */
function NewPasswordForm(props: { email: string; token: string | null; onDone: () => void }) {
  const [current, setCurrent] = createSignal("");
  const [password, setPassword] = createSignal("");
  const [confirm, setConfirm] = createSignal("");
  const [fault, setFault] = createSignal<Fault | null>(null);
  const [isBusy, setBusy] = createSignal(false);
  /** Who is signed in here already, if it is somebody else. */
  const other = currentUser()?.email === props.email ? null : currentUser()?.email;

  // Gives one fault at a time, in the order of the fields, so the focus goes to the first that
  // needs work. The present password is asked for only without a token, which otherwise stands in
  // for it.
  function findFault(): Fault | null {
    if (!props.token && !current()) return { field: "current", text: "Enter your present password." };
    const short = passwordLengthProblem(password());
    if (short) return { field: "password", text: short };
    return password() === confirm() ? null : { field: "confirm", text: "The two passwords do not match." };
  }

  async function submit(event: SubmitEvent) {
    event.preventDefault();
    if (isBusy()) return;
    // Taken before the first await, since the browser empties currentTarget once the event has
    // been handled.
    const form = event.currentTarget as HTMLFormElement;
    setFault(findFault());
    if (!fault()) {
      setBusy(true);
      // A token is redeemed together with the new password; without one, the signed-in account is
      // updated and the present password goes along as proof.
      const { error } = props.token
        ? await redeemMailedLink(props.token, password())
        : await updateUser({ password: password(), current_password: current() });
      setBusy(false);
      if (!error) {
        toast.success("Password updated");
        return props.onDone();
      }
      setFault({ field: FIELD_OF[error.code] ?? null, text: authErrorText(error.message) });
    }
    // Reached after faults found here and after those of the service. With no field marked, the
    // focus stays where it is.
    form.querySelector<HTMLElement>("[aria-invalid]")?.focus();
  }

  return (
    <>
      <EntryCard
        title="Choose a new password"
        line={
          <>
            For <span class="wrap-anywhere text-foreground">{props.email}</span>. It works in every{" "}
            {APP_IDENTITY.name} app.
          </>
        }
      >
        <form noValidate class="grid gap-3" onSubmit={submit}>
          <Show when={!props.token}>
            <PasswordField
              label="Present password"
              autocomplete="current-password"
              value={current()}
              invalid={fault()?.field === "current"}
              onInput={setCurrent}
            />
          </Show>
          <PasswordField
            label="New password"
            autocomplete="new-password"
            placeholder="At least 8 characters"
            value={password()}
            invalid={fault()?.field === "password"}
            onInput={setPassword}
          />
          <PasswordField
            label="Confirm password"
            autocomplete="new-password"
            value={confirm()}
            invalid={fault()?.field === "confirm"}
            onInput={setConfirm}
          />
          <FormError>{fault()?.text}</FormError>
          <EntryButton type="submit" disabled={isBusy()}>
            {isBusy() ? "Saving…" : "Save password"}
          </EntryButton>
        </form>
      </EntryCard>
      <Show when={other}>
        <EntryNote>
          You are signed in as {other} here. Saving signs you in as {props.email} instead.
        </EntryNote>
      </Show>
    </>
  );
}

/** Where the link leads that confirms another e-mail address. Only the account's owner can take it into use. */
export function EmailChangeConfirmPage() {
  const navigate = useNavigate();
  const goOn = () => navigate("/", { replace: true });
  const token = readToken("email_change");
  // Without a token there is nothing to wait for, so the page starts as invalid and doesn't ask
  // anybody to sign in.
  const [phase, setPhase] = createSignal<Phase>(token ? "checking" : "invalid");
  const [trouble, setTrouble] = createSignal<string | null>(null);
  // A plain variable, as nothing on the page depends on it. The effect runs again when the user
  // changes, and this keeps the token from being sent twice.
  let isAsked = false;
  // With nobody signed in the first run stops at once, but it has read currentUser(), so signing
  // in starts it again. That read must stay before the await, after which Solid no longer tracks.
  createEffect(async () => {
    if (!token || !currentUser() || isAsked) return;
    isAsked = true;
    const { error } = await confirmNewAddress(token);
    // Only a service that couldn't be asked or an address already taken gets its own message;
    // other errors leave null and the page's general text.
    if (error) setTrouble(troubleOf(error) ?? (error.code === "email_exists" ? error.message : null));
    // A reload must not try the same token again.
    if (!error) history.replaceState(history.state, "", location.pathname);
    setPhase(error ? "invalid" : "ready");
  });
  return (
    <Show
      when={currentUser() || !token}
      fallback={
        <EntryFrame>
          <EntryCard
            title="Sign in to confirm your email"
            line="Use the email and password that you have had so far. A new one is for you alone."
          >
            <EntryButton onClick={openSignIn}>Sign in</EntryButton>
          </EntryCard>
        </EntryFrame>
      }
    >
      <LinkPage
        phase={phase()}
        checking="Confirming your email…"
        invalid={{
          title: "Link not valid",
          text:
            trouble() ?? "This link has expired or was already used. Your account settings send another one.",
          action: <EntryButton onClick={goOn}>Back to {APP_IDENTITY.name}</EntryButton>,
        }}
      >
        <EntryCard title="Email confirmed" line={`It signs you in to every ${APP_IDENTITY.name} app.`}>
          <EntryButton onClick={goOn}>Continue</EntryButton>
        </EntryCard>
      </LinkPage>
    </Show>
  );
}
