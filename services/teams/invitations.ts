/*
 * Takes an invitation from the owner's request to a membership. An open invitation is a row in
 * `team_members` without a `person_id`; joining fills in the person, so there is no second table
 * to keep in step. `mailInvitation` stores the hash of a new token in the row and mails the token
 * in a link, and `findInvitation` hashes what a visitor brings to find the row again. Inviting and
 * resending both pass `countMail` before they change anything.
 */
import { randomUUID } from "node:crypto";
import { inviteTeamMember, joinTeam, readTeamInvite, resendTeamInvite, type Seat } from "@contracts/teams";
import { countAttempt, countInvitation } from "../auth";
import { returnAddress } from "../auth/links";
import { describePerson } from "../auth/people";
import { notifyPeople } from "../data";
import { isTaken, type Queries } from "../db";
import { hashToken, newToken } from "../db/secrets";
import { sendMail } from "../outbox";
import { isLocal, isLoopback, LIMITS, openRoute, type Person, refuse, route, type Service } from "../server";
import { findMembership, findOwnTeam, type Membership } from "./record";

/**
 * With its article, to fit into the middle of a sentence.
 */
export const seatPhrase = (of: Seat) => (of === "viewer" ? "a Viewer" : "an Editor");

type Asking = Service & Parameters<typeof countAttempt>[0] & { origin: string; person: Person };

/** People name themselves and their teams. In a mail to strangers, an address among these words could lead anywhere. */
const ADDRESS = /:\/\/|www\.|[\p{L}\d]\.\p{L}{2}/iu;
/**
 * “Studio North” passes. “example.com” does not, since a letter, a dot and two letters meet in it;
 * “v1.2” passes, as a digit follows the dot. An empty name gets the replacement too.
 */
const inMail = (name: string | undefined, other: string): string =>
  name && !ADDRESS.test(name) ? name : other;

/** Refuses more mails than a team of this size needs. */
async function countMail(call: Asking, team: Membership, address: string): Promise<void> {
  await countAttempt(call, "team-invite", address);
  // Counts members who have joined, the owner among them, and not open invitations: otherwise each
  // invitation would raise the limit for the next. With three members it is three times
  // `LIMITS.invitations`.
  const [joined] = await call.db.query<{ count: number }>(
    "select count(*) as count from team_members where team_id = $1 and person_id is not null",
    [team.team_id],
  );
  await countInvitation(call.db, call.person.id, LIMITS.invitations * joined!.count);
}

/**
 * Mails a new link, which ends the earlier one. Answers whether the mail leaves this machine, and whether the link opens
 * only here.
 */
async function mailInvitation(call: Asking, team: Membership, memberId: string) {
  const { db, settings, person } = call;
  const { token, hash } = newToken();
  // There is one hash per row, so overwriting it ends the earlier link, and the 30 days begin
  // anew. The condition on `person_id` finds no row if somebody has joined in the meantime.
  // `sent_at` stays null until a mail has gone out.
  const [invited] = await db.query<{ email: string; seat: Seat }>(
    `update team_members set token_hash = $2, expires_at = now() + interval '30 days', sent_at = null
     where id = $1 and person_id is null returning email, seat`,
    [memberId, hash],
  );
  if (!invited)
    return refuse(404, "no_such_member", { message: "This invitation was accepted or canceled." });
  const link = returnAddress(settings, call.origin, "/");
  link.searchParams.set("team_invite", token);
  const inviter = await describePerson(db, person.id);
  // A name that looks like an address gives way to the inviter's mail address.
  const who = inMail(inviter?.name, inviter?.email ?? "Somebody");
  // Left empty when unsuitable, upon which the subject and the text both say “a team”.
  const teamName = inMail(team.team_name, "");
  const opensHereOnly = isLoopback(link.hostname);
  const place = opensHereOnly ? ["It opens only on the machine where Velk runs."] : [];
  await sendMail(call, {
    to: invited.email,
    subject: `${who} invited you to ${teamName || "a team"} on Velk`,
    text: [
      `${who} invited you to ${teamName ? `the team ${teamName}` : "a team"} as ${seatPhrase(invited.seat)}. Open this link within 30 days to join, with any Velk account:`,
      link.href,
      ...place,
    ],
    about: person.id,
  });
  // `sendMail` is called in either case; this tells whether a mail server is set up.
  const emailSent = !!settings.mailServer;
  if (emailSent) await db.query("update team_members set sent_at = now() where id = $1", [memberId]);
  return { emailSent, opensHereOnly };
}

/** Tells the invited person in the application, too, where it is certain that the address is theirs. */
async function tellInvited(call: Asking, team: Membership, address: string): Promise<void> {
  // An account counts if its address is confirmed, or, on a local installation, even if it is not.
  const [account] = await call.db.query<{ id: string }>(
    "select id from people where email = $1 and (email_confirmed_at is not null or $2)",
    [address, isLocal(call.settings)],
  );
  const actor = account && (await describePerson(call.db, call.person.id));
  // Without such an account nothing happens, and the caller isn't told: the mail alone has to do.
  if (!account || !actor) return;
  await notifyPeople(call.db, [account.id], {
    ...{ source: "teams", kind: "invited", actor },
    title: `invited you to ${team.team_name}`,
    body: `The link to join is in the mail to ${address}.`,
  });
}

