/*
 * Lists the services that can open the account, and connects or disconnects them. A press on a
 * connected one disconnects it at once; a press on another opens a dialog for the present password
 * and then leads to the address that the session gives for that service. The rows follow from the
 * service's status, asked for on mount, and from the identities of the signed-in user.
 */
import { isDesktopApp } from "@ground/page";
import {
  connectAddress,
  disconnectProvider,
  hasPasswordSignIn,
  knownProviders,
  knowServiceStatus,
  type SignInProvider,
} from "@service/session";
import { openOutside, SeparatedStack, SettingsSection, useAuth } from "@ui/controls";
import { toast, userFacingErrorMessage } from "@ui/kit";
import { createSignal, For, onMount, Show } from "solid-js";
import { returnAddressOf } from "../forms/wording";
import { AccountStatusRow, ChangeDialog, PresentPasswordField } from "./security";

/**
 * `satisfies` checks each id against the session's own names, while `as const` keeps it a literal
 * for `Provider`. The rows appear in this order.
 */
const PROVIDERS = [
  { id: "google", label: "Google", icon: "social.google" },
  { id: "apple", label: "Apple", icon: "social.apple" },
] as const satisfies readonly { id: SignInProvider; label: string; icon: string }[];
type Provider = (typeof PROVIDERS)[number];

/** Other services that open the account. Only those show that this service can ask, or that are connected. */
export function LinkedAccountsSection() {
  const auth = useAuth();
  // The provider whose dialog is open, or null for none.
  const [asked, setAsked] = createSignal<Provider | null>(null);
  const isLinked = (provider: Provider) =>
    !!auth.user()?.identities?.some((identity) => identity.provider === provider.id);
  // While the status is unknown, just the connected ones show. A connected one stays even if the
  // service doesn't list it, so that it can still be disconnected.
  const shown = () =>
    PROVIDERS.filter((provider) => knownProviders()?.includes(provider.id) || isLinked(provider));
  onMount(knowServiceStatus);

  async function disconnect({ id, label }: Provider) {
    const { error } = await disconnectProvider(id);
    if (!error) toast.success(`${label} disconnected`);
    else if (error.code === "last_identity") {
      // The service keeps the last way into the account. Its own message is shown, with what to do
      // before trying again.
      toast.error(error.message, { description: "Choose a password or link another account first." });
    } else toast.error(userFacingErrorMessage(error, "Couldn’t disconnect the account"));
  }
  // The dialog asks for the present password, so an account without one is sent to choose it first
  // and no dialog opens.
  function press(provider: Provider) {
    if (isLinked(provider)) void disconnect(provider);
    else if (hasPasswordSignIn(auth.user())) setAsked(provider);
    else toast.error("Choose a password first", { description: "You find it under Login & security." });
  }

  return (
    <Show when={shown().length > 0}>
      <SettingsSection title="Linked accounts">
        <SeparatedStack>
          <For each={shown()}>
            {(provider) => (
              <AccountStatusRow
                icon={provider.icon}
                label={provider.label}
                status={isLinked(provider) ? "Connected" : undefined}
                statusTone="primary"
                actionLabel={isLinked(provider) ? "Disconnect" : "Connect"}
                onClick={() => press(provider)}
              />
            )}
          </For>
        </SeparatedStack>
        <Show when={asked()} keyed>
          {(provider) => <ConnectDialog provider={provider} onClose={() => setAsked(null)} />}
        </Show>
      </SettingsSection>
    </Show>
  );
}

/** Goes on at the other service. Gives a sentence when that can't be done. */
async function linkSignInMethod(provider: SignInProvider, password: string): Promise<string | null> {
  const { data, error } = await connectAddress(provider, password, returnAddressOf("/?dashboard=account"));
  if (error) return userFacingErrorMessage(error, "Couldn’t link the account");
  // The desktop app stays where it is and hands the address outside. In a browser this page itself
  // is left, and what it holds in memory goes with it.
  if (isDesktopApp()) openOutside(data.url);
  else location.assign(data.url);
  return null;
}

/**
 * The password lives as long as the dialog: each opening starts with an empty field.
 */
function ConnectDialog(props: { provider: Provider; onClose: () => void }) {
  const [password, setPassword] = createSignal("");
  // An empty field gives its sentence without a request.
  const send = async () =>
    password() ? linkSignInMethod(props.provider.id, password()) : "Enter your present password.";
  return (
    <ChangeDialog
      title={`Connect ${props.provider.label}`}
      text={`${props.provider.label} will open your Velk account, too.`}
      sendLabel="Connect"
      onClose={props.onClose}
      send={send}
    >
      <PresentPasswordField value={password()} onInput={setPassword} />
    </ChangeDialog>
  );
}
