/*
 * Plays one person at two devices, a desk and a laptop, that share an account and a project. The
 * first test lets both change the project while the laptop is offline and then crashes its page;
 * the second lets each leave while the other deletes something. Both judge the outcome by canvas
 * pixels, read at the centres of squares 60 pixels wide. The order of steps matters throughout: a
 * change has to be seen, saved or kept on one side before the other side leaves or returns.
 */
import { expect, test } from "vitest";
import { forgetRefusals, signIn, signUp, withAccounts } from "./accounts";
import { lookAround, Person } from "./driver";

const accounts = withAccounts();

/**
 * The canvas is awaited first, because a status that has not appeared yet also counts as hidden.
 */
const isOpen = async ({ page }: Person) => {
  await page.getByLabel("Canvas", { exact: true }).waitFor();
  await page.getByRole("status", { name: "Opening project" }).waitFor({ state: "hidden" });
};

/** Whether the colour of the canvas, chosen last, is kept among what waits for a connection. */
const isColourKept = ({ page }: Person, address: string) =>
  page.evaluate(
    async (projectId) => {
      const database = await new Promise<IDBDatabase>((done) => {
        const request = indexedDB.open(`db-v2-${projectId}`);
        request.onsuccess = () => done(request.result);
      });
      const rows = await new Promise<{ ops?: { k: string }[] }[]>((done) => {
        const request = database.transaction("journal").objectStore("journal").getAll();
        request.onsuccess = () => done(request.result);
      });
      database.close();
      // One row with a "bg" operation is enough; rows without `ops` count as not having it.
      return rows.some(({ ops }) => ops?.some(({ k }) => k === "bg"));
    },
    new URLSearchParams(address.split("?")[1]).get("project"),
  );

test("what was done without a connection reaches the other device, also after a crash", async () => {
  const [desk, laptop] = [await accounts.openBrowser(), await accounts.openBrowser()];
  // Polls the red channel: a square lies above 100, while the ground chosen later, 203040, has a
  // red of 32 and counts as empty.
  const shows = (person: Person, x: number, y: number, isThere = true) =>
    expect
      .poll(async () => (await person.pixel(x, y))[0] > 100, { interval: 100, message: `${x}, ${y}` })
      .toBe(isThere);
  await lookAround([laptop, desk], async () => {
    await desk.open();
    await signUp(desk, "ines@nordlys.example", "first password");
    await desk.startProject();
    await isOpen(desk);
    // Listening starts before the drawing, so that a save that comes early is not missed.
    const isSaved = desk.page.waitForResponse((answer) => answer.url().includes("/studio/save"));
    for (const x of [340, 460, 580]) await desk.drawSquare(x, 60, 60);
    await desk.scrollALittle();
    await isSaved;
    await laptop.open();
    await signIn(laptop, "ines@nordlys.example", "first password");
    // Path and query without the origin; the query also carries the project's id, which
    // `isColourKept` reads.
    const address = desk.page.url().slice(desk.origin.length);
    await laptop.open(address);
    await isOpen(laptop);
    await shows(laptop, 610, 90);

    // The first square is moved for both, the others without the desk.
    await laptop.keys("v");
    // A square drawn at 340, 60 has its centre at 370, 90. The drag takes it 200 pixels down, to
    // 370, 290.
    await laptop.drag([
      { x: 370, y: 90 },
      { x: 370, y: 290 },
    ]);
    await shows(desk, 370, 290);
    await desk.page.locator("[data-velk-presence-cursor]").getByText("Ines").waitFor();
    await laptop.goOffline();
    await laptop.keys("Escape");
    await laptop.drag([
      { x: 490, y: 90 },
      { x: 490, y: 190 },
    ]);
    await shows(laptop, 490, 190);
    await laptop.keys("Escape");
    await laptop.drag([
      { x: 610, y: 90 },
      { x: 610, y: 120 },
    ]);
    await laptop.keys("Delete");
    await laptop.drawSquare(340, 360, 60);
    await laptop.keys("Escape");
    const ground = laptop.page.getByRole("textbox", { name: "Color", exact: true });
    await ground.fill("203040");
    await ground.press("Enter");
    // The crash may come only once the colour is in IndexedDB, for what lives in the page's memory
    // alone dies with it.
    await expect.poll(() => isColourKept(laptop, address), { interval: 100 }).toBe(true);
    // Taken before the page is closed: a new page in the same context finds the same database and
    // session.
    const context = laptop.page.context();
    const crashed = laptop.page.waitForEvent("crash");
    // This navigation is not awaited and its failure is swallowed, since the crash event is what
    // tells that it worked.
    laptop.page.goto("chrome://crash").catch(() => {});
    await crashed;
    await laptop.page.close();
    forgetRefusals(laptop);

    // The desk moves the very square that the laptop had moved before it went offline, so this
    // later place has to win.
    await desk.keys("Escape", "v");
    await desk.drag([
      { x: 370, y: 290 },
      { x: 850, y: 290 },
    ]);
    await shows(desk, 850, 290);
    const back = new Person(await context.newPage(), laptop.origin);
    await context.setOffline(false);
    await back.open(address);
    await isOpen(back);
    for (const person of [desk, back]) {
      await expect.poll(() => person.pixel(700, 420), { interval: 100 }).toEqual([0x20, 0x30, 0x40, 255]);
      // The desk's newer place, the laptop's own three changes, and nothing else.
      for (const [x, y] of [
        [850, 290],
        [490, 190],
        [370, 390],
      ] as const)
        await shows(person, x, y);
      // Places that must be empty: where the first square stood before the desk's last move, where
      // the second began, and where the third was deleted.
      for (const [x, y] of [
        [370, 290],
        [490, 90],
        [610, 90],
      ] as const)
        await shows(person, x, y, false);
    }
  });
});

