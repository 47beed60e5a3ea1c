/*
 * Shows a spinner until it is settled which provider buttons to offer, then either those buttons
 * above the email form or a notice that sign-in isn't configured. An answer that is already known,
 * a fresh one or a timer settles the buttons, whichever comes first, and they don't change
 * afterwards. The page shares `mode` with the email form, which switches it through `onMode` and
 * so changes the title. Signing in with a provider is left to `auth`, while the card's line tells
 * how it goes.
 */
import { isDesktopApp } from "@ground/page";
import { APP_IDENTITY } from "@ground/settings";
import { knownProviders, readServiceStatus, type SignInProvider, serviceTrouble } from "@service/session";
import { useAuth } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import { PageSpinner } from "@ui/kit";
import { createSignal, For, onCleanup, Show } from "solid-js";
import { TextLink } from "../forms/fields";
import { EntryButton, EntryCard, EntryNote, EntryPanel } from "../forms/frame";
import { TeamInviteSignInNote } from "../team/sign-in-note";
import { EmailAuthForm, type EntryMode } from "./email-auth-form";

/**
 * The buttons appear in this order, and only for ids that the service names too.
 */
const PROVIDERS: { id: SignInProvider; name: string; icon: IconName }[] = [
  { id: "google", name: "Google", icon: "social.google" },
  { id: "apple", name: "Apple", icon: "social.apple" },
];

const TITLES: Record<EntryMode, string> = {
  signin: "Sign in or sign up",
  signup: "Create an account",
  forgot: "Reset your password",
};

/** The service may have to start. An answer that takes longer must not keep the form away. */
const STATUS_WAIT_MS = 2500;

export function SocialSignInButton(props: { icon: IconName; label: string; onClick: () => void }) {
  // Wrapped so that the handler is looked up at the click and gets no event passed to it.
  return (
    <EntryButton variant="secondary" class="relative" onClick={() => props.onClick()}>
      <Icon name={props.icon} class="absolute left-1" />
      {props.label}
    </EntryButton>
  );
}

/** Stands above the application until somebody is signed in, or goes on without an account. */
export default function SignInPage(props: { onClose: () => void }) {
  const auth = useAuth();
  /** Chosen once: a button that came later would push the form away from under the pointer. */
  const [providers, setProviders] = createSignal<typeof PROVIDERS | null>(null);
  // `chosen ??` makes the first call final. If the timer fires while the providers are still
  // unknown, the result is an empty list and not null: the spinner goes, and the email form stands
  // alone without the "or" line.
  const settle = () =>
    setProviders((chosen) => chosen ?? PROVIDERS.filter(({ id }) => knownProviders()?.includes(id)));
  const [mode, setMode] = createSignal<EntryMode>("signin");
  /** What the person is told about the service that they go on with. */
  const [way, setWay] = createSignal<string | null>(null);
  async function signInWith({ id, name }: (typeof PROVIDERS)[number]) {
    // Told before the wait, since the provider's answer can take a while.
    setWay(`Asking ${name}…`);
    const goesOn = await auth.signInWithOAuth(id);
    // In the desktop app the sign-in goes on in the browser, so the hint stays. Elsewhere, or when
    // the call reports that it doesn't go on, the line returns to the usual text.
    setWay(goesOn && isDesktopApp() ? `Go on with ${name} in your browser` : null);
  }
  const timer = setTimeout(settle, STATUS_WAIT_MS);
  // The page may be closed before the time is up.
  onCleanup(() => clearTimeout(timer));
  // A known answer settles the buttons during setup, so no spinner appears. Otherwise the request
  // races the timer, and the later of the two changes nothing.
  if (knownProviders()) settle();
  else void readServiceStatus().then(settle);
  return (
    <EntryPanel label="Sign in" onClose={props.onClose}>
      <Show when={auth.headless()}>
        <RemoteControlBadge />
      </Show>
      <Show when={providers()} fallback={<PageSpinner label="Getting ready" class="pt-16" />}>
        <Show
          when={serviceTrouble() !== "not_configured"}
          fallback={<NotConfigured onClose={props.onClose} />}
        >
          <TeamInviteSignInNote />
          <EntryCard
            title={TITLES[mode()]}
            line={<span role="status">{way() ?? "Choose your preferred method"}</span>}
          >
            <Show when={providers()?.length}>
              <div class="grid gap-2">
                <For each={providers()}>
                  {(provider) => (
                    <SocialSignInButton
                      icon={provider.icon}
                      label={`Continue with ${provider.name}`}
                      onClick={() => void signInWith(provider)}
                    />
                  )}
                </For>
              </div>
              <div class="mt-4 mb-3 flex items-center gap-3 text-muted-foreground before:h-px before:flex-1 before:bg-border after:h-px after:flex-1 after:bg-border">
                or
              </div>
            </Show>
            <EmailAuthForm mode={mode()} onMode={setMode} />
          </EntryCard>
          <Agreement />
        </Show>
      </Show>
    </EntryPanel>
  );
}

/** A program drives the application: whoever looks at it should know. */
const RemoteControlBadge = () => (
  <span class="pointer-events-none fixed top-[calc(var(--window-bar,0px)+16px)] left-1/2 z-10 flex h-6 -translate-x-1/2 items-center gap-2 rounded-full bg-popover px-2.5 shadow-panel ring-1 ring-border">
    <span class="size-1.5 animate-pulse rounded-full bg-foreground motion-reduce:animate-none" />
    Remote controlled
  </span>
);

/** The policies, where this build has any. */
function Agreement() {
  // Both addresses are needed: with only one of them there is no note at all. The check in `Show`
  // is what makes the casts below hold.
  const { privacyPage, termsPage } = APP_IDENTITY;
  return (
    <Show when={privacyPage && termsPage}>
      <EntryNote>
        By continuing, you agree to our <TextLink href={privacyPage as string}>Privacy Policy</TextLink> and{" "}
        <TextLink href={termsPage as string}>Terms of Service</TextLink>.
      </EntryNote>
    </Show>
  );
}

/**
 * Takes the place of the whole form, so its button offers the same way out as closing the panel.
 */
function NotConfigured(props: { onClose: () => void }) {
  return (
    <EntryCard
      title="Sign-in is not configured"
      line="Everything else works. What you make stays on this device."
    >
      <EntryButton onClick={() => props.onClose()}>Back to {APP_IDENTITY.name}</EntryButton>
    </EntryCard>
  );
}
