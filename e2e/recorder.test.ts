/*
 * Records a small screen with the desktop recorder and checks that the recording arrives in a new
 * project as one step that a single undo takes back. The setup callback fills the shared `ground`,
 * through which the test presses the recorder's controls.
 */
import { expect } from "vitest";
import type { Ground } from "../src/ground";
import { desktopRoad, pressOverScreen } from "./desktop-driver";

let ground: Ground;

desktopRoad(
  "someone records their screen and has it in a new project, where its look can still be changed",
  async ({ home, openTab }) => {
    await home.press(home.page.getByRole("button", { name: "Recorder" }));
    const tab = await openTab(async () => {
      await pressOverScreen(ground, "record");
      // Texts are compared here: "0:01" is too early, "0:02" will do.
      await pressOverScreen(ground, "stop", `document.getElementById("clock")?.textContent >= "0:02"`);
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
