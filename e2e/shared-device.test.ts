/*
 * Lets two accounts take turns in one browser and checks which projects each of them finds. One
 * project is drawn before anybody signs up: Ada leaves it on the device, Ben adds it to his
 * account. Ada draws the other, which must stay hers whether it is looked for on the dashboard or
 * by its address. The steps build on each other, so their order can't change.
 */
import { expect, test } from "vitest";
import { signIn, signUp, withAccounts } from "./accounts";
import { lookAround, type Person } from "./driver";

const accounts = withAccounts();

async function drawInNewProject(person: Person): Promise<{ name: string; address: string }> {
  const { page } = person;
  await person.startProject();
  await person.drawSquare(400, 150);
  // Name and address are read while the editor is open, as the way to the dashboard leaves both
  // behind.
  const made = { name: await page.getByLabel("Project name").inputValue(), address: page.url() };
  await page.getByRole("button", { name: "Open Studio menu" }).click();
  await page.getByRole("menuitem", { name: "Go to dashboard" }).click();
  await page.getByRole("button", { name: `Open ${made.name}` }).waitFor();
  return made;
}

test("two people at one browser: what belongs to one is closed to the other, and nobody's goes to nobody unasked", async () => {
  const person = await accounts.openBrowser();
  const { page } = person;
  const card = (project: { name: string }) => page.getByRole("button", { name: `Open ${project.name}` });
  const answer = (name: string) => page.getByRole("button", { name, exact: true }).click();
  const logOut = async () => {
    await answer("Open account menu");
    await page.getByRole("menuitem", { name: "Log out" }).click();
    await page.getByRole("button", { name: "Sign in" }).waitFor();
  };
  await lookAround([person], async () => {
    await person.open();
    const nobodys = await drawInNewProject(person);
    await signUp(person, "ada@nordlys.example", "first password");
    await answer("Leave on this device");
    const adas = await drawInNewProject(person);

    await logOut();
    await card(nobodys).waitFor();
    await card(adas).waitFor({ state: "detached" });
    // Going straight to the address checks the project itself, beyond the card that is missing
    // from the dashboard.
    await page.goto(adas.address);
    await page.getByText("Sign in to open this project").waitFor();

    await person.open();
    await signUp(person, "ben@nordlys.example", "first password");
    await answer("Add to my account");
    await expect.poll(() => page.getByText("On this device", { exact: true }).count()).toBe(0);
    await page.goto(adas.address);
    await page.getByText("This project belongs to another account").waitFor();
    await answer("All projects");
    await card(nobodys).waitFor();
    // A count doesn't wait, so it means something only because the other card has been seen in the
    // list before.
    expect(await card(adas).count()).toBe(0);

    await person.open();
    await logOut();
    await page.getByText("Make room for your next idea").waitFor();
    await signIn(person, "ada@nordlys.example", "first password");
    await card(adas).waitFor();
    expect(await card(nobodys).count()).toBe(0);
  });
});
