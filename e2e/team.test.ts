/*
 * Puts two browsers into one team and checks what each sees of the other's work on a shared film.
 * Accounts, teams, invitations and seats are made by asking the service directly, while the
 * drawing, following and looking goes through the pages. A token taken from the mails lets the
 * second person join, and this has to happen before they open the dashboard to find the film.
 * Whether a square has arrived is judged by the brightness of one point of the canvas, read again
 * and again until it fits.
 */
import { expect, test } from "vitest";
import { forgetRefusals, withAccounts } from "./accounts";
import { lookAround, type Person } from "./driver";

const accounts = withAccounts();

/** What the canvas shows at a point, also while nobody can press it. */
const brightness = ({ page }: Person, x: number, y: number) =>
  page.evaluate(
    ([x, y]) => {
      const canvas = document.querySelector<HTMLCanvasElement>('[aria-label="Canvas"] canvas, canvas');
      const box = canvas?.getBoundingClientRect();
      const context = canvas?.getContext("2d");
      // Without a canvas the answer is 0, as for black, so a wait for something bright simply goes
      // on.
      if (!canvas || !box || !context) return 0;
      // The canvas can have more pixels than it takes up on the page. If it is 2000 wide in a box
      // of 1000, the scale is 2, and a point 100 from its left edge is read from column 200.
      const scale = canvas.width / box.width;
      const [red] = context.getImageData((x - box.left) * scale, (y - box.top) * scale, 1, 1).data;
      return red ?? 0;
    },
    [x, y] as const,
  );

/** Asks the service as somebody. */
async function ask({ origin }: Person, path: string, json: object, token = "") {
  const headers = { Authorization: `Bearer ${token}` };
  // The person gives only the origin here. Who is asking is decided by the token, which may be
  // somebody else's.
  const request = { method: "POST", headers, body: JSON.stringify(json) };
  return (await fetch(origin + path, request)).json();
}

