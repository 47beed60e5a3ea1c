/*
 * Shows how a person signs in and lets them change it: email address, password and the present
 * session. The section names the open dialog in one signal and mounts a dialog only while it is
 * named there, so what was typed is gone after closing. Both dialogs hand a `send` function to a
 * shared frame, which runs it and then shows the sentence it returns or closes. Actions that need
 * no typing run straight from the rows, and the mailed links are confirmed by toasts.
 */
import { hasPasswordSignIn, sendPasswordReset, updateUser } from "@service/session";
import { FormDialog, SeparatedStack, SettingRow, SettingsSection, useAuth } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import { Button, cn, toast, userFacingErrorMessage } from "@ui/kit";
import { createSignal, type JSX, type ParentProps, Show } from "solid-js";
import { PasswordField, TextField } from "../forms/fields";
import { FormError } from "../forms/frame";
import {
  authErrorText,
  authRedirectUrl,
  CONFIRM_EMAIL_PATH,
  newAddressMailText,
  ownAddressMailText,
  passwordLengthProblem,
  resetMailText,
  returnAddressOf,
} from "../forms/wording";

/** One way to sign in, or one place where somebody is: how it stands, and what can be done. */
export function AccountStatusRow(props: {
  icon: IconName;
  label: string;
  /**
   * Without it the separator before it is left out, too.
   */
  status?: string;
  /** "primary" asks for attention. */
  statusTone?: "primary" | "muted";
  description?: JSX.Element;
  /**
   * Without a label there is no button, and `onClick` can't be reached.
   */
  actionLabel?: string;
  onClick?: () => void;
  /** Stands before the other action. */
  extraAction?: JSX.Element;
}) {
  return (
    <SettingRow
      layout="inline"
      leading={<Icon name={props.icon} class="-my-0.5 text-muted-foreground" />}
      titleContent={
        <>
          {props.label}
          <Show when={props.status}>
            <span class="text-muted-foreground"> | </span>
            <span class={cn(props.statusTone !== "primary" && "text-muted-foreground")}>{props.status}</span>
          </Show>
        </>
      }
      description={props.description}
      action={
        <Show when={props.actionLabel || props.extraAction}>
          <div class="flex flex-wrap justify-end gap-2">
            {props.extraAction}
            <Show when={props.actionLabel}>
              <Button variant="secondary" onClick={() => props.onClick?.()}>
                {props.actionLabel}
              </Button>
            </Show>
          </div>
        </Show>
      }
    />
  );
}

/** The form of a small dialog: `send` gives a sentence when something is wrong. */
export function ChangeDialog(
  props: ParentProps<{
    title: string;
    text: string;
    sendLabel: string;
    onClose: () => void;
    /**
     * Null means success and closes the dialog. Failures should come back as a sentence and not as
     * a rejection, because `submit` ends the sending state only after this resolves.
     */
    send: () => Promise<string | null>;
  }>,
) {
  const [problem, setProblem] = createSignal<string | null>(null);
  const [isSending, setSending] = createSignal(false);
  async function submit(event: SubmitEvent) {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // A second submit while the first is under way is dropped, so that one change isn't requested
    // twice.
    if (isSending()) return;
    setSending(true);
    // The sentence from the last attempt goes away before the new one is judged.
    setProblem(null);
    const found = await props.send();
    setSending(false);
    if (found) setProblem(found);
    else props.onClose();
  }
  return (
    <FormDialog open onClose={props.onClose} title={props.title}>
      <form noValidate class="grid gap-3 px-4 pb-4" onSubmit={submit}>
        <p class="text-muted-foreground text-sm leading-[18px]">{props.text}</p>
        {props.children}
        <FormError>{problem()}</FormError>
        <Button type="submit" class="justify-self-end" disabled={isSending()}>
          {isSending() ? "Sending…" : props.sendLabel}
        </Button>
      </form>
    </FormDialog>
  );
}

/**
 * Success here means that a confirmation mail was requested. The address is not treated as
 * changed, and the toast tells the person where to look.
 */
function EmailDialog(props: { onClose: () => void }) {
  const [email, setEmail] = createSignal("");
  const [password, setPassword] = createSignal("");
  async function send() {
    const address = email().trim();
    if (!/^\S+@\S+\.\S+$/.test(address)) return "Enter an email address like ines@example.com.";
    if (!password()) return "Enter your present password.";
    // The present password goes along with the new address, and `redirect_to` brings the mailed
    // link back to the page that confirms the change.
    const { error } = await updateUser({
      email: address,
      current_password: password(),
      redirect_to: returnAddressOf(CONFIRM_EMAIL_PATH),
    });
    if (error) return userFacingErrorMessage(error, "Couldn’t change your email");
    toast.success(newAddressMailText(address));
    return null;
  }
  return (
    <ChangeDialog
      title="Change email"
      text="We’ll send a confirmation link to your new email address."
      sendLabel="Send confirmation"
      onClose={props.onClose}
      send={send}
    >
      <TextField
        label="New email address"
        type="email"
        autocomplete="email"
        value={email()}
        onInput={setEmail}
      />
      <PresentPasswordField value={password()} onInput={setPassword} />
    </ChangeDialog>
  );
}

