import type { IncomingMessage } from "node:http";
import type { Database } from "../db";
import { isLoopback, refuse } from "../server";

/** Who asks, also behind a reverse proxy on this machine. */
function senderOf(request: IncomingMessage): string {
  const peer = request.socket.remoteAddress ?? "";
  const named = String(request.headers["x-forwarded-for"] ?? "")
    .split(",")
    .at(-1)!
    .trim();
  return (isLoopback(peer.replace(/^::ffff:/, "")) && named) || peer;
}

/**
 * Counts an attempt, and refuses it when there were too many within a quarter of an hour: for one address from one
 * sender, or from one sender altogether. Gives a function that takes the count back, for an attempt that was right.
 */
export async function countAttempt(db: Database, request: IncomingMessage, what: string, address: string) {
  const sender = senderOf(request);
  const limits = { [`${what} ${sender} ${address}`]: 10, [`${what} ${sender}`]: 300 };
  for (const [key, most] of Object.entries(limits)) {
    const [row] = await db.query<{ count: number }>(
      `insert into attempts values ($1, 1, now() + interval '15 minutes')
       on conflict (key) do update set
         count = case when attempts.until < now() then 1 else attempts.count + 1 end,
         until = case when attempts.until < now() then excluded.until else attempts.until end
       returning count`,
      [key],
    );
    if (row!.count > most) {
      const message = "Too many attempts. Wait a quarter of an hour and try again.";
      refuse(429, "too_many_attempts", { message });
    }
  }
  return () =>
    db.query(
      "update attempts set count = count - 1 where key in ($1, $2) and count > 0",
      Object.keys(limits),
    );
}
