import { beAside, doAside, endWithAll, type Order, type Told } from ".";
import { type Answer, answerOf, readAnswer } from "./answers";

// A program of its own, which works for the one that started it, one piece after the other.

beAside();
// Whoever started it has ended. Leaving as usual would wait for what is being drawn.
process.on("disconnect", () => endWithAll(process.pid));

const tell = (told: Told) => process.send!(told);
const asked: ((answer: Answer) => void)[] = [];

process.on("message", async (order: Order) => {
  if ("answer" in order) return asked[order.ask]!(order.answer);
  const given = order.given.map((one, at) => {
    if (!order.functions.includes(at)) return one;
    return async (...given: unknown[]) =>
      readAnswer(await new Promise((answer) => tell({ ask: asked.push(answer) - 1, function: at, given })));
  });
  // Seconds on a busy machine are no measure. What blocks this thread has to end with its time.
  const from = process.cpuUsage();
  const watch = setInterval(() => {
    const { user, system } = process.cpuUsage(from);
    if ((user + system) / 1e6 > order.busySeconds) endWithAll(process.pid);
  }, 250);
  const answer = await answerOf(() => (doAside as (...all: unknown[]) => unknown)(order.work, ...given));
  clearInterval(watch);
  asked.length = 0;
  tell({ answer });
});