/** Signs somebody in who has been here before. */
async function enter(person: Person, first_name: string): Promise<string> {
  const email = `${first_name.toLowerCase()}@nordlys.example`;
  const { session } = await ask(person, "/backend/auth/sign-up", { email, password: "first password" });
  const data = { first_name, velk_onboarding: { completedAt: "2026-01-02" } };
  const { user } = await ask(person, "/backend/auth/user", { data }, session.access_token);
  // The expiry is turned from seconds into milliseconds, so 1,700,000,000 is stored as
  // 1,700,000,000,000. The user comes from the second answer, which already has the name and the
  // finished onboarding in it.
  const stored = {
    accessToken: session.access_token,
    refreshToken: session.refresh_token,
    expiresAt: session.expires_at * 1000,
    user,
  };
  // An init script runs before the page's own scripts at each load, so the page finds the session
  // when it starts. It has to be added before the person opens anything.
  await person.page.addInitScript((text) => {
    localStorage.setItem("velk.session", text);
  }, JSON.stringify(stored));
  return session.access_token;
}
test("two people of a team work on a film together, and one after the other left", async () => {
  const [ines, mira] = [await accounts.openBrowser(), await accounts.openBrowser()];
  // Looks 50 to the right of and 50 below the corner where a square was begun: for drawSquare(400,
  // 150) that is the point 450, 200.
  const sees = (person: Person, x: number) =>
    expect.poll(() => brightness(person, x + 50, 200), { interval: 100 }).toBeGreaterThan(100);
  const isOpen = ({ page }: Person) =>
    page.getByRole("status", { name: "Opening project" }).waitFor({ state: "hidden" });
  const ofTeam = ({ page }: Person, name: RegExp) =>
    page.getByRole("region", { name: "Nordlys" }).getByRole("button", { name });

  await lookAround([ines, mira], async () => {
    const [owner, member] = [await enter(ines, "Ines"), await enter(mira, "Mira")];
    await ask(ines, "/v1/studio/team/create", { name: "Nordlys" }, owner);
    await ask(ines, "/v1/studio/team/members", { email: "mira@nordlys.example", seat: "editor" }, owner);
    // The first element, the whole match, is skipped, and the token itself is kept. It ends at the
    // first character that is no letter, digit, underscore or hyphen.
    const [, token] = /team_invite=([\w-]+)/.exec(accounts.mails().join()) ?? [];
    await ask(ines, "/v1/studio/team/join", { token }, member);

    await ines.open();
    await ofTeam(ines, /^New project/).click();
    await ines.page.getByLabel("Canvas", { exact: true }).waitFor();
    await isOpen(ines);
    await ines.drawSquare(400, 150);
    await ines.scrollALittle();
    const saves = { ines: 0, mira: 0 };
    // Counting begins before Mira opens the film, so her number covers her whole visit. For Ines
    // it covers what is sent from here on.
    for (const [name, { page }] of [["ines", ines] as const, ["mira", mira] as const]) {
      page.on("request", (request) => void (request.url().includes("/studio/save") && saves[name]++));
    }
    await mira.open();
    await ofTeam(mira, /^Open /).click();
    await isOpen(mira);
    await ines.page.getByRole("button", { name: "Follow Mira" }).waitFor();
    const isAway = mira.page.getByText("Ines is editing");
    await isAway.waitFor({ state: "hidden" });
    await sees(mira, 400);
    // Each draws only after seeing the other's last square, so the three come in a known order:
    // Ines at 400, Mira at 550, Ines at 700.
    await mira.drawSquare(550, 150);
    await sees(ines, 550);
    await ines.drawSquare(700, 150);
    await sees(mira, 700);
    // Each takes back their own steps only.
    await ines.keys("Control+z", "Control+z");
    for (const person of [ines, mira]) {
      await expect.poll(() => brightness(person, 450, 200), { interval: 100 }).toBeLessThan(100);
      await sees(person, 550);
    }
    await mira.page.mouse.move(600, 350);
    await ines.page.locator("[data-velk-presence-cursor]").getByText("Mira").waitFor();
    await ines.page.getByRole("button", { name: "Follow Mira" }).click();
    const isFollowing = ines.page.getByText("Following Mira | Esc to stop");
    await isFollowing.waitFor();
    await ines.keys("Escape");
    await isFollowing.waitFor({ state: "hidden" });
    // Waiting for a save by Ines first gives the zero for Mira its meaning: the work was saved,
    // and not by her, though she drew as well.
    await expect.poll(() => saves.ines, { interval: 100 }).toBeGreaterThan(0);
    expect(saves.mira).toBe(0);
    const id = new URL(ines.page.url()).searchParams.get("project");
    // The new name is given to the service and not typed into a page, so both pages have to hear
    // of it by themselves.
    await ask(ines, "/v1/studio/rename", { id, name: "Fjord" }, owner);
    for (const { page } of [ines, mira]) {
      await expect.poll(() => page.getByLabel("Project name").inputValue(), { interval: 100 }).toBe("Fjord");
    }

    // Nobody deletes what somebody else works in.
    await ines.page.getByRole("button", { name: "Open Studio menu" }).click();
    await ines.page.getByRole("menuitem", { name: "File" }).hover();
    await ines.page.getByRole("menuitem", { name: "Delete project" }).click();
    await ines.page.getByRole("button", { name: "Delete", exact: true }).click();
    await ines.page.getByText("Mira is working in it.").waitFor();

    // Whoever stays goes on and saves, without opening anything anew.
    await ines.open();
    await mira.drawSquare(400, 300);
    await expect.poll(() => saves.mira, { interval: 100 }).toBeGreaterThan(0);
    // One step back is for the square just drawn, the other for the one at 550 from before Ines
    // left. Mira's steps have thus outlived the change.
    await mira.keys("Control+z", "Control+z");
    await expect.poll(() => brightness(mira, 600, 200), { interval: 100 }).toBeLessThan(100);
    // The token is Mira's, so she deletes the project that her own page still has open, and that
    // page has to notice.
    await ask(ines, "/v1/studio/delete", { id }, member);
    await mira.page.getByText("This project isn’t in your account any more").waitFor();
    // Either may have saved or asked a moment too late.
    for (const person of [ines, mira]) forgetRefusals(person);
  });
});

test("a Viewer of a team looks around in its film, follows who works on it, and changes nothing", async () => {
  const [ada, ben] = [await accounts.openBrowser(), await accounts.openBrowser()];
  await lookAround([ada, ben], async () => {
    const [owner, viewer] = [await enter(ada, "Ada"), await enter(ben, "Ben")];
    await ask(ada, "/v1/studio/team/create", { name: "Fjell" }, owner);
    await ask(ada, "/v1/studio/team/members", { email: "ben@nordlys.example", seat: "viewer" }, owner);
    // Without the m flag, ^ stands for the very start of a mail, so only mails that begin with
    // Ben's address count. The others give an empty list, which flatMap drops, and the first token
    // left is taken.
    const [token] = accounts
      .mails()
      .flatMap((mail) => /^To: ben@[\s\S]*team_invite=([\w-]+)/.exec(mail)?.[1] ?? []);
    await ask(ben, "/v1/studio/team/join", { token }, viewer);

    const inTeam = ({ page }: Person, name: RegExp) =>
      page.getByRole("region", { name: "Fjell" }).getByRole("button", { name });
    const isOpen = ({ page }: Person) =>
      page.getByRole("status", { name: "Opening project" }).waitFor({ state: "hidden" });
    await ada.open();
    await inTeam(ada, /^New project/).click();
    await ada.page.getByLabel("Canvas", { exact: true }).waitFor();
    await isOpen(ada);
    await ada.keys("f");
    await ada.drag([
      { x: 400, y: 100 },
      { x: 800, y: 400 },
    ]);
    await ada.drawSquare(500, 150);
    await ben.open();
    await inTeam(ben, /^Open /).click();
    await isOpen(ben);
    const { page } = ben;
    await page.getByText("View only | You have a Viewer seat in this team").waitFor();

    const layer = page.getByRole("region", { name: "Layers" }).getByText("Rectangle", { exact: true });
    await layer.waitFor();
    await ben.press(page.getByLabel("Canvas", { exact: true }));
    // Somebody with an editor's seat would delete, select and take back with these. That nothing
    // came of them is checked further down, where the layer must still be visible.
    await ben.keys("Delete", "Control+a", "Backspace", "Control+z", "t");
    await ben.keys("Space");
    const time = page.getByLabel("Current time");
    await expect.poll(() => time.innerText()).not.toBe("00:00.00");
    await page.getByRole("button", { name: "Pause", exact: true }).click();
    // The film is paused before this, so the time stays at the start and the poll can't miss it.
    await ben.keys("Home");
    await expect.poll(() => time.innerText()).toBe("00:00.00");
    expect(await layer.isVisible()).toBe(true);
    await page.getByRole("button", { name: "Follow Ada" }).click();
    const isFollowing = page.getByText("Following Ada | Esc to stop");
    await isFollowing.waitFor();
    await ben.keys("Escape");
    await isFollowing.waitFor({ state: "hidden" });
    for (const person of [ada, ben]) forgetRefusals(person);
  });
});

