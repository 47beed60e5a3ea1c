import { type BackendError, sendPasswordReset, signInWithPassword, signUp } from "@engine/cloud";
import { APP_IDENTITY } from "@engine/settings";
import { createSignal, Show } from "solid-js";
import { PasswordField, TextField, TextLinkButton } from "./fields";
import { EntryButton, FormError, FormNotice } from "./frame";
import {
  authErrorText,
  authRedirectUrl,
  confirmMailText,
  isWrongPassword,
  passwordLengthProblem,
  resetMailText,
} from "./wording";

type Mode = "signin" | "signup" | "forgot";
type Fault = { field: "email" | "password" | null; text: string };

const SUBMIT: Record<Mode, [label: string, busy: string]> = {
  signin: ["Sign in", "Signing in…"],
  signup: ["Create account", "Creating account…"],
  forgot: ["Send reset link", "Sending…"],
};

/** Signs in or up with an e-mail address and a password, or has a link mailed for a new one. */
export function EmailAuthForm() {
  const [mode, setMode] = createSignal<Mode>("signin");
  const [email, setEmail] = createSignal("");
  const [password, setPassword] = createSignal("");
  const [isBusy, setBusy] = createSignal(false);
  const [fault, setFault] = createSignal<Fault | null>(null);
  const [notice, setNotice] = createSignal<string | null>(null);
  const [showForgot, setShowForgot] = createSignal(false);
  let form!: HTMLFormElement;

  const clear = () => {
    setFault(null);
    setNotice(null);
  };
  const switchTo = (next: Mode) => {
    clear();
    setMode(next);
    form.querySelector("input")?.focus();
  };

  function findFault(address: string): Fault | null {
    if (!address) return { field: "email", text: "Enter your email." };
    const short = mode() === "signup" && passwordLengthProblem(password());
    if (short) return { field: "password", text: short };
    if (mode() === "signin" && !password()) return { field: "password", text: "Enter your password." };
    return null;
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
    if (error) throw error;
    return data ? null : confirmMailText(address);
  }

  async function submit(event: SubmitEvent) {
    event.preventDefault();
    if (isBusy()) return;
    clear();
    const address = email().trim();
    const found = findFault(address);
    if (found) {
      setFault(found);
      form.querySelector<HTMLElement>("[aria-invalid]")?.focus();
      return;
    }
    setBusy(true);
    try {
      setNotice(await send(address));
    } catch (error) {
      const { code, message } = error as BackendError;
      const isWrong = isWrongPassword(message);
      if (mode() === "signin" && (isWrong || code === "too_many_guesses")) setShowForgot(true);
      const field = isWrong || code === "weak_password" ? "password" : null;
      setFault({ field, text: authErrorText(message) });
    } finally {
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
        invalid={fault()?.field === "email"}
        onInput={setEmail}
      />
      <Show when={mode() !== "forgot"}>
        <PasswordField
          label="Password"
          aside={
            <Show when={mode() === "signin" && showForgot()}>
              <TextLinkButton disabled={isBusy()} onClick={() => switchTo("forgot")}>
                Forgot password?
              </TextLinkButton>
            </Show>
          }
          autocomplete={mode() === "signup" ? "new-password" : "current-password"}
          placeholder={mode() === "signup" ? "At least 8 characters" : undefined}
          value={password()}
          invalid={fault()?.field === "password"}
          onInput={setPassword}
        />
      </Show>
      <FormError>{fault()?.text}</FormError>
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
