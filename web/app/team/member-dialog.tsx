/*
 * Shows one team member in a dialog and lets the owner change the seat, resend an invite or remove
 * the person; members can also take themselves out. Plain functions work out the detail rows and
 * the one way out that fits the viewer, and the form draws them from the current props. Requests
 * run through during, which allows one at a time and turns failures into toasts. After a
 * successful request onChanged has the parent read the team again.
 */
import { discardTeam, removeTeamMember, resendTeamInvite, setMemberSeat } from "@contracts/teams";
import { sendsMails } from "@service/session";
import { ask, type Seat, type Team, type TeamMember } from "@service/studio";
import { DetailsList, FormDialog } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button, toast } from "@ui/kit";
import { createSignal, Show } from "solid-js";
import { teamErrorText } from "./invitation";
import { PersonAvatar, SeatBadge, SeatSwitch, seatOf } from "./parts";
import {
  formatTeamDate,
  lastActiveText,
  memberDisplayName,
  SEAT_DESCRIPTIONS,
  seatPhrase,
  signInMethodsText,
} from "./team";

interface Detail {
  label: string;
  value: string;
  note?: string;
}

/**
 * inviteSentAt has three cases. Null means no mail has gone out, a date gives "Sent" with that
 * date, and undefined gives a bare "Sent" because the time isn't known.
 */
function inviteDetails({ inviteSentAt }: TeamMember): Detail {
  const label = "Invite email";
  if (inviteSentAt === null) {
    // Where mails can't be sent, resending wouldn't reach anybody, so the note points to the
    // outbox.
    const note = sendsMails()
      ? "Press Resend invite to email them a link."
      : "The link lies in Velk’s outbox.";
    return { label, value: "Not sent yet", note };
  }
  const value = inviteSentAt ? `Sent ${formatTeamDate(inviteSentAt)}` : "Sent";
  return { label, value, note: "The link works for 30 days." };
}

/** What there is to know of a member; the owner knows more. */
function memberDetails(member: TeamMember, isOwner: boolean): Detail[] {
  const isOwners = member.role === "owner";
  const details: Detail[] = [{ label: "Role", value: isOwners ? "Owner" : "Member" }];
  const { invitedBy, lastActive } = member;
  // These rows are left out for ordinary members, who end up with just Role and Joined.
  if (isOwner) {
    details.push({ label: "Last active", value: lastActiveText(member), note: formatTeamDate(lastActive) });
    const note = formatTeamDate(member.invitedAt);
    if (invitedBy) {
      // A name made of spaces counts as missing, so the email is tried next and then a general
      // phrase.
      const value = invitedBy.name?.trim() || invitedBy.email || "The owner";
      // The owner has no inviter, and the same date serves as the day the team was started.
      // Somebody else without a known inviter gets no such row.
      details.push({ label: "Invited by", value, note });
    } else if (isOwners) details.push({ label: "Invited by", value: "Started the team", note });
  }
  details.push(
    member.joined
      ? { label: "Joined", value: formatTeamDate(member.joinedAt) || "Yes" }
      : {
          label: "Joined",
          value: "Not yet",
          note: "They join from the invite email, with any Velk account.",
        },
  );
  if (!isOwner) return details;
  // Invite details matter only until the person joins, and the two rows after this only from then
  // on.
  if (!member.joined && !isOwners) details.push(inviteDetails(member));
  const methods = signInMethodsText(member);
  if (member.joined && methods) details.push({ label: "Signs in with", value: methods });
  if (member.joined && member.accountCreatedAt) {
    details.push({ label: "Velk account since", value: formatTeamDate(member.accountCreatedAt) });
  }
  return details;
}

/**
 * What the button for getting out needs in both of its steps: label before the first press,
 * confirmLabel and warning after it, then failure or done for the toast.
 */
interface Way {
  label: string;
  confirmLabel: string;
  warning: string;
  failure: string;
  act: () => Promise<unknown>;
  done: [title: string, description?: string];
}

/** How somebody gets out of the team: by the owner, by themselves, or with the whole team. */
function wayOut(team: Team, member: TeamMember, isAlone: boolean): Way | null {
  const name = memberDisplayName(member);
  // Leaving, canceling an invite and removing somebody are the same request with the member's id;
  // only the wording differs.
  const act = () => ask(removeTeamMember, { body: { memberId: member.id } });
  const failure = "Couldn’t remove them";
  // Has to come before the plain check for oneself, or the owner would be offered to leave like
  // any other member.
  if (member.you && team.isOwner) {
    // An owner with other people in the team, even merely invited ones, has no way out, and null
    // hides the button.
    if (!isAlone) return null;
    return {
      label: "Give up the team",
      confirmLabel: "Yes, give it up",
      warning: "Nobody else is in this team. You can start or join another one then.",
      failure: "Couldn’t give up the team",
      act: () => ask(discardTeam),
      done: [`${team.name} is given up`],
    };
  }
  if (member.you) {
    return {
      label: "Leave team",
      confirmLabel: "Yes, leave",
      warning: "You lose the Team folder straight away. Team projects stay with the team.",
      failure: "Couldn’t leave the team",
      act,
      done: [`You left ${team.name}`, "Team projects stay with the team."],
    };
  }
  // From here on the member is somebody else, whom only the owner may take out.
  if (!team.isOwner) return null;
  if (!member.joined) {
    return {
      label: "Cancel invite",
      confirmLabel: "Yes, cancel it",
      warning: "The link in their email stops working, and the seat is free again.",
      failure,
      act,
      done: [`The invite to ${member.email} is canceled`, "Its link no longer works."],
    };
  }
  return {
    label: "Remove from team",
    confirmLabel: "Yes, remove",
    warning: `${name} loses the Team folder straight away. Team projects stay with the team.`,
    failure,
    act,
    done: [`${name} was removed`, "Team projects stay with the team."],
  };
}

