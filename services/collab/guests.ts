import { ROOM_CLOSE, ROOM_PING_MS } from "@contracts/live-room";
import type { WebSocket } from "ws";
import type { Queries } from "../db";

/** A page that says nothing for so long is gone. */
const SILENCE_MS = 3 * ROOM_PING_MS;

/** An open socket, and by which rights it is. */
export interface Guest {
  readonly socket: WebSocket;
  readonly projectId: string;
  readonly personId: string;
  readonly signInId: string;
  readonly canEdit: boolean;
  heardAt: number;
}

/** Whether somebody may change a project; null when they can't even open it. */
export async function findRight({ query }: Queries, projectId: string, personId: string) {
  const [right] = await query<{ may_edit: boolean }>(
    "select may_edit from project_rights where project_id = $1 and person_id = $2 and not is_deleted",
    [projectId, personId],
  );
  return right?.may_edit ?? null;
}

/** Sends away whose sign-in, seat or project has ended, and has those come anew whose rights have changed. */
export async function lookAtGuests({ query }: Queries, guests: Iterable<Guest>): Promise<void> {
  const present = [...guests];
  if (present.length === 0) return;
  const rows = await query<{ sign_in_id: string; project_id: string | null; may_edit: boolean | null }>(
    `select sign_ins.id as sign_in_id, project_id, may_edit from sign_ins
     left join project_rights on project_rights.person_id = sign_ins.person_id
       and project_id = any($2::text[]) and not is_deleted
     where sign_ins.id = any($1::uuid[]) and expires_at > now()`,
    [
      [...new Set(present.map(({ signInId }) => signInId))],
      [...new Set(present.map((one) => one.projectId))],
    ],
  );
  const signIns = new Set(rows.map((row) => row.sign_in_id));
  const rights = new Map(rows.map((row) => [`${row.sign_in_id} ${row.project_id}`, row.may_edit]));
  const now = Date.now();
  for (const { socket, signInId, projectId, canEdit, heardAt } of present) {
    const right = rights.get(`${signInId} ${projectId}`);
    if (now - heardAt > SILENCE_MS) socket.terminate();
    else if (!signIns.has(signInId)) socket.close(ROOM_CLOSE.signedOut);
    else if (right === undefined) socket.close(ROOM_CLOSE.later);
    else if (right !== canEdit) socket.close(ROOM_CLOSE.again);
  }
}