test("whoever may only look from now on gets back what they did last, once, and sees the team's film", async () => {
  const [eva, tom] = [await accounts.openBrowser(), await accounts.openBrowser()];
  await lookAround([eva, tom], async () => {
    const [owner, member] = [await enter(eva, "Eva"), await enter(tom, "Tom")];
    await ask(eva, "/v1/studio/team/create", { name: "Skog" }, owner);
    await ask(eva, "/v1/studio/team/members", { email: "tom@nordlys.example", seat: "editor" }, owner);
    const [token] = accounts
      .mails()
      .flatMap((mail) => /^To: tom@[\s\S]*team_invite=([\w-]+)/.exec(mail)?.[1] ?? []);
    await ask(tom, "/v1/studio/team/join", { token }, member);
    const inTeam = ({ page }: Person, name: RegExp) =>
      page.getByRole("region", { name: "Skog" }).getByRole("button", { name });
    const isOpen = ({ page }: Person) =>
      page.getByRole("status", { name: "Opening project" }).waitFor({ state: "hidden" });

    await eva.open();
    await inTeam(eva, /^New project/).click();
    await eva.page.getByLabel("Canvas", { exact: true }).waitFor();
    await isOpen(eva);
    await eva.drawSquare(400, 150);
    await tom.open();
    await inTeam(tom, /^Open /).click();
    await isOpen(tom);
    const { page } = tom;
    await eva.page.getByRole("button", { name: "Follow Tom" }).waitFor();
    // While Tom is cut off, his square stays in his own page. His seat changes in the meantime, so
    // he comes back with work he may no longer save.
    await page.context().setOffline(true);
    await tom.drawSquare(600, 150);
    const { members } = await (
      await fetch(`${eva.origin}/v1/studio/team`, { headers: { Authorization: `Bearer ${owner}` } })
    ).json();
    // The service marks the one who asks with "you". The team has two members and Eva is asking,
    // so the other one is Tom.
    const memberId = members.find(({ you }: { you: boolean }) => !you).id;
    await ask(eva, "/v1/studio/team/members/seat", { memberId, seat: "viewer" }, owner);
    // The connection may return only after the seat has changed, or the square could still be
    // saved as an editor's.
    await page.context().setOffline(false);
    await page.getByText("View only | You have a Viewer seat in this team").waitFor();
    await tom.open();
    await page.getByText("Kept as a copy").waitFor();

    // What others do while somebody looks on is no work of theirs.
    await inTeam(tom, /^Open /).click();
    await isOpen(tom);
    // Eva draws only once Tom is shown as present, so that her square reaches him while he looks
    // on.
    await eva.page.getByRole("button", { name: "Follow Tom" }).waitFor();
    await eva.drawSquare(400, 300);
    // It came anew, so the view begins at what is in it.
    await expect.poll(() => brightness(tom, 185, 350), { interval: 100 }).toBeGreaterThan(100);
    // Tom's view lies 265 further along: the middle of Eva's new square, 450, is found at 185. His
    // own square from offline would be at 650 - 265 = 385, and it must not be in the team's film.
    expect(await brightness(tom, 385, 200)).toBeLessThan(100);
    await tom.open();
    // That no second copy appears can't be waited for, so some time has to pass before the count.
    await page.waitForTimeout(5000);
    expect(await page.getByRole("button", { name: /^Open .*\(Copy/ }).count()).toBe(1);
    for (const person of [eva, tom]) forgetRefusals(person);
  });
});
