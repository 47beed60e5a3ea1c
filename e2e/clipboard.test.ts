/*
 * Copies a drawn shape in one tab and pastes it in a second tab with a project of its own,
 * comparing the colour of one pixel.
 */
import { expect, test } from "vitest";
import { lookAround, meetPerson, Person } from "./driver";

test("what is copied in one tab is pasted into the project of another", async () => {
  const person = await meetPerson({ permissions: ["clipboard-read", "clipboard-write"] });
  const people = [person];
  await lookAround(people, async () => {
    await person.open();
    await person.startProject();
    await person.keys("r");
    await person.drag([
      { x: 500, y: 180 },
      { x: 800, y: 380 },
    ]);
    await person.keys("Control+c");
    await expect
      .poll(() => person.page.evaluate(() => navigator.clipboard.readText()))
      .toMatch(/^velk:entity-clipboard\{/);
    // The same browser context gives both tabs the clipboard permissions. The new person joins the
    // array that lookAround already holds.
    const other = new Person(await person.page.context().newPage(), person.origin);
    people.push(other);
    await other.open();
    await other.startProject();
    // Kept to show that undo removes the pasted shape again.
    const before = await other.pixel(650, 280);
    await other.keys("Control+v");
    await expect.poll(() => other.pixel(650, 280)).toEqual(await person.pixel(650, 280));
    await other.keys("Control+z");
    await expect.poll(() => other.pixel(650, 280)).toEqual(before);
  });
});
