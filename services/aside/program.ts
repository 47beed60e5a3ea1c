import { LIMITS } from "../server";
import { beAside, doAside, endWithAll, type Order, stepBack, type Told } from ".";
import { type Answer, answerOf, readAnswer } from "./answers";

// A program of its own, which works for the one that started it, one piece after the other.

beAside();
// Whoever started it has ended. Leaving as usual would wait for what is being drawn.
process.on("disconnect", () => endWithAll(process.pid));

const tell = (told: Told) => process.send!(told);
/** Numbered throughout: an answer may come after the work that asked for it has failed, during the next one. */
const asked = new Map<number, (answer: Answer) => void>();
let asks = 0;
const ask = (at: number, given: unknown[]) =>
  new Promise<Answer>((answer) => {
    asked.set(++asks, answer);
    tell({ ask: asks, function: at, given });
  });

process.on("message", async (order: Order) => {
  if ("answer" in order) {
    asked.get(order.ask)!(order.answer);
    asked.delete(order.ask);
    return;
  }
  const given = order.given.map((one, at) => {
    if (!order.functions.includes(at)) return one;
    return async (...given: unknown[]) => readAnswer(await ask(at, given));
  });
  // Seconds on a busy machine are no measure. What blocks this thread has to end with its time.
  const from = process.cpuUsage();
  const { later, afterSeconds } = LIMITS.asideNiceness;
  let isBack = false;
  const watch = setInterval(() => {
    const { user, system } = process.cpuUsage(from);
    const busySeconds = (user + system) / 1e6;
    if (busySeconds > order.busySeconds) endWithAll(process.pid);
    if (busySeconds < afterSeconds || isBack) return;
    isBack = true;
    void stepBack(process.pid, later);
  }, 250);
  const answer = await answerOf(() => (doAside as (...all: unknown[]) => unknown)(order.work, ...given));
  clearInterval(watch);
  tell({ answer, isBack });
});