/** Everything about one member, with what the owner can change. */
export function TeamMemberDialog(props: {
  team: Team;
  /**
   * Undefined while no member is open, or when the open one is no longer in the list; the dialog
   * is closed then.
   */
  member?: TeamMember;
  /** Nobody else is in the team or invited to it. */
  isAlone: boolean;
  onClose: () => void;
  onChanged: () => Promise<unknown>;
}) {
  // Keyed by the id and not by the member object. A refresh that brings a new object for the same
  // person keeps the form with its busy and confirming state, while another id builds a new form,
  // so a confirmation can't carry over to a different person.
  return (
    <Show when={props.member?.id} keyed>
      <FormDialog open onClose={props.onClose} title="Team member">
        <MemberForm {...props} member={props.member!} />
      </FormDialog>
    </Show>
  );
}

function MemberForm(props: {
  team: Team;
  member: TeamMember;
  isAlone: boolean;
  onClose: () => void;
  onChanged: () => Promise<unknown>;
}) {
  const [isBusy, setBusy] = createSignal(false);
  const [isConfirming, setConfirming] = createSignal(false);
  // Owners can't change their own seat, so for them the switch gives way to a badge.
  const manages = () => props.team.isOwner && !props.member.you;
  const way = () => wayOut(props.team, props.member, props.isAlone);

  // Runs one request at a time for the whole form and drops a call that comes while another is
  // running. The act functions include the refresh by onChanged, so the buttons stay disabled
  // until the new data has been asked for.
  async function during(failure: string, act: () => Promise<unknown>) {
    if (isBusy()) return;
    setBusy(true);
    try {
      await act();
    } catch (error) {
      toast.error(failure, { description: teamErrorText(error) });
    } finally {
      setBusy(false);
    }
  }
  const changeSeat = (seat: Seat) =>
    during("Couldn’t change the seat", async () => {
      // Id and name are read before the wait, so the toast names the person the request was for
      // even if the props change meanwhile.
      const { id } = props.member;
      const name = memberDisplayName(props.member);
      await ask(setMemberSeat, { body: { memberId: id, seat } });
      toast.success(`${name} is now ${seatPhrase(seat)}`);
      await props.onChanged();
    });
  const resend = () =>
    during("Couldn’t send the invite", async () => {
      const { emailSent } = await ask(resendTeamInvite, { body: { memberId: props.member.id } });
      // The request can succeed without a mail going out. That is no exception, so it needs its
      // own message here, and the list is refreshed in both cases.
      if (emailSent) {
        const description = "The earlier link no longer works.";
        toast.success(`Invite sent again to ${props.member.email}`, { description });
      } else {
        toast.error("The invite email didn’t go out", {
          description: sendsMails()
            ? "Try again in a minute."
            : "The new link lies in Velk’s outbox, which whoever started Velk can open.",
        });
      }
      await props.onChanged();
    });
  // The first press only switches to confirming, which shows the warning and the destructive
  // button. The second press runs the action. Nothing here sets confirming back; closing the
  // dialog discards it with the form.
  function remove({ failure, act, done }: Way) {
    if (!isConfirming()) return void setConfirming(true);
    void during(failure, async () => {
      await act();
      toast.success(done[0], { description: done[1] });
      // Closes first, since the refreshed list may no longer hold this member. A failed act skips
      // both steps and leaves the form open, still confirming.
      props.onClose();
      await props.onChanged();
    });
  }

  return (
    <div class="grid min-h-0 grid-cols-1 gap-4 overflow-y-auto px-4 pb-4">
      <div class="flex items-center gap-3">
        <PersonAvatar size="large" url={props.member.avatarUrl} name={memberDisplayName(props.member)} />
        <div class="min-w-0">
          <p class="truncate font-medium text-sm">
            {memberDisplayName(props.member)}
            {props.member.you && " (you)"}
          </p>
          <p class="truncate text-muted-foreground">{props.member.email}</p>
        </div>
      </div>
      <div class="grid gap-1">
        <p class="text-muted-foreground">Seat</p>
        <Show
          when={manages()}
          fallback={
            <p>
              <SeatBadge seat={seatOf(props.member)} />
            </p>
          }
        >
          <SeatSwitch value={seatOf(props.member)} disabled={isBusy()} onChange={changeSeat} />
        </Show>
        <p class="text-muted-foreground">
          {props.member.role === "owner"
            ? "The owner always has an Editor seat."
            : SEAT_DESCRIPTIONS[seatOf(props.member)]}
        </p>
      </div>
      <DetailsList
        class="grid-cols-[104px_minmax(0,1fr)] gap-2"
        details={memberDetails(props.member, props.team.isOwner)}
      />
      <Show when={isConfirming() && way()}>
        {(way) => (
          <p role="alert" class="flex gap-1">
            <Icon name="alert-warning" class="-my-1 -ml-1 shrink-0 text-warning" />
            {way().warning}
          </p>
        )}
      </Show>
      <footer class="flex items-center gap-2">
        <Show when={way()}>
          {(way) => (
            <Button
              variant={isConfirming() ? "destructive" : "secondary"}
              disabled={isBusy()}
              onClick={() => remove(way())}
            >
              {isConfirming() ? way().confirmLabel : way().label}
            </Button>
          )}
        </Show>
        <Show when={manages() && !props.member.joined && !isConfirming()}>
          <Button variant="secondary" disabled={isBusy()} onClick={() => void resend()}>
            Resend invite
          </Button>
        </Show>
        <Button variant="secondary" class="ml-auto" onClick={() => props.onClose()}>
          Done
        </Button>
      </footer>
    </div>
  );
}
