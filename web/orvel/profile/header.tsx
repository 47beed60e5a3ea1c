/*
 * Draws the card of a profile: picture, name, follow button, counts, bio and links. What the
 * button and the follower count show is derived from the record and the follow controller's state
 * together, so a press is visible before the service has answered. Once a change fails or is being
 * checked, the status notice appears in the card with its own buttons. That notice takes the same
 * controller and can also stand outside the card.
 */
import type { ShownDetail } from "@contracts/account";
import { Icon, type IconName } from "@ui/icons";
import { Button, cn } from "@ui/kit";
import { createEffect, createSignal, For, on, onCleanup, Show } from "solid-js";
import { safeAddress } from "../boards/pictures";
import { formatCompactCount } from "../tiles/people";
import { type FollowController, followDisplayState } from "./follow";
import type { ProfileRecord } from "./record";

/** All that people say of themselves, but for their work, which has a line of its own. */
const PROFILE_LINKS: Record<Exclude<ShownDetail, "company" | "role">, { label: string; icon: IconName }> = {
  websiteUrl: { label: "Website", icon: "social.website" },
  instagramUrl: { label: "Instagram", icon: "social.instagram" },
  xUrl: { label: "X", icon: "social.x" },
  threadsUrl: { label: "Threads", icon: "social.threads" },
  linkedinUrl: { label: "LinkedIn", icon: "social.linkedin" },
};
/**
 * The order of the keys above is the order in which the links appear.
 */
const LINKED_DETAILS = Object.keys(PROFILE_LINKS) as (keyof typeof PROFILE_LINKS)[];