export const invite = route(inviteTeamMember, async (call) => {
  const { db, person, body } = call;
  const team = await findOwnTeam(db, person.id);
  // Compares the address of the account and not the one in the row, so it also finds somebody who
  // joined through an invitation sent to a different address.
  const [known] = await db.query(
    `select from team_members join people on people.id = person_id where team_id = $1 and people.email = $2`,
    [team.team_id, body.email],
  );
  if (known) refuse(409, "already_member", { message: `${body.email} is in the team already.` });
  // Before the insert, so that a refusal here leaves no invitation behind.
  await countMail(call, team, body.email);
  // Inviting the same address again reuses the open row: it keeps its id and takes the new seat
  // and inviter. `returning` gives the id after an update as well as after an insert.
  const [made] = await db.query<{ id: string }>(
    `insert into team_members (id, team_id, seat, email, invited_by) values ($5, $1, $2, $3, $4)
       on conflict (team_id, email) where person_id is null
       do update set seat = excluded.seat, invited_by = excluded.invited_by returning id`,
    [team.team_id, body.seat, body.email, person.id, randomUUID()],
  );
  const answer = await mailInvitation(call, team, made!.id);
  await tellInvited(call, team, body.email);
  return answer;
});

export const resend = route(resendTeamInvite, async (call) => {
  const team = await findOwnTeam(call.db, call.person.id);
  const [member] = await call.db.query<{ email: string }>(
    "select email from team_members where id = $1 and team_id = $2",
    [call.body.memberId, team.team_id],
  );
  if (!member) return refuse(404, "no_such_member", { message: "This invitation was canceled." });
  // Somebody who has joined is still found by the query above; it is `mailInvitation` that refuses
  // them, because its update asks for a row without a person.
  await countMail(call, team, member.email);
  return mailInvitation(call, team, call.body.memberId);
});

/**
 * A row as `findInvitation` reads it, joined with its team.
 */
interface Invitation {
  id: string;
  team_id: string;
  team_name: string;
  /**
   * Not null, because the query leaves out teams without an owner.
   */
  owner_id: string;
  seat: Seat;
  email: string;
  /**
   * Null as long as nobody has accepted.
   */
  person_id: string | null;
  invited_by: string | null;
  /**
   * Worked out by the database, whose clock also set the expiry.
   */
  is_over: boolean;
}

/**
 * The invitation that a token belongs to. Wrong ones are counted, so that guessing is slow and keeps nobody out who has a
 * right one. Teams without an owner take nobody in.
 */
async function findInvitation(call: Service & Parameters<typeof countAttempt>[0], given: string) {
  const hash = hashToken(given);
  const [found] = await call.db.query<Invitation>(
    `select m.id, team_id, teams.name as team_name, owner_id, seat, email, person_id, invited_by,
       expires_at < now() as is_over
     from team_members m join teams on teams.id = team_id
     where token_hash = $1 and owner_id is not null`,
    [hash],
  );
  if (found) return found;
  await countAttempt(call, "invitation", hash);
  return refuse(404, "invalid_invite", { message: "This invitation was canceled or replaced." });
}

/** What an invitation says, for whoever has its link, signed in or not. */
export const readInvitation = openRoute(readTeamInvite, async (call) => {
  // Used and expired invitations don't fail here. They come back with `joined` or `expired` set,
  // so that a page can say what is the matter.
  const found = await findInvitation(call, call.body.token);
  const inviter = found.invited_by ? await describePerson(call.db, found.invited_by) : null;
  return {
    teamName: found.team_name,
    invitedBy: inviter ? inviter.name || inviter.email : undefined,
    seat: found.seat,
    email: found.email,
    expired: found.is_over,
    joined: found.person_id !== null,
  };
});

/** Makes somebody a member. One of two people who use a link at the same moment gets in. */
const takeInvitation = async ({ query }: Queries, invitationId: string, personId: string) =>
  (
    await query(
      `update team_members set person_id = $2, joined_at = now(), active_at = now()
       where id = $1 and person_id is null returning id`,
      [invitationId, personId],
    )
  ).length > 0;

/**
 * The checks run from the mildest answer to the refusals, and the update at the end decides, since
 * what they read can be out of date by then.
 */
export const join = route(joinTeam, async (call) => {
  const { db, person } = call;
  const found = await findInvitation(call, call.body.token);
  const own = await findMembership(db, person.id);
  // Comes first, so that a member who opens the link again gets a plain answer and not “used” or
  // “expired”.
  if (own?.team_id === found.team_id) return { already: true, teamName: own.team_name, seat: own.seat };
  if (found.person_id) refuse(409, "invite_used", { message: "This invitation was used already." });
  if (found.is_over) refuse(410, "invite_expired", { message: "This invitation has expired." });
  // Needed twice: for a membership that is already known, and for one that arises between the
  // lookup and the update, which then clashes in the database.
  const inAnother = (): never =>
    refuse(409, "in_another_team", { same_team: false, message: "You are in another team." });
  if (own) inAnother();
  const isIn = await takeInvitation(db, found.id, person.id).catch((error) => {
    throw isTaken(error) ? inAnother() : error;
  });
  // No row was updated, so somebody else has taken the invitation since it was read.
  if (!isIn) refuse(409, "invite_used", { message: "This invitation was used already." });
  const actor = await describePerson(db, person.id);
  await notifyPeople(db, [found.owner_id], {
    ...{ source: "teams", kind: "joined", actor: actor ?? undefined, link: "/?dashboard=team" },
    title: `joined ${found.team_name}`,
    body: `As ${seatPhrase(found.seat)}`,
  });
  return { already: false, teamName: found.team_name, seat: found.seat };
});
