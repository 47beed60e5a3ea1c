/*
 * Draws the team page: a pending invitation, then either the team with its people, a loading or
 * failure message, or the form for starting a team. Which one appears depends on the shared team
 * view, which is loaded at mount and replaced after changes. The forms send their own requests and
 * then call refresh, so what is shown comes from the service and not from local edits. The member
 * dialog is opened by id and finds its member in the current list.
 */
import { createTeam, inviteTeamMember, renameTeam } from "@contracts/teams";
import { pendingTeamInviteToken, sendsMails } from "@service/session";
import { ask, fetchTeam, type Seat, type Team, type TeamMember } from "@service/studio";
import { RetryButton, SettingsSection } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button, cn, Notice, Spinner, toast } from "@ui/kit";
import { createSignal, For, Match, onMount, Show, Switch } from "solid-js";
import { TextField } from "../forms/fields";
import { teamErrorText } from "./invitation";
import { TeamInvitationCard } from "./invitation-card";
import { TeamMemberDialog } from "./member-dialog";
import {
  HollowTag,
  inviteStatusText,
  PersonAvatar,
  SeatBadge,
  SeatLegend,
  SeatSwitch,
  seatOf,
} from "./parts";
import {
  currentTeamView,
  lastActiveText,
  loadTeam,
  memberDisplayName,
  SEAT_DESCRIPTIONS,
  SEAT_LABELS,
  seatPhrase,
  seatUsageText,
  setTeamView,
} from "./team";

/**
 * Holds for both name fields, when starting a team and when renaming it.
 */
const MOST_NAME_LETTERS = 60;

/** The person's team: who is in it, and the way in. */
export function TeamPanel() {
  // Set at creation and turned off by the card's onDone. While it is on, the form for starting a
  // team stays hidden, so somebody with an invitation isn't offered a second team beside it.
  const [showsInvitation, setShowsInvitation] = createSignal(pendingTeamInviteToken() !== null);
  // Keeps the id and not the member, so the open dialog follows the refreshed list. If the person
  // is gone from it, the lookup finds nothing and the dialog closes.
  const [openId, setOpenId] = createSignal<string | null>(null);
  // People who are invited but haven't joined are in this list too. An owner with one open invite
  // therefore has a length of 2, and isAlone is false.
  const members = () => currentTeamView()?.members ?? [];
  const [isUnreadable, setUnreadable] = createSignal(false);
  // An empty result marks the team as unreadable, and a later success clears the mark. The message
  // shows only while there is no view at all, so a failed reload doesn't hide a team that is
  // already on screen.
  const look = () => void loadTeam({ force: true }).then((found) => setUnreadable(!found));
  onMount(look);
  // A failed fetch is swallowed and the old view stays. Callers can await this inside their try
  // blocks without a rename or an invite that worked being reported as failed.
  const refresh = () => fetchTeam().then(setTeamView, () => {});

  // The order of the cases is told apart by the view: one with a team shows the team, no view yet
  // means loading or failure, and a view without a team leads to the start form unless an
  // invitation is showing. In that last case the Switch renders nothing.
  return (
    <>
      <Show when={showsInvitation()}>
        <TeamInvitationCard onDone={() => setShowsInvitation(false)} />
      </Show>
      <Switch>
        <Match when={currentTeamView()?.team}>
          {(team) => (
            <>
              <SettingsSection title="Team">
                <Show when={team().active === false}>
                  <Notice kind="warning">
                    This team has ended. Its projects are read-only now, and you can still make your own
                    copies.
                  </Notice>
                </Show>
                <Show
                  when={team().isOwner}
                  fallback={
                    <div>
                      <p class="font-medium text-sm">{team().name}</p>
                      <p class="text-muted-foreground">
                        You are {seatPhrase(team().seat)} | {SEAT_DESCRIPTIONS[team().seat ?? "editor"]}
                      </p>
                    </div>
                  }
                >
                  <TeamName team={team()} onSaved={refresh} />
                </Show>
                <p class="text-muted-foreground">
                  Projects in the Team folder belong to the team: everyone here can open them, Editors work on
                  them together, and they stay with the team when someone leaves.
                </p>
              </SettingsSection>
              <SettingsSection title={`People | ${members().length}`}>
                <Show when={team().isOwner}>
                  <p class="text-muted-foreground">{seatUsageText(team(), members())}</p>
                </Show>
                <People members={members()} isOwner={team().isOwner} onOpen={setOpenId} />
                <Show when={team().isOwner}>
                  <InviteForm onInvited={refresh} />
                </Show>
              </SettingsSection>
              <TeamMemberDialog
                team={team()}
                member={members().find(({ id }) => id === openId())}
                isAlone={members().length === 1}
                onClose={() => setOpenId(null)}
                onChanged={refresh}
              />
            </>
          )}
        </Match>
        <Match when={!currentTeamView()}>
          <SettingsSection title="Team">
            <p role="status" class="text-muted-foreground">
              {isUnreadable()
                ? "Your team can’t be loaded just now. Check your connection and try again."
                : "Loading your team…"}
            </p>
            <Show when={isUnreadable()}>
              <div>
                <RetryButton onRetry={look} />
              </div>
            </Show>
          </SettingsSection>
        </Match>
        <Match when={!showsInvitation()}>
          <StartTeam />
        </Match>
      </Switch>
    </>
  );
}

