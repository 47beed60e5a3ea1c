import { parseClientMessage } from "@contracts/live-room";
import type { WebSocket } from "ws";
import { type Allowances, inNameOf, LIMITS, Weight } from "../server";
import type { Seat } from "./house";

/** What a frame costs, counted before it is read, together with those who will hear of it. */
function weighFrame(frame: Buffer, hearers: number): { isHarmless: boolean; amount: number } {
  const weight = new Weight().add(frame);
  const { frame: each, part, hearer } = LIMITS.room;
  const passedOn = hearers * (hearer + frame.length / 16);
  return {
    isHarmless: weight.isHarmless(LIMITS.frameParts),
    amount: each + frame.length + weight.parts * part + passedOn,
  };
}

/**
 * Hands on what a page says, in its order. What goes beyond its person's allowance is read later, and what comes after
 * that stays on its way.
 */
export function listenTo(socket: WebSocket, personId: string, allowances: Allowances, seat: Seat): void {
  /** Null stands for a frame that nobody reads: that it came has its cost. */
  const late: { frame: Buffer | null; at: number }[] = [];
  let isLate = false;
  const hear = (frame: Buffer | null) => {
    const message = frame && parseClientMessage(frame.toString());
    if (message?.t === "edit") allowances.take(personId, (LIMITS.room.written - 1) * frame!.length);
    if (message) inNameOf(personId, () => seat.receive(message));
  };
  const goOn = () => {
    const [next] = late;
    if (!next) {
      isLate = false;
      return socket.resume();
    }
    const waitMs = next.at - Date.now();
    if (waitMs > 0) return setTimeout(goOn, waitMs);
    late.shift();
    hear(next.frame);
    // Others have their turn in between.
    return setImmediate(goOn);
  };
  socket.on("message", (data: Buffer, isBinary) => {
    const { isHarmless, amount } = weighFrame(data, seat.countHearers());
    const waitMs = allowances.take(personId, amount);
    const frame = isBinary || !isHarmless ? null : data;
    if (waitMs === 0 && !isLate) return hear(frame);
    late.push({ frame, at: Date.now() + waitMs });
    if (isLate) return;
    isLate = true;
    socket.pause();
    goOn();
  });
}
