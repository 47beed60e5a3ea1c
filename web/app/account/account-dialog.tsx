/*
 * Shows the account dialog, with the navigation beside one chosen section. The view is not kept
 * here: the navigation reports a choice through `onView`, and the `view` that the owner passes
 * back picks the page, names the section and marks the entry. Entries that need an account are
 * left out while nobody is signed in. The account and team pages are keyed by the user's id, so
 * another user gets them built anew.
 */
import { isDesktopApp } from "@ground/page";
import { APP_IDENTITY, BUILD } from "@ground/settings";
import { refreshUser } from "@service/session";
import { openOutside, useAuth } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import { CloseButton, cn, Dialog, DialogContent, focusPanel, Separator } from "@ui/kit";
import { createEffect, For, on, onCleanup, onMount, Show } from "solid-js";
import { Dynamic } from "solid-js/web";
import { openFeedback } from "../feedback/open";
import { ACCOUNT_SECTIONS, type AccountView } from "../root/account-view";
import { TeamPanel } from "../team/team-panel";
import { DangerZoneSection } from "./danger-zone";
import { usePublicDetailsForm } from "./details-form";
import { EmailPreferencesSection } from "./email-preferences";
import { ExportsPage } from "./exports-page";
import { ResourcesPage } from "./help-page";
import { LinkedAccountsSection } from "./linked-accounts";
import { PersonalDetailsSection, SocialLinksForm } from "./personal-details";
import { ActiveSessionsSection, LoginSecuritySection } from "./security";
import { SettingsPage } from "./settings-page";

/**
 * Looked up by the view's id, so each view needs an entry here, and one in `ACCOUNT_SECTIONS` for
 * its label. `AccountPage` and `TeamPage` are declared further down and can be named here only
 * because function declarations are hoisted.
 */
const PAGES = {
  account: AccountPage,
  team: TeamPage,
  exports: ExportsPage,
  settings: SettingsPage,
  help: ResourcesPage,
};

/** All that belongs to an account, and what people without one can set: one section at a time, chosen at the left, or above on a phone. */
export default function AccountDialog(props: {
  view: AccountView;
  onView: (view: AccountView) => void;
  onClose: () => void;
}) {
  // Open for as long as it is mounted. Escape or a press outside merely calls `onClose`, and the
  // owner takes the dialog away.
  return (
    <Dialog open onOpenChange={(open) => !open && props.onClose()} preventScroll={false}>
      <DialogContent
        aria-label="Account settings"
        showCloseButton={false}
        class="h-150 max-w-251 phone:h-full gap-0 overflow-clip p-0 md:flex-row"
        onOpenAutoFocus={focusPanel}
      >
        <AccountNavList view={props.view} onView={props.onView} />
        <SettingsScrollBody view={props.view} />
        <CloseButton class="absolute top-2 right-2" onClick={() => props.onClose()} />
      </DialogContent>
    </Dialog>
  );
}

/** The chosen section, from its top. */
function SettingsScrollBody(props: { view: AccountView }) {
  let page!: HTMLElement;
  // The scrolling element stays the same from section to section, so a new one would otherwise
  // appear as far down as the last was left. The first run is deferred because a new element is at
  // its top anyway.
  createEffect(
    on(
      () => props.view,
      () => page.scrollTo(0, 0),
      { defer: true },
    ),
  );
  return (
    <section
      ref={page}
      aria-label={ACCOUNT_SECTIONS.find(({ id }) => id === props.view)!.label}
      class="flex min-h-0 min-w-0 flex-1 flex-col gap-5 overflow-y-auto px-4 pt-2 pb-6 md:px-8 md:pt-5"
    >
      <Dynamic component={PAGES[props.view]} />
    </section>
  );
}