test("whoever comes back brings nothing back that others have deleted", async () => {
  const [desk, laptop] = [await accounts.openBrowser(), await accounts.openBrowser()];
  const shows = (person: Person, x: number, isThere = true) =>
    expect
      .poll(async () => (await person.pixel(x + 30, 90))[0] > 100, { interval: 100, message: `${x}` })
      .toBe(isThere);
  const saved = ({ page }: Person) => page.waitForResponse((answer) => answer.url().includes("/studio/save"));
  // While this is false, the desk's page gets nothing from the room, yet what it sends still goes
  // out.
  let isRoomHeard = true;
  // Set up before the desk opens a project, as only sockets opened afterwards are routed.
  await desk.page.routeWebSocket(/\/presence$/, (page) => {
    const room = page.connectToServer();
    page.onMessage((message) => room.send(message));
    room.onMessage((message) => isRoomHeard && page.send(message));
  });
  await lookAround([laptop, desk], async () => {
    await desk.open();
    await signUp(desk, "mira@nordlys.example", "first password");
    await desk.startProject();
    await isOpen(desk);
    // Each wait answers to one response only, so it is made anew before every save that matters.
    let isSaved = saved(desk);
    await desk.drawSquare(340, 60, 60);
    await desk.scrollALittle();
    await isSaved;
    const address = desk.page.url().slice(desk.origin.length);
    await laptop.open();
    await signIn(laptop, "mira@nordlys.example", "first password");
    await laptop.open(address);
    await isOpen(laptop);
    await shows(laptop, 340);

    // The laptop leaves with a square that is deleted before anybody saves it.
    await desk.drawSquare(460, 60, 60);
    await shows(laptop, 460);
    // Leaves the application but stays on its origin, so what the browser has stored remains for
    // the return.
    await laptop.open("/version.json");
    await desk.keys("Delete");
    isSaved = saved(desk);
    await desk.drawSquare(580, 60, 60);
    await isSaved;
    await laptop.open(address);
    await isOpen(laptop);
    for (const person of [laptop, desk]) {
      await shows(person, 580);
      await shows(person, 460, false);
    }

    // The desk saves what it last drew after it has left, when the laptop has deleted that. It left before it heard that
    // this had arrived.
    isRoomHeard = false;
    await desk.drawSquare(700, 60, 60);
    await shows(laptop, 700);
    isSaved = saved(laptop);
    await desk.open();
    isRoomHeard = true;
    await laptop.keys("v");
    // The centre of the square drawn at 700, 60, which is selected here to be deleted.
    await laptop.press({ x: 730, y: 90 });
    await laptop.keys("Delete");
    // Where the desk was too quick to save, the laptop has nothing to save but this.
    await laptop.drawSquare(460, 60, 60);
    await isSaved;
    await desk.open(address);
    await isOpen(desk);
    for (const person of [laptop, desk]) {
      await shows(person, 580);
      // This is the laptop's new square; the desk's earlier one at the same place stayed deleted,
      // as checked above.
      await shows(person, 460);
      await shows(person, 700, false);
      forgetRefusals(person);
    }
  });
});
