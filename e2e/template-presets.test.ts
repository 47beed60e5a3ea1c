/*
 * Lets an administrator change a template and publish it, and checks that somebody whose editor is
 * already open gets it. Both sign in through the service and open the templates before anything is
 * published, so what arrives later came without a reload. The author's page makes the poster,
 * publishes and retracts, while the other page searches for the tile again and again. One round is
 * done with a single template and one with a frame that holds several layers.
 */
import { expect, test, vi } from "vitest";
import { withAccounts } from "./accounts";
import { lookAround, type Person } from "./driver";

// This has to be the address that enter makes of the name "Ines", and it is set before the
// accounts are prepared.
vi.stubEnv("VELK_ADMINISTRATORS", "ines@nordlys.example");
const accounts = withAccounts();

/** Signs somebody in whose address is confirmed, and who has been here before. */
async function enter(person: Person, first_name: string): Promise<void> {
  const ask = async (path: string, json: object, token = "") => {
    const headers = { Authorization: `Bearer ${token}` };
    const request = { method: "POST", headers, body: JSON.stringify(json) };
    return (await fetch(`${person.origin}/backend/auth${path}`, request)).json();
  };
  const email = `${first_name.toLowerCase()}@nordlys.example`;
  await ask("/sign-up", { email, password: "first password" });
  // The recovery mail goes to the address itself, so using its link confirms that address. The
  // same request sets another password, and the sign-in after it has to use the new one.
  await ask("/recover", { email });
  const link = accounts.mailedLink(email)!;
  const signIn = { email, password: "another password" };
  await ask("/verify", { ...signIn, token_hash: new URL(link).searchParams.get("token_hash") });
  const { session } = await ask("/sign-in", signIn);
  const data = { first_name, velk_onboarding: { completedAt: "2026-01-02" } };
  const { user } = await ask("/user", { data }, session.access_token);
  const { access_token: accessToken, refresh_token: refreshToken, expires_at } = session;
  const stored = JSON.stringify({ accessToken, refreshToken, expiresAt: expires_at * 1000, user });
  await person.page.addInitScript((text) => localStorage.setItem("velk.session", text), stored);
}

const openTemplates = async (person: Person) => {
  await person.open();
  await person.startProject();
  await person.page.getByRole("tab", { name: "Templates" }).click();
};
const findTemplate = async ({ page }: Person, name: string) => {
  await page.getByLabel("Search templates").fill(name);
  // New templates may have "New" before their name. Start and end are fixed, so "Carousel 04"
  // doesn't also find "Carousel 040". The name becomes part of a pattern and must not hold
  // characters with a meaning there.
  return page.getByRole("button", { name: new RegExp(`^(New )?${name}$`) });
};
const settingOf = ({ page }: Person, name: string) =>
  page.getByRole("complementary", { name: "Properties" }).getByRole("textbox", { name, exact: true }).first();

test("an administrator tunes templates, and somebody else has them without a reload", async () => {
  const [author, other] = [await accounts.openBrowser(), await accounts.openBrowser()];
  const { page } = author;
  /** What comes each minute also comes for whoever turns to the page again. */
  const sees = async (name: string, count: number, picture = "img") => {
    const tile = await findTemplate(other, name);
    const look = async () => {
      await other.page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));
      // Only tiles with a fitting picture inside count, so a tile that still lacks its poster is
      // no match yet.
      return tile.filter({ has: other.page.locator(picture) }).count();
    };
    // The limit is longer than the minute between two regular updates, so one of those can still
    // bring the change.
    await expect.poll(look, { interval: 250, timeout: 80_000 }).toBe(count);
    return tile;
  };
  const press = (name: string) => page.getByRole("button", { name, exact: true }).first().click();
  const isTold = (text: RegExp) => page.getByText(text).first().waitFor();

  await lookAround([author, other], async () => {
    await enter(author, "Ines");
    await enter(other, "Teo");
    await openTemplates(other);
    await openTemplates(author);
    await (await findTemplate(author, "Carousel 04")).click();
    for (const [name, value] of [
      ["Plane size", "400"],
      ["Color", "224466"],
    ] as const) {
      await settingOf(author, name).fill(value);
      await settingOf(author, name).press("Enter");
    }
    await page.getByRole("region", { name: "Layers" }).getByText("Carousel 04").first().dblclick();
    await page.getByLabel("Layer name").fill("Sunset belt");
    await page.keyboard.press("Enter");
    await press("Create poster");
    await isTold(/sunset-belt — \d+ KB, on a new draft/);
    await press("Publish");
    await isTold(/sunset-belt is live/);

    // A click on the tile puts the template into the other person's project, where its settings
    // can be read.
    await (await sees("Sunset belt", 1)).click();
    const size = settingOf(other, "Plane size");
    await expect.poll(() => size.inputValue()).toBe("400px");
    expect(await settingOf(other, "Color").inputValue()).toBe("224466");
    await press("Retract from catalog");
    await isTold(/shipped catalog shows through/);
    await sees("Sunset belt", 0);
    // Retracting takes the template out of the catalog, but what has been placed from it keeps its
    // values.
    expect(await size.inputValue()).toBe("400px");

    // A frame with layers of its own takes the same road.
    await (await findTemplate(author, "Foundry Club")).click();
    // Once this field is gone the panel no longer belongs to the carousel, so the poster will be
    // made of the frame.
    await settingOf(author, "Plane size").waitFor({ state: "hidden" });
    await press("Create poster");
    await isTold(/typography-foundry-club — \d+ KB/);
    await press("Publish");
    await isTold(/typography-foundry-club is live/);
    // Foundry Club may have a tile with a picture already. Only a picture whose address contains
    // template-service shows that the published one has come.
    await (await sees("Foundry Club", 1, "img[src*=template-service]")).click();
    await other.page.getByRole("region", { name: "Layers" }).getByText("Foundry").first().waitFor();
  });
});
