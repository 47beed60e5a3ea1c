import { ChoiceSelect } from "@ui/kit";
import { createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../kit/testing";
import { markPointing } from "./pointing";

test("a list that was used with the mouse leaves the next letter to others", async () => {
  const [value, setValue] = createSignal("normal");
  const end = markPointing();
  const choices = ["normal", "multiply", "screen"].map((name) => ({ value: name, label: name }));
  const shown = show(() => (
    <div tabIndex={-1}>
      <ChoiceSelect label="Mode" value={value()} choices={choices} onChange={setValue} />
    </div>
  ));
  // What a key press leaves behind in the browser: focus that is set by script counts as visible from here on.
  await userEvent.keyboard("a");
  await page.getByRole("button", { name: "Mode" }).click();
  await page.getByRole("option", { name: "screen" }).click();
  await vi.waitFor(() => expect(document.activeElement).toBe(shown.querySelector("[tabindex]")));
  await userEvent.keyboard("m");
  expect(value()).toBe("screen");
  end();
  shown.dispose();
});