/** What stands for a web address: its host without "www.". */
export function profileLinkHost(address: string): string {
  // What can't be parsed loses its scheme and one closing slash, but keeps any path.
  const host = URL.canParse(address)
    ? new URL(address).hostname
    : address.replace(/^https?:\/\//, "").replace(/\/$/, "");
  return host.replace(/^www\./, "");
}

function ProfileAvatar(props: { src: string | null | undefined; initials: string }) {
  // Holds the address that failed and not just a flag: when the person gets another picture, that
  // one is tried afresh.
  const [failed, setFailed] = createSignal("");
  const source = () => {
    const address = safeAddress(props.src);
    return address && address !== failed() ? address : null;
  };
  // Shared by picture and initials, so that nothing moves when one replaces the other.
  const look = "profile-avatar large size-14 shrink-0 rounded-full bg-input-fill";
  return (
    <Show
      when={source()}
      fallback={
        <span aria-hidden="true" class={cn(look, "grid place-items-center font-medium text-lg")}>
          {props.initials}
        </span>
      }
    >
      {(address) => (
        <img
          src={address()}
          alt=""
          referrerpolicy="no-referrer"
          class={cn(look, "object-cover")}
          onError={() => setFailed(address())}
        />
      )}
    </Show>
  );
}

/** How a change of whom one follows stands, and what can be done about it. */
export function FollowStatusNotice(props: { follow: FollowController }) {
  // Taken out of the props once, so the controller has to stay the same object as long as the
  // notice stands.
  const { follow } = props;
  /** Where the keyboard goes on when the pressed button has gone. */
  const act = (work: () => unknown) => async (event: MouseEvent & { currentTarget: HTMLElement }) => {
    // The browser clears currentTarget once the event has been handled, so it must be read before
    // the await.
    const button = event.currentTarget;
    // Also read before the work, which may settle the change and leave no intent to ask.
    const id = follow.state()?.intent.id;
    await work();
    // The focus falls to the body when the focused button is removed. If it is on anything else,
    // the person has moved on and isn't pulled back.
    if (document.activeElement !== document.body && document.activeElement !== button) return;
    // In order of preference: the check button if the notice still stands, then the follow button
    // on the card, then the frame around a notice elsewhere.
    const places = [`[data-follow-check="${id}"]`, `[data-profile-follow="${id}"]`, "[data-follow-notice]"];
    // The same person can have several such elements on the page. One that isn't rendered has no
    // client rects and is passed over, as it couldn't take the focus.
    const next = places
      .flatMap((place) => [...document.querySelectorAll<HTMLElement>(place)])
      .find((element) => element.getClientRects().length > 0);
    next?.focus({ preventScroll: true });
  };
  return (
    <Show when={follow.state()}>
      {(state) => {
        const action = () => (state().intent.following ? "follow" : "unfollow");
        return (
          <div class="profile-follow-control flex flex-col gap-2 rounded-lg bg-muted p-2 text-xs">
            <strong class="font-medium text-sm">
              {state().intent.following ? "Follow" : "Unfollow"} {state().intent.name}
            </strong>
            <p role="status" class="text-muted-foreground">
              {state().pending ? `Checking or updating ${state().intent.name}…` : state().error}
            </p>
            <Show when={!state().pending}>
              <div class="flex flex-wrap gap-1">
                <Button variant="secondary" data-follow-check={state().intent.id} onClick={act(follow.check)}>
                  Check follow status
                </Button>
                <Show when={state().retryAllowed}>
                  <Button variant="secondary" onClick={act(follow.retry)}>
                    Retry {action()}
                  </Button>
                </Show>
                <Show when={state().dismissAllowed}>
                  <Button variant="ghost" onClick={act(follow.cancel)}>
                    {state().attempted ? "Dismiss follow change" : "Cancel follow change"}
                  </Button>
                </Show>
              </div>
            </Show>
          </div>
        );
      }}
    </Show>
  );
}

/** Who somebody is, and who follows them. */
export function ProfileHeader(props: {
  value: ProfileRecord;
  /** The profile is on its way. */
  pending: boolean;
  follow: FollowController;
  /**
   * Empty when nobody is signed in, which hides the follow button.
   */
  viewer: string;
}) {
  // This and the following are functions, not values, so that they follow the props when another
  // profile comes in.
  const person = () => props.value.profile;
  const isOwn = () => person().id === props.viewer;
  const change = () => props.follow.state();
  const shown = () => followDisplayState(props.value, change());
  // With both given it reads "role at company". With one missing the other stands alone, without
  // the "at".
  const affiliation = () =>
    [person().role, person().company].filter((text): text is string => !!text).join(" at ");
  const links = () =>
    LINKED_DETAILS.flatMap((detail) => {
      const { label, icon } = PROFILE_LINKS[detail];
      // An address that doesn't pass gives no link at all. A website is named by its host, the
      // others by their fixed label.
      const address = safeAddress(person()[detail]);
      const name = detail === "websiteUrl" && address ? profileLinkHost(address) : label;
      return address ? [{ address, name, icon }] : [];
    });
  // While a change is being made the button already shows it, so the notice stays away. It comes
  // with a check or a failure, and only for the person on this card.
  const isInline = () => {
    const state = change();
    return !!state && state.intent.id === person().id && !(state.pending && state.optimistic);
  };

  // The follower count includes the change on its way. The following count comes straight from the
  // record, as the viewer's press doesn't alter whom this person follows.
  const Stats = () => (
    <section
      aria-label={isOwn() ? "Profile stats" : "Social stats"}
      class={cn(
        "profile-quick-stats flex gap-2 text-muted-foreground text-sm",
        !isOwn() && "profile-social-stats",
      )}
    >
      <span>
        {formatCompactCount(shown().followerCount)} {shown().followerCount === 1 ? "follower" : "followers"}
      </span>
      <span>{formatCompactCount(props.value.followingCount)} following</span>
    </section>
  );

  // The follow button is marked as disabled by aria alone and still receives clicks, so its
  // handler has to test the lock and the pending profile itself.
  return (
    <section class="profile-panel profile-panel-compact profile-panel-sidebar flex flex-col gap-3 px-3 py-4 text-xs">
      <div class="flex items-center gap-3">
        <ProfileAvatar src={person().avatarUrl} initials={person().initials} />
        <div class="min-w-0">
          <Show when={!isOwn()}>
            <p class="truncate text-muted-foreground">
              {person().username ? `@${person().username}` : "Profile"}
            </p>
          </Show>
          <h1
            tabIndex={-1}
            data-profile-heading
            class="truncate font-medium text-lg leading-6 tracking-[-0.01em] outline-none"
          >
            {person().displayName}
          </h1>
          <Show when={isOwn() && affiliation()}>
            <p class="truncate text-muted-foreground">{affiliation()}</p>
          </Show>
        </div>
      </div>
      <Show when={!isOwn() && props.viewer}>
        <Button
          variant={shown().isFollowing ? "secondary" : "default"}
          data-profile-follow={person().id}
          aria-pressed={shown().isFollowing}
          // A button that is disabled would lose the keyboard.
          aria-busy={change()?.pending}
          aria-disabled={props.follow.locked() || props.pending}
          class="aria-busy:opacity-70"
          onClick={() => props.follow.locked() || props.pending || void props.follow.start(props.value)}
        >
          {shown().isFollowing ? "Following" : "Follow"}
        </Button>
      </Show>
      <Stats />
      <Show when={isInline()}>
        <FollowStatusNotice follow={props.follow} />
      </Show>
      <Show when={!isOwn()}>
        <Show when={affiliation()}>
          <p class="text-muted-foreground">{affiliation()}</p>
        </Show>
        <Show when={person().bio}>{(bio) => <Bio text={bio()} />}</Show>
      </Show>
      <Show when={links().length > 0}>
        <fieldset aria-label="Profile links" class="-my-1 -ml-1 flex gap-1 text-muted-foreground">
          <For each={links()}>
            {({ address, name, icon }) => (
              <a
                href={address}
                target="_blank"
                rel="noopener noreferrer"
                aria-label={name}
                title={name}
                class="rounded-sm hover:text-foreground"
              >
                <Icon name={icon} />
              </a>
            )}
          </For>
        </fieldset>
      </Show>
    </section>
  );
}

/** Three lines, and the rest for whoever wants to read on. */
function Bio(props: { text: string }) {
  const [isOpen, setOpen] = createSignal(false);
  // Whether the text overflows its three lines, which can be measured only while it is clamped.
  const [isLong, setLong] = createSignal(false);
  let paragraph!: HTMLParagraphElement;
  createEffect(
    on(
      () => props.text,
      () => {
        // A new text starts closed. The clamp must be back before the measuring, or the full
        // height would be compared with itself and "More" would be missing.
        setOpen(false);
        // Waits a frame for the new text to be in the page. Five lines of 18px give 90 - 54 = 36,
        // so the button appears; a difference of 1px passes for rounding.
        const frame = requestAnimationFrame(() =>
          setLong(paragraph.scrollHeight - paragraph.clientHeight > 1),
        );
        // Another text, or the end of the component, calls off a measurement that hasn't run yet.
        onCleanup(() => cancelAnimationFrame(frame));
      },
    ),
  );
  return (
    <div class="text-sm leading-[18px]">
      <p ref={paragraph} class={cn("select-text whitespace-pre-line", !isOpen() && "line-clamp-3")}>
        {props.text}
      </p>
      <Show when={isLong() || isOpen()}>
        <button
          type="button"
          aria-expanded={isOpen()}
          class="text-muted-foreground hover:text-foreground"
          onClick={() => setOpen((isOpen) => !isOpen)}
        >
          {isOpen() ? "Less" : "More"}
        </button>
      </Show>
    </div>
  );
}