/** Whoever found a device unlocked must not change how its owner gets in. */
export const PresentPasswordField = (props: { value: string; onInput: (password: string) => void }) => (
  <PasswordField
    label="Present password"
    autocomplete="current-password"
    value={props.value}
    onInput={props.onInput}
  />
);

/**
 * Asks for the present password as well as the new one, so it suits only accounts that already
 * have a password. `LoginSecuritySection` opens it for those alone.
 */
function PasswordDialog(props: { onClose: () => void }) {
  const [current, setCurrent] = createSignal("");
  const [password, setPassword] = createSignal("");
  async function send() {
    if (!current()) return "Enter your present password.";
    // Only the new password is measured. The present one is sent as typed, since an existing
    // password needn't meet the rule for new ones.
    const short = passwordLengthProblem(password());
    if (short) return short;
    const { error } = await updateUser({ password: password(), current_password: current() });
    if (error) return authErrorText(error.message);
    toast.success("Password updated");
    return null;
  }
  return (
    <ChangeDialog
      title="Change password"
      text="All your other devices are signed out."
      sendLabel="Save password"
      onClose={props.onClose}
      send={send}
    >
      <PresentPasswordField value={current()} onInput={setCurrent} />
      <PasswordField
        label="New password"
        autocomplete="new-password"
        placeholder="At least 8 characters"
        value={password()}
        onInput={setPassword}
      />
    </ChangeDialog>
  );
}

export function LoginSecuritySection() {
  const auth = useAuth();
  // One signal for both dialogs, so they can't be open together.
  const [open, setOpen] = createSignal<"email" | "password" | null>(null);
  const close = () => setOpen(null);
  // While there is no user, this is false and the row says "Unverified".
  const isVerified = () => !!auth.user()?.email_confirmed_at;
  // Decides what both rows offer, because changing the email address or the password asks for the
  // present password.
  const hasPassword = () => hasPasswordSignIn(auth.user());

  const [isVerifying, setVerifying] = createSignal(false);
  // Requests a change to the address that the account already has, to get a confirmation link
  // mailed. It asks for no password, as the address stays the same.
  async function mailVerifyLink() {
    const email = auth.user()?.email;
    if (!email) return;
    // Disables the "Verify" button until the answer is there, so that impatient presses don't
    // request several mails.
    setVerifying(true);
    const { error } = await updateUser({ email, redirect_to: returnAddressOf(CONFIRM_EMAIL_PATH) });
    setVerifying(false);
    if (error) toast.error(userFacingErrorMessage(error, "Couldn’t send the link"));
    else toast.success(ownAddressMailText(email));
  }

  /** Whoever came through another service has none yet, and the address must be theirs. */
  async function mailPasswordLink() {
    const email = auth.user()?.email;
    if (!email) return;
    // Goes by way of the reset mail, since `PasswordDialog` would demand a present password that
    // this person doesn't have.
    const { error } = await sendPasswordReset(email, authRedirectUrl());
    if (error) toast.error(userFacingErrorMessage(error, "Couldn’t send the link"));
    else toast.success(resetMailText(email));
  }

  // Without a password the first row has no "Change email", because `EmailDialog` couldn't be
  // completed. The second row then explains this and mails a link instead of opening a dialog.
  // "Verify" depends on the address alone, so it can stand beside "Change email" or by itself.
  return (
    <SettingsSection title="Login & security">
      <SeparatedStack>
        <AccountStatusRow
          icon="email"
          label="Email address"
          status={isVerified() ? "Verified" : "Unverified"}
          statusTone={isVerified() ? "muted" : "primary"}
          description={<span class="wrap-anywhere">{auth.user()?.email}</span>}
          extraAction={
            <Show when={!isVerified()}>
              <Button variant="secondary" disabled={isVerifying()} onClick={() => void mailVerifyLink()}>
                Verify
              </Button>
            </Show>
          }
          actionLabel={hasPassword() ? "Change email" : undefined}
          onClick={() => setOpen("email")}
        />
        <AccountStatusRow
          icon="lock-closed"
          label="Password"
          description={hasPassword() ? undefined : "You need one to change your email address."}
          actionLabel={hasPassword() ? "Change password" : "Choose a password"}
          onClick={() => (hasPassword() ? setOpen("password") : void mailPasswordLink())}
        />
      </SeparatedStack>
      <Show when={open() === "email"}>
        <EmailDialog onClose={close} />
      </Show>
      <Show when={open() === "password"}>
        <PasswordDialog onClose={close} />
      </Show>
    </SettingsSection>
  );
}

/**
 * The row has fixed texts and stands for the session in which the page is open; other devices
 * aren't looked up. Its button signs out at once, without asking.
 */
export function ActiveSessionsSection() {
  const auth = useAuth();
  return (
    <SettingsSection title="Active sessions">
      <AccountStatusRow
        icon="mac-device"
        label="Current session"
        status="Active"
        statusTone="primary"
        actionLabel="Log out"
        onClick={() => void auth.signOut()}
      />
    </SettingsSection>
  );
}