/** Where one goes from here, by what the person has: an account, a browser. */
function AccountNavList(props: { view: AccountView; onView: (view: AccountView) => void }) {
  const auth = useAuth();
  // The filter follows the user, so signing out removes entries at once, but it does not change
  // the view. The download entry needs a browser and a configured page. The last separator hides
  // when the version comes right after it, that is, when neither feedback nor download stands
  // between.
  return (
    <nav
      aria-label="Account"
      class="mr-10 flex shrink-0 scroll-row p-2 phone:mr-14 md:mr-0 md:w-56 md:flex-col md:gap-1 md:border-r"
    >
      <AccountNavHeader />
      <Separator class="mb-1 hidden md:block" />
      <For each={ACCOUNT_SECTIONS.filter(({ needsAccount }) => auth.user() || !needsAccount)}>
        {({ id, label, icon }) => (
          <AccountNavItem
            icon={icon}
            label={label}
            active={id === props.view}
            onClick={() => props.onView(id)}
          />
        )}
      </For>
      <Separator class="my-1 hidden md:not-[:has(+small)]:block" />
      <Show when={auth.user()}>
        <AccountNavItem icon="ask-chat" label="Send feedback" onClick={() => openFeedback("menu")} />
      </Show>
      <Show when={!isDesktopApp() && APP_IDENTITY.downloadPage}>
        {(address) => (
          <AccountNavItem icon="download" label="Get desktop app" onClick={() => openOutside(address())} />
        )}
      </Show>
      <small class="mt-auto px-2 text-muted-foreground text-xs max-md:hidden">v{BUILD.version}</small>
    </nav>
  );
}

const AccountNavHeader = () => (
  <div class="hidden h-9 items-center gap-1 px-1 font-medium text-sm md:flex">
    <Icon name="velk-logo" />
    {APP_IDENTITY.name}
  </div>
);

function AccountNavItem(props: { icon: IconName; label: string; active?: boolean; onClick: () => void }) {
  let button!: HTMLButtonElement;
  // On a phone they stand in a row that is wider than the dialog.
  createEffect(() => props.active && button.scrollIntoView({ block: "nearest", inline: "nearest" }));
  return (
    <button
      ref={button}
      type="button"
      aria-current={props.active ? "page" : undefined}
      class={cn(
        "flex h-8 shrink-0 items-center gap-1 rounded-md px-2.5 text-left phone:px-2 md:pr-3 md:pl-1 text-sm phone:h-11 hover:bg-accent hover:text-foreground",
        props.active ? "bg-accent text-foreground" : "text-muted-foreground",
      )}
      onClick={() => props.onClick()}
    >
      <Icon name={props.icon} class="max-md:hidden" />
      <span class="truncate">{props.label}</span>
    </button>
  );
}

/** Whoever else signs in meanwhile has a team of their own. */
function TeamPage() {
  const auth = useAuth();
  // Without `keyed`, going straight from one user to another would leave the condition true and
  // the first one's panel in place.
  return (
    <Show when={auth.user()?.id} keyed>
      <TeamPanel />
    </Show>
  );
}

function AccountPage() {
  const auth = useAuth();
  // An address is confirmed, and another service connected, on other pages.
  const readAgain = () => void refreshUser();
  // Read once on opening and again each time the window gets the focus back, which is when someone
  // returns from such a page. The sections below are keyed by the id alone, so a renewed user with
  // the same id doesn't rebuild them and typed text stays.
  onMount(readAgain);
  addEventListener("focus", readAgain);
  // Must be given the same function that was added, or the window would go on refreshing after the
  // page has closed.
  onCleanup(() => removeEventListener("focus", readAgain));
  // Whoever else signs in meanwhile gets fields of their own.
  return (
    <Show when={auth.user()?.id} keyed>
      {(userId) => {
        // Made once for each user and shared by the two sections beneath, so both work on the same
        // fields. Because it is created inside the keyed callback, it is disposed of together with
        // them.
        const form = usePublicDetailsForm(userId);
        return (
          <>
            <PersonalDetailsSection form={form} />
            <SocialLinksForm form={form} />
            <LoginSecuritySection />
            <ActiveSessionsSection />
            <LinkedAccountsSection />
            <EmailPreferencesSection />
            <DangerZoneSection />
          </>
        );
      }}
    </Show>
  );
}
