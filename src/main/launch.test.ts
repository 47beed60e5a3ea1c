/*
 * Closes the window of a running desktop while its page still holds back its answer to
 * `tabs:prepare-leave`, and has a second `Life` claim the same data folder in that moment. The
 * claim must fail, yet its launch must follow once the first run has ended. `window.letGo` is the
 * gate between the two halves, and since `touch` is the launch command, the marker file appears as
 * soon as the new start happens.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import { Life } from "../ground/life";
import { evaluate, startTestGround, until } from "../ground/testing";
import { startDesktop } from "./start";

vi.setConfig({ testTimeout: 90_000 });

/** A page that takes its time before it lets the window go. */
const SLOW_PAGE = `<!doctype html><script>
  let count = 0;
  const call = (channel, data) => desktop.send("main:request", { id: String(++count), channel, data });
  desktop.on("main:event", ({ channel, data }) => {
    if (channel !== "tabs:prepare-leave") return;
    window.letGo = () => call("tabs:leave-result", { requestId: data.requestId, result: { ok: true } });
  });
  call("tabs:state");
  call("tabs:did-paint");
</script>`;

it("starts anew for whoever launches it while its window closes", async () => {
  const ground = await startTestGround({ "index.html": SLOW_PAGE }, { command: ["touch"] });
  onTestFinished(() => ground.finish());
  await startDesktop(ground);
  await until(() => ground.panes[0]?.visible);
  ground.panes[0]!.close();
  const home = ground.views[0]!;
  await until(() => evaluate(home, "!!window.letGo"));
  const mark = join(ground.folder, "started-again");
  const later = new Life(
    () => ground.facts.dataFolder,
    async () => {},
    () => {},
  );
  // The first run still holds the place, so the claim yields false and only leaves its argument
  // behind. The marker must not exist before `letGo` is called.
  expect(await later.claimPlace([mark])).toBe(false);
  expect(existsSync(mark)).toBe(false);
  await evaluate(home, "letGo(); 0");
  await until(() => existsSync(mark));
  expect(ground.exits).toEqual([0]);
});