function TeamName(props: { team: Team; onSaved: () => Promise<unknown> }) {
  // Null means nobody is editing, and the field then shows the saved name. An empty text is
  // different: it keeps the field empty while somebody is typing.
  const [typed, setTyped] = createSignal<string | null>(null);
  async function save() {
    const name = typed()?.trim();
    // Cleared before the request, so a second loss of focus finds null and sends nothing. It also
    // brings the saved name back when the field was left empty. While a rename is under way the
    // field shows the old name, until onSaved brings the new one.
    setTyped(null);
    // Compared after trimming, so adding only spaces around the name isn't a rename.
    if (!name || name === props.team.name) return;
    try {
      await ask(renameTeam, { body: { name } });
      await props.onSaved();
    } catch (error) {
      toast.error("Couldn’t rename the team", { description: teamErrorText(error) });
    }
  }
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        // Enter doesn't save by itself. It takes the focus away, which triggers onFocusOut and so
        // the same single path as clicking elsewhere.
        (document.activeElement as HTMLElement | null)?.blur();
      }}
      onFocusOut={() => void save()}
    >
      <TextField
        label="Team name"
        maxLength={MOST_NAME_LETTERS}
        value={typed() ?? props.team.name}
        onInput={setTyped}
      />
    </form>
  );
}

function People(props: { members: TeamMember[]; isOwner: boolean; onOpen: (id: string) => void }) {
  // The heading and the rows use the same columns so that they line up. Owners get a fourth one of
  // 104px from the md width on; below it the cell for last activity is hidden and takes no place
  // in the grid, which leaves three. A change to one of these templates has to match isWide.
  const columns = () =>
    cn(
      "grid grid-cols-[minmax(0,1fr)_56px_16px] items-center gap-3 text-left",
      props.isOwner && "md:grid-cols-[minmax(0,1fr)_56px_104px_16px]",
    );
  const isWide = "hidden md:block";
  // The email appears here only for somebody with a name. An invited person with a name gets the
  // email, a bar and the status, one without a name just the status, and a joined person without a
  // name an empty line.
  const secondLine = (member: TeamMember) => {
    const email = member.name?.trim() ? member.email : "";
    if (member.joined) return email;
    const status = inviteStatusText(member, props.isOwner);
    return email ? `${email} | ${status}` : status;
  };
  return (
    <div>
      <div aria-hidden="true" class={cn(columns(), "h-8 text-muted-foreground")}>
        <span>Person</span>
        <span>Seat</span>
        <Show when={props.isOwner}>
          <span class={isWide}>Last active</span>
        </Show>
      </div>
      <ul>
        <For each={props.members}>
          {(member) => (
            <li class="border-t">
              <button
                type="button"
                class={cn(
                  columns(),
                  "group -mx-2 w-[calc(100%+16px)] rounded-md px-2 py-1.5 hover:bg-accent",
                )}
                onClick={() => props.onOpen(member.id)}
              >
                <span class="flex min-w-0 items-center gap-3">
                  <PersonAvatar url={member.avatarUrl} name={memberDisplayName(member)} />
                  <span class="min-w-0">
                    <span class="flex items-center gap-1.5 font-medium text-sm">
                      <span class="truncate">{memberDisplayName(member)}</span>
                      <Show when={member.you}>
                        <span class="font-normal text-muted-foreground max-sm:hidden">(you)</span>
                      </Show>
                      <Show when={member.role === "owner"}>
                        <HollowTag>Owner</HollowTag>
                      </Show>
                    </span>
                    <span class="block truncate text-muted-foreground">{secondLine(member)}</span>
                  </span>
                </span>
                <span>
                  <SeatBadge seat={seatOf(member)} />
                </span>
                <Show when={props.isOwner}>
                  <span class={cn(isWide, "truncate text-muted-foreground")}>{lastActiveText(member)}</span>
                </Show>
                <Icon
                  name="chevron-right"
                  class="-mx-1 text-muted-foreground opacity-0 group-hover:opacity-100"
                />
              </button>
            </li>
          )}
        </For>
      </ul>
    </div>
  );
}

