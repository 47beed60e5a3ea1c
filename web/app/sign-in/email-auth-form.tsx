/*
 * One form for signing in, signing up and asking for a reset mail, where the parent holds the mode
 * and this component holds what was typed. A submit clears the old messages, checks the fields
 * here, and only then lets send() call the service. What comes back ends up in one of two signals:
 * faults, which mark a field or stand below the form, or the notice, which tells of a mail. A
 * sign-in that succeeds leaves both empty, and closing the form is left to whoever shows it.
 */
import { APP_IDENTITY } from "@ground/settings";
import { type BackendError, sendPasswordReset, signInWithPassword, signUp } from "@service/session";
import { createSignal, Show } from "solid-js";
import { PasswordField, TextField, TextLinkButton } from "../forms/fields";
import { EntryButton, FormError, FormNotice } from "../forms/frame";
import {
  authErrorText,
  authRedirectUrl,
  confirmMailText,
  isWrongPassword,
  passwordLengthProblem,
  resetMailText,
} from "../forms/wording";

export type EntryMode = "signin" | "signup" | "forgot";
/** What is wrong with a field, or with what the service made of it all. */
type Faults = { email?: string; password?: string; all?: string };

/**
 * The label at rest comes first and the busy one second; the button picks by position.
 */
const SUBMIT: Record<EntryMode, [label: string, busy: string]> = {
  signin: ["Sign in", "Signing in…"],
  signup: ["Create account", "Creating account…"],
  forgot: ["Send reset link", "Sending…"],
};

/** Signs in or up with an e-mail address and a password, or has a link mailed for a new one. */
export function EmailAuthForm(props: { mode: EntryMode; onMode: (mode: EntryMode) => void }) {
  const mode = () => props.mode;
  const [email, setEmail] = createSignal("");
  const [password, setPassword] = createSignal("");
  const [isBusy, setBusy] = createSignal(false);
  const [faults, setFaults] = createSignal<Faults>({});
  const [notice, setNotice] = createSignal<string | null>(null);
  let form!: HTMLFormElement;

  const clear = () => {
    setFaults({});
    setNotice(null);
  };
  // The typed address and password outlive the switch, since their signals belong to the form and
  // not to a mode. The first input is the email field, which stands in all three modes, so there
  // is always something to focus.
  const switchTo = (next: EntryMode) => {
    clear();
    props.onMode(next);
    form.querySelector("input")?.focus();
  };

  function findFaults(address: string): Faults {
    const found: Faults = {};
    if (!address) found.email = "Enter your email.";
    else if (!/\S@\S/.test(address)) found.email = "Enter a whole email address, with an @.";
    // Length matters only for a password being chosen. At sign-in an older, shorter one must still
    // get through, so there it only has to be present.
    const short = mode() === "signup" && passwordLengthProblem(password());
    if (short) found.password = short;
    if (mode() === "signin" && !password()) found.password = "Enter your password.";
    return found;
  }

  /** Does what the mode says; the answer is what there is to tell, if the person isn't signed in by it. */
  async function send(address: string): Promise<string | null> {
    if (mode() === "forgot") {
      const { error } = await sendPasswordReset(address, authRedirectUrl());
      if (error) throw error;
      return resetMailText(address);
    }
    const { data, error } =
      mode() === "signin"
        ? await signInWithPassword(address, password())
        : await signUp(address, password(), authRedirectUrl());
    // The service hands errors back as values; throwing them lets submit() treat all three modes
    // in one catch.
    if (error) throw error;
    // No data and no error means that a mail has to be confirmed first, so there is a notice to
    // show.
    return data ? null : confirmMailText(address);
  }

  async function submit(event: SubmitEvent) {
    event.preventDefault();
    // Pressing Enter twice must not send two requests.
    if (isBusy()) return;
    clear();
    // Only the address is trimmed. Spaces in a password count and go out as typed.
    const address = email().trim();
    const found = findFaults(address);
    if (found.email || found.password) {
      setFaults(found);
      // Solid has already applied the faults to the fields here, so the first marked one can be
      // found.
      form.querySelector<HTMLElement>("[aria-invalid]")?.focus();
      return;
    }
    setBusy(true);
    try {
      setNotice(await send(address));
    } catch (error) {
      const { code, message } = error as BackendError;
      const isOfPassword = isWrongPassword(message) || code === "weak_password";
      // A fault under "password" marks that field; one under "all" shows its text in the same
      // place and marks nothing.
      setFaults({ [isOfPassword ? "password" : "all"]: authErrorText(message) });
    } finally {
      // Runs after success and failure alike; otherwise the form would stay disabled after a
      // failed attempt.
      setBusy(false);
    }
  }

  return (
    <form ref={form} noValidate class="grid gap-3" onSubmit={submit}>
      <Show when={mode() === "forgot"}>
        <p class="text-muted-foreground leading-4">
          Enter your email and we'll send you a link to choose a new password.
        </p>
      </Show>
      <TextField
        label="Email"
        type="email"
        autocomplete="email"
        placeholder="you@example.com"
        value={email()}
        invalid={!!faults().email}
        onInput={setEmail}
      />
      <Show when={mode() !== "forgot"}>
        <PasswordField
          label="Password"
          aside={
            <Show when={mode() === "signin"}>
              <TextLinkButton disabled={isBusy()} onClick={() => switchTo("forgot")}>
                Forgot password?
              </TextLinkButton>
            </Show>
          }
          autocomplete={mode() === "signup" ? "new-password" : "current-password"}
          placeholder={mode() === "signup" ? "At least 8 characters" : undefined}
          value={password()}
          invalid={!!faults().password}
          onInput={setPassword}
        />
      </Show>
      <FormError>{faults().email}</FormError>
      <FormError>{faults().password ?? faults().all}</FormError>
      <FormNotice>{notice()}</FormNotice>
      <EntryButton type="submit" disabled={isBusy()}>
        {SUBMIT[mode()][isBusy() ? 1 : 0]}
      </EntryButton>
      <span class="text-muted-foreground">
        <Show when={mode() === "signin"}>
          New to {APP_IDENTITY.name}?{" "}
          <TextLinkButton disabled={isBusy()} onClick={() => switchTo("signup")}>
            Create an account
          </TextLinkButton>
        </Show>
        <Show when={mode() === "signup"}>
          Already have an account?{" "}
          <TextLinkButton disabled={isBusy()} onClick={() => switchTo("signin")}>
            Sign in
          </TextLinkButton>
        </Show>
        <Show when={mode() === "forgot"}>
          <TextLinkButton disabled={isBusy()} onClick={() => switchTo("signin")}>
            Back to sign in
          </TextLinkButton>
        </Show>
      </span>
    </form>
  );
}
