import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { withAccounts } from "./accounts";
import { lookAround, type Person } from "./driver";

const accounts = withAccounts();

/** What the canvas shows at a point, also while nobody can press it. */
const brightness = ({ page }: Person, x: number, y: number) =>
  page.evaluate(
    ([x, y]) => {
      const canvas = document.querySelector<HTMLCanvasElement>('[aria-label="Canvas"] canvas, canvas');
      const box = canvas?.getBoundingClientRect();
      const context = canvas?.getContext("2d");
      if (!canvas || !box || !context) return 0;
      const scale = canvas.width / box.width;
      const [red] = context.getImageData((x - box.left) * scale, (y - box.top) * scale, 1, 1).data;
      return red ?? 0;
    },
    [x, y] as const,
  );

test("two people of a team work on a film in turns, and each sees what the other did", async () => {
  const [ines, mira] = [await accounts.openBrowser(), await accounts.openBrowser()];
  const ask = async (path: string, json: object, token = "") => {
    const headers = { Authorization: `Bearer ${token}` };
    const request = { method: "POST", headers, body: JSON.stringify(json) };
    return (await fetch(ines.origin + path, request)).json();
  };
  /** Signs somebody in who has been here before. */
  async function enter(person: Person, first_name: string): Promise<string> {
    const email = `${first_name.toLowerCase()}@nordlys.example`;
    const { session } = await ask("/backend/auth/sign-up", { email, password: "first password" });
    const data = { first_name, velk_onboarding: { completedAt: "2026-01-02" } };
    const { user } = await ask("/backend/auth/user", { data }, session.access_token);
    const stored = {
      accessToken: session.access_token,
      refreshToken: session.refresh_token,
      expiresAt: session.expires_at * 1000,
      user,
    };
    await person.page.addInitScript((text) => {
      localStorage.setItem("velk.session", text);
    }, JSON.stringify(stored));
    return session.access_token;
  }
  const sees = (person: Person, x: number) =>
    expect.poll(() => brightness(person, x + 50, 200), { interval: 300 }).toBeGreaterThan(100);
  const isOpen = ({ page }: Person) =>
    page.getByRole("status", { name: "Opening project" }).waitFor({ state: "hidden" });
  const ofTeam = ({ page }: Person, name: RegExp) =>
    page.getByRole("region", { name: "Nordlys" }).getByRole("button", { name });

  await lookAround([ines, mira], async () => {
    const [owner, member] = [await enter(ines, "Ines"), await enter(mira, "Mira")];
    await ask("/v1/studio/team/create", { name: "Nordlys" }, owner);
    await ask("/v1/studio/team/members", { email: "mira@nordlys.example", seat: "editor" }, owner);
    const mails = readdirSync(accounts.outbox()).map((file) =>
      readFileSync(join(accounts.outbox(), file), "utf8"),
    );
    const [, token] = /team_invite=([\w-]+)/.exec(mails.join()) ?? [];
    await ask("/v1/studio/team/join", { token }, member);

    await ines.open();
    await ofTeam(ines, /^New project/).click();
    await ines.page.getByLabel("Canvas", { exact: true }).waitFor();
    await isOpen(ines);
    await ines.drawSquare(400, 150);
    await mira.open();
    await ofTeam(mira, /^Open /).click();
    const isTaken = mira.page.getByText("Ines is editing");
    await isTaken.waitFor();
    await sees(mira, 400);
    // The keys rest, too.
    await mira.keys("Control+a", "Delete");
    await ines.drawSquare(550, 150);
    await sees(mira, 550);
    await sees(mira, 400);
    await ines.open();
    await isTaken.waitFor({ state: "hidden" });
    await isOpen(mira);
    await mira.drawSquare(700, 150);
    for (const x of [400, 550, 700]) await sees(mira, x);
  });
});
