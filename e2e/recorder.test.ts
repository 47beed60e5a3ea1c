import { expect } from "vitest";
import type { Ground, PageView } from "../src/ground";
import { evaluate, until } from "../src/ground/testing";
import { desktopRoad } from "./desktop-driver";

let ground: Ground;

/** The window over the screen, once it has this control. */
async function bar(control: string) {
  const look = `!!document.getElementById("${control}") && !document.getElementById("${control}").disabled`;
  let found: PageView | undefined;
  await until(async () => {
    for (const { view } of ground.floating) {
      if (await evaluate(view, look).catch(() => false)) found = view;
    }
    return found;
  });
  return found!;
}
const pressIn = async (control: string) =>
  evaluate(await bar(control), `document.getElementById("${control}").click(); 0`);

desktopRoad(
  "someone records their screen and has it in a new project, where its look can still be changed",
  async ({ home, openTab }) => {
    await home.press(home.page.getByRole("button", { name: "Recorder" }));
    const tab = await openTab(async () => {
      await pressIn("record");
      const clock = `document.getElementById("clock")?.textContent >= "0:02"`;
      const running = await bar("stop");
      await until(() => evaluate(running, clock));
      await pressIn("stop");
    });
    const { page } = tab;
    await page.getByText("Recording added to this project").waitFor();
    const look = page.getByText("Save this look");
    await look.waitFor();
    // One step brought it all.
    await tab.keys("Control+z");
    await look.waitFor({ state: "detached" });
    expect(ground.floating).toHaveLength(0);
  },
  (made) => {
    ground = made;
  },
  [{ id: "1", name: "Screen", primary: true, scale: 1, bounds: { x: 0, y: 0, width: 640, height: 360 } }],
);