/**
 * Invites one person at a time. The address can still be edited during a request, while the seat
 * switch and the button are disabled.
 */
function InviteForm(props: { onInvited: () => Promise<unknown> }) {
  const [address, setAddress] = createSignal("");
  const [seat, setSeat] = createSignal<Seat>("editor");
  const [isInviting, setInviting] = createSignal(false);

  async function invite(event: SubmitEvent) {
    event.preventDefault();
    const email = address().trim();
    // The button is disabled in these cases as well, but the check keeps a submit that gets here
    // some other way from sending a second invite.
    if (!email || isInviting()) return;
    setInviting(true);
    // Put into words before the wait, so the toast names the seat that was sent.
    const phrase = seatPhrase(seat());
    try {
      const { emailSent, opensHereOnly } = await ask(inviteTeamMember, { body: { email, seat: seat() } });
      // The next one may stand there by now.
      if (address().trim() === email) setAddress("");
      // Added to the end of either message below, since a link that opens only here matters
      // whether or not the mail went out. Its leading space separates it from the sentence before,
      // and the empty text leaves that sentence unchanged.
      const place = opensHereOnly ? " Only people at this machine can open it." : "";
      if (emailSent) {
        toast.success(`Invite sent to ${email}`, {
          description: `They join as ${phrase} from the email, with any Velk account. The link works for 30 days.${place}`,
        });
      } else {
        // A warning and not an error: the person is already on the list and the invite exists,
        // only the mail is lacking. Where mails can be sent the way on is to resend, otherwise it
        // is the outbox.
        toast.warning(`${email} is invited as ${phrase}, but the email didn’t go out`, {
          description: sendsMails()
            ? `Open them in the list below and press Resend invite.${place}`
            : `The link lies in Velk’s outbox, which whoever started Velk can open.${place}`,
        });
      }
      // Awaited so that the form stays busy until the list has been asked for again.
      await props.onInvited();
    } catch (error) {
      // If the request itself failed, the address is still in the field and can be corrected.
      toast.error("Couldn’t add them", { description: teamErrorText(error) });
    }
    // Reached after a failure too, because the catch above doesn't throw again.
    setInviting(false);
  }

  // With noValidate the browser doesn't check the form of the address. Here it only has to be more
  // than spaces; a refusal by the service arrives as the toast above.
  return (
    <form noValidate class="grid gap-2 border-t pt-3" onSubmit={invite}>
      <div class="grid items-end gap-2 sm:grid-cols-[minmax(0,1fr)_128px_auto]">
        <TextField
          type="email"
          label="Add someone by email"
          placeholder="name@example.com"
          autocomplete="off"
          value={address()}
          onInput={setAddress}
        />
        <SeatSwitch value={seat()} disabled={isInviting()} onChange={setSeat} />
        <Button type="submit" disabled={isInviting() || !address().trim()}>
          <Show when={isInviting()}>
            <Spinner class="-ml-2" />
          </Show>
          Add {SEAT_LABELS[seat()]}
        </Button>
      </div>
      <SeatLegend />
    </form>
  );
}

/**
 * Offers to start a team to somebody who has none. It doesn't switch the page itself: the panel
 * does that once the shared view holds a team.
 */
function StartTeam() {
  const [name, setName] = createSignal("");
  const [isStarting, setStarting] = createSignal(false);
  async function start(event: SubmitEvent) {
    event.preventDefault();
    // Trimmed for the check and for the request alike, so a name of spaces can't be sent and the
    // button is disabled for it.
    const wanted = name().trim();
    if (!wanted || isStarting()) return;
    setStarting(true);
    try {
      await ask(createTeam, { body: { name: wanted } });
      // Read afresh after the team has been created, since the answer to createTeam isn't used.
      // The form stays busy meanwhile, which keeps a second press from asking for another team.
      await loadTeam({ force: true });
    } catch (error) {
      toast.error("Couldn’t start the team", { description: teamErrorText(error) });
    }
    // After a failure this frees the button again, with the typed name still in the field.
    setStarting(false);
  }
  return (
    <SettingsSection title="Start a team">
      <p class="text-muted-foreground">
        Make Velk projects together. Projects in the Team folder belong to the team: everyone in it can open
        them, and they stay with the team when someone leaves.
      </p>
      <SeatLegend />
      <form noValidate class="grid gap-3" onSubmit={start}>
        <TextField
          label="Team name"
          placeholder="Your studio or company"
          maxLength={MOST_NAME_LETTERS}
          value={name()}
          onInput={setName}
        />
        <div>
          <Button type="submit" disabled={isStarting() || !name().trim()}>
            <Show when={isStarting()}>
              <Spinner class="-ml-2" />
            </Show>
            Start team
          </Button>
        </div>
      </form>
    </SettingsSection>
  );
}
