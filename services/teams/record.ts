/*
 * Finds the team a person belongs to and turns it into what its members are shown. findMembership
 * reads the row that everything else starts from, findOwnTeam lets it through only for the owner,
 * and describeTeam takes it as `own` and reads the other rows of that team. Ownership and `you`
 * are judged by the personId handed to describeTeam, so it has to be the id that `own` was found
 * with.
 */
import type { Seat } from "@contracts/teams";
import { describeKnown } from "../auth/people";
import type { Queries } from "../db";
import { refuse } from "../server";

/** A person's place in their team. */
export interface Membership {
  id: string;
  team_id: string;
  team_name: string;
  /**
   * Null when the team has no owner. Then it equals no personId, so findOwnTeam refuses everybody
   * with "not_owner", and describeTeam reports the team as not active.
   */
  owner_id: string | null;
  seat: Seat;
}

export async function findMembership({ query }: Queries, personId: string): Promise<Membership | null> {
  // There is no order by and just the first row counts, so the answer is definite only while a
  // person has one row at most. A row whose person_id is null never matches.
  const [found] = await query<Membership>(
    `select team_members.id, team_id, teams.name as team_name, owner_id, seat
     from team_members join teams on teams.id = team_id where person_id = $1`,
    [personId],
  );
  return found ?? null;
}

/** The team of its owner, who alone may change it. */
export async function findOwnTeam(queries: Queries, personId: string): Promise<Membership> {
  const own = await findMembership(queries, personId);
  if (!own) return refuse(404, "no_team", { message: "You are in no team." });
  return own.owner_id === personId
    ? own
    : refuse(403, "not_owner", { message: "Only the team’s owner can do that." });
}

interface MemberRow {
  id: string;
  /**
   * Null while no account belongs to the row. The left join then leaves the account columns null
   * and has_password false.
   */
  person_id: string | null;
  seat: Seat;
  email: string;
  account_email: string | null;
  metadata: Record<string, unknown> | null;
  invited_at: Date;
  sent_at: Date | null;
  joined_at: Date | null;
  active_at: Date | null;
  account_created_at: Date | null;
  has_password: boolean;
  providers: string | null;
  inviter_id: string | null;
  inviter_email: string | null;
  inviter_metadata: Record<string, unknown> | null;
}

/** A team as its members see it. Only the owner is told how the others sign in, and when they were here. */
export async function describeTeam({ query }: Queries, personId: string, own: Membership) {
  // False sorts before true, so the owner's row comes first, then the others by when they joined,
  // with those who haven't at the end. The id settles ties, which keeps the order the same from
  // one call to the next.
  const rows = await query<MemberRow>(
    `select m.id, m.person_id, m.seat, m.email, m.invited_at, m.sent_at, m.joined_at, m.active_at,
       people.email as account_email, people.metadata, people.created_at as account_created_at,
       people.password_hash is not null as has_password,
       (select string_agg(provider, ',' order by provider) from identities where person_id = people.id) as providers,
       inviter.id as inviter_id, inviter.email as inviter_email, inviter.metadata as inviter_metadata
     from team_members m left join people on people.id = m.person_id
       left join people inviter on inviter.id = m.invited_by
     where team_id = $1 order by m.person_id is distinct from $2, m.joined_at nulls last, m.invited_at, m.id`,
    [own.team_id, own.owner_id],
  );
  const isOwner = own.owner_id === personId;
  const members = rows.map((row) => {
    const email = row.account_email ?? row.email;
    const { name, avatarUrl } = describeKnown(row.person_id ?? "", email, row.metadata);
    const inviter = row.inviter_id && describeKnown(row.inviter_id, row.inviter_email!, row.inviter_metadata);
    // Role asks for a person_id first, since in a team without an owner null would equal null and
    // make an invited row the "owner". Spreading false or null adds no keys, so other readers
    // don't get the owner's fields even as undefined. A password and the providers "a,b" give
    // signIn ["email", "a", "b"].
    return {
      id: row.id,
      ...{ name, email, avatarUrl },
      role: row.person_id && row.person_id === own.owner_id ? "owner" : "member",
      seat: row.seat,
      joined: row.joined_at !== null,
      joinedAt: row.joined_at ?? undefined,
      you: row.person_id === personId,
      ...(isOwner && {
        invitedAt: row.invited_at,
        invitedBy: inviter ? { name: inviter.name, email: inviter.email } : undefined,
        inviteSentAt: row.sent_at,
        lastActive: row.active_at ?? undefined,
        ...(row.person_id && {
          signIn: [...(row.has_password ? ["email"] : []), ...(row.providers?.split(",") ?? [])],
          accountCreatedAt: row.account_created_at ?? undefined,
        }),
      }),
    };
  });
  // Counts every row, so a seat that is offered but not yet taken up counts too.
  const countSeats = (seat: Seat) => members.filter((member) => member.seat === seat).length;
  return {
    team: {
      name: own.team_name,
      isOwner,
      seat: own.seat,
      editorCount: countSeats("editor"),
      viewerCount: countSeats("viewer"),
      active: own.owner_id !== null,
    },
    members,
  };
}
