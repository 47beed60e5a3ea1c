/*
 * Changes a bento by pointer and keyboard, first on the canvas and then in the properties panel,
 * and reads the result from the panel each time. The arrangement is written as a short string,
 * such as "123 45 67" for three rows, and polled until it matches. Undo follows both halves, so
 * the number of key presses has to equal the number of changes to be taken back.
 */
import { expect } from "vitest";
import { road } from "./driver";

/** A point of the placed frame, in its own pixels. */
const at = (x: number, y: number) => ({ x: 517 + 0.2286 * x, y: 96 + 0.2286 * y });

road(
  "someone arranges a bento on the canvas and in the panel, and takes each change back",
  async (person) => {
    const { page } = person;
    await person.open("/");
    await person.press(page.getByRole("button", { name: "Create a project" }));
    await page.getByRole("tab", { name: "Templates" }).click();
    await page.getByRole("button", { name: "Picture walls" }).click();
    await page.getByRole("button", { name: "Bento 01" }).click();
    const properties = page.getByRole("complementary", { name: "Properties" });
    const grid = properties.getByRole("group", { name: /^Bento \d$/ });
    const block = (number: number) => grid.getByRole("button", { name: `Block ${number}`, exact: true });
    await block(7).waitFor();

    /** Which blocks begin at the same height, from the top, each row from the left. */
    const rows = async () => {
      const boxes = await Promise.all(
        (await grid.getByRole("button", { name: /^Block/ }).all()).map(async (found) => ({
          name: await found.innerText(),
          ...(await found.boundingBox())!,
        })),
      );
      // Rounding puts blocks whose tops differ by a fraction into one row. The comparison function
      // is needed because sort would otherwise order the numbers as text.
      const tops = [...new Set(boxes.map(({ y }) => Math.round(y)))].sort((a, b) => a - b);
      return tops
        .map((top) => boxes.filter(({ y }) => Math.round(y) === top).sort((a, b) => a.x - b.x))
        .map((row) => row.map(({ name }) => name).join(""))
        .join(" ");
    };
    const shows = (expected: string) => expect.poll(rows).toBe(expected);
    await shows("123 45 67");

    // On the canvas: two blocks swap, one grows over its neighbours, one is taken out and another one added.
    await person.drag([at(666, 194), at(930, 520)]);
    await shows("153 42 67");
    await person.drag([at(800, 668), at(600, 1200)]);
    await shows("143 2 5");
    await person.keys("Delete");
    await shows("132 4");
    await person.press(at(920, 520));
    await shows("132 5 4");
    // Growing, deleting and adding are taken back; the swap before them stays.
    await person.keys("Control+z", "Control+z", "Control+z");
    await shows("153 42 67");

    await person.drag([block(6), block(7)]);
    await shows("153 42 76");
    await properties.getByRole("button", { name: "Add bento" }).click();
    await properties.getByRole("button", { name: "Bento 3" }).waitFor();
    await person.press({ x: 900, y: 40 });
    // These three are the added bento, the swap in the panel and the first swap on the canvas,
    // which leads back to the order of the beginning.
    await person.keys("Control+z", "Control+z", "Control+z");
    await person.press(at(20, 20));
    await person.keys("Home");
    await shows("123 45 67");
  },
);
