/*
 * Small pieces shared by the team panel and the member dialog: avatar, seat switch, seat badge,
 * legend and the status of an invite. Labels and descriptions of seats come from the team module,
 * so the wording is the same wherever a seat is shown.
 */
import { avatarAddress } from "@service/session";
import { memberSeat, type Seat, type TeamMember } from "@service/studio";
import { SegmentedToggle } from "@ui/controls";
import { Avatar, cn } from "@ui/kit";
import { formatTeamDate, SEAT_DESCRIPTIONS, SEAT_LABELS } from "./team";

/**
 * The values have to be those of Seat, because SeatSwitch hands the chosen one straight to its
 * caller.
 */
const SEATS = [
  { value: "editor", label: SEAT_LABELS.editor },
  { value: "viewer", label: SEAT_LABELS.viewer },
] as const;

export function PersonAvatar(props: { url?: string | null; name: string; size?: "large" }) {
  return (
    <Avatar
      name={props.name}
      src={avatarAddress(props.url)}
      class={props.size === "large" ? "size-10 text-sm" : "size-7"}
    />
  );
}

/**
 * The caller owns the value. Choosing the seat that is already set is swallowed here, so it
 * doesn't cause a needless request in the member dialog.
 */
export const SeatSwitch = (props: {
  value: Seat;
  onChange: (seat: Seat) => void;
  disabled?: boolean;
  class?: string;
}) => (
  <SegmentedToggle
    label="Seat"
    class={props.class}
    items={SEATS}
    value={() => props.value}
    disabled={props.disabled}
    onChange={(seat: Seat) => seat !== props.value && props.onChange(seat)}
  />
);

const tag = "inline-block rounded-sm border px-1 text-2xs leading-4";
export const HollowTag = (props: { children: string }) => (
  <span class={cn(tag, "border-border-input font-normal")}>{props.children}</span>
);

export const SeatBadge = (props: { seat: Seat }) => (
  <span
    class={cn(
      tag,
      props.seat === "editor" ? "border-transparent bg-inset text-inset-foreground" : "border-border-input",
    )}
  >
    {SEAT_LABELS[props.seat]}
  </span>
);

export const SeatLegend = () => (
  <p class="text-muted-foreground">
    {SEAT_LABELS.editor}: {SEAT_DESCRIPTIONS.editor}
    <br />
    {SEAT_LABELS.viewer}: {SEAT_DESCRIPTIONS.viewer}
  </p>
);

/**
 * Only the owner learns how the mail went. For the owner null reads "Invite not sent yet", a date
 * is added to "Invited", and undefined gives the bare word, as everybody else sees it.
 */
export function inviteStatusText({ inviteSentAt }: TeamMember, isOwner: boolean): string {
  if (!isOwner || inviteSentAt === undefined) return "Invited";
  return inviteSentAt === null ? "Invite not sent yet" : `Invited ${formatTeamDate(inviteSentAt)}`;
}

export const seatOf = (member: TeamMember): Seat => memberSeat(member);
