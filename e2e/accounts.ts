import { readdirSync, readFileSync } from "node:fs";
import { resolve } from "node:path";
import { afterAll, beforeAll } from "vitest";
import { makeDataFolder } from "../services/test-folder";
import type { Ground } from "../src/ground";
import { removeFolder } from "../src/ground/testing";
import { type PageServer, servePages } from "../src/main/serve";
import { answerBeyondFiles, type KeptService, keepService } from "../src/main/service";
import { newProfile, Person, type Profile } from "./driver";

/** A service with accounts for the tests of one file. */
export function withAccounts() {
  let folder: string;
  let service: KeptService;
  let pages: PageServer;

  beforeAll(async () => {
    folder = await makeDataFolder();
    const origins: string[] = [];
    service = keepService({ program: "dist/desktop/service.js", dataFolder: () => folder, origins });
    pages = await servePages("dist/web", 0, service);
    origins.push(pages.origin);
  });
  afterAll(async () => {
    await pages.close();
    service.close();
    await removeFolder(folder);
  });

  /** What was sent so far. */
  const mails = () =>
    readdirSync(`${folder}/outbox`).map((file) => readFileSync(`${folder}/outbox/${file}`, "utf8"));
  return {
    mails,
    /** The link of the newest mail to an address. */
    mailedLink: (to: string) =>
      mails()
        .find((mail) => mail.startsWith(`To: ${to}\r\n`))
        ?.match(/^http\S+$/m)?.[0],
    /** Someone with an empty profile, as at a new device. */
    async openBrowser(profile?: Profile) {
      const context = await newProfile(profile);
      return new Person(await context.newPage(), pages.origin);
    },
    /** For the desktop application, which then has the same accounts. */
    serve(ground: Ground) {
      ground.disk.beyond = answerBeyondFiles(service, resolve("dist/web"));
    },
  };
}

/** From the dashboard of a first visit to that of Ines Okafor. */
export async function signUp(person: Person, email: string, password: string) {
  await person.page.getByRole("button", { name: "Sign in", exact: true }).click();
  await createAccount(person, email, password);
}

/** The same where the page has asked for an account on its own, as an invitation does. */
export async function createAccount({ page }: Person, email: string, password: string) {
  const button = (name: string | RegExp) =>
    page.getByRole("button", { name, exact: typeof name === "string" });
  const choose = async (question: RegExp, answer: string) => {
    await button(question).click();
    await page.getByRole("option", { name: answer, exact: true }).click();
  };
  await button("Create an account").click();
  await page.getByLabel("Email").fill(email);
  await page.getByLabel("Password", { exact: true }).fill(password);
  await page.keyboard.press("Enter");

  await page.getByLabel("First name").fill("Ines");
  await page.getByLabel("Last name").fill("Okafor");
  await page.getByLabel("Handle").fill(`@${email.split("@")[0]!.toUpperCase()}`);
  await page.keyboard.press("Enter");
  await choose(/organization type/, "Creator");
  await choose(/your role/, "Other");
  await page.getByPlaceholder("Type your role").fill("  Motion   lead ");
  await choose(/your team/, "Just me");
  await choose(/hear about/, "Don't remember");
  await button("Get started").click();
  await page.getByText(/^Welcome( back)?, Ines/).waitFor();
}

export async function signIn({ page }: Person, email: string, password: string) {
  await page.getByRole("button", { name: "Sign in" }).click();
  await page.getByLabel("Email").fill(email);
  await page.getByLabel("Password", { exact: true }).fill(password);
  await page.keyboard.press("Enter");
  await page.getByText(/^Welcome( back)?, Ines/).waitFor();
}

/**
 * A wrong password, a save that came second or while somebody else edits, a name for a project that the account doesn't have yet or no
 * longer and a lost connection are answers of the service or none, which the browser reports as errors.
 */
export function forgetRefusals(person: Person) {
  const rest = person.errors.filter(
    (text) => !/status of 4(00|04|09|10|23)|ERR_INTERNET_DISCONNECTED/.test(text),
  );
  person.errors.splice(0, Infinity, ...rest);
}

/** A page may ask for its projects and rights in the moment in which its sign-in ends from elsewhere, or with the account. */
export function forgetListOfEndedSignIn(person: Person) {
  const rest = person.errors.filter(
    (text) => !/status of 401 .*\/(v1\/studio\/projects|backend\/rpc\/is_admin)$/.test(text),
  );
  person.errors.splice(0, Infinity, ...rest);
}
