/*
 * Tests the sign-in forms, mailed links and onboarding gate in a browser against a fake service,
 * and checks the onboarding record, handles and names directly. `fakeService` returns a list that
 * fills with the requests made, so a test can also prove that nothing was sent. Mounted views go
 * into `shown`, and one hook removes them and resets session, address and globals after each test.
 * Users are told apart by short ids such as "ada" and "eve".
 */
import { currentUser, handleProblem, normalizeHandle, splitUserName } from "@service/session";
import { answer, fakeService, signInHere, userOf } from "@service/session/testing";
import { MemoryRouter, Route } from "@solidjs/router";
import { show } from "@ui/kit/testing";
import { type Component, createSignal } from "solid-js";
import { afterEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { AuthProvider } from "./auth-provider";
import { EmailAuthForm, type EntryMode } from "./email-auth-form";
import { SignInGates } from "./gates";
import { EmailChangeConfirmPage, PasswordResetPage } from "./mailed-link-pages";
import { needsOnboarding, onboardingRecord } from "./onboarding-record";

let shown: ReturnType<typeof show> | undefined;
afterEach(() => {
  // The view goes first, so it doesn't react to the sign-out that follows.
  shown?.dispose();
  signInHere(null);
  // Drops the query that `openLink` left in the address, which the next page would otherwise read.
  history.replaceState(null, "", location.pathname);
  vi.unstubAllGlobals();
});
const sessionOf = (id: string) => ({
  access_token: "a",
  refresh_token: "b",
  expires_in: 3600,
  user: userOf(id),
});
/**
 * Without `exact`, "Password" would also match longer labels such as "Confirm password".
 */
const password = (name: string) => page.getByLabelText(name, { exact: true });

it("sends only what can be right, and says of all fields at once what is wrong", async () => {
  const asked = fakeService({
    "POST /backend/auth/sign-in": () => answer(400, { error: "x", message: "Invalid login credentials" }),
  });
  const [mode, setMode] = createSignal<EntryMode>("signin");
  shown = show(() => <EmailAuthForm mode={mode()} onMode={setMode} />);
  const submit = () => userEvent.keyboard("{Enter}");
  // Blanks alone have to count as an empty email.
  await page.getByLabelText("Email").fill("   ");
  await submit();
  await expect.element(page.getByText("Enter your email.")).toBeVisible();
  await page.getByLabelText("Email").fill("ada@example.com");
  await submit();
  await expect.element(page.getByText("Enter your password.")).toBeVisible();
  await page.getByText("Create an account").click();
  await page.getByLabelText("Email").fill("ada");
  // Seven characters, one fewer than a new password needs. The email is wrong as well, so both
  // messages must appear from a single submission.
  await password("Password").fill("7 chars");
  await submit();
  await expect.element(page.getByText("Use at least 8 characters.")).toBeVisible();
  await expect.element(page.getByText("Enter a whole email address, with an @.")).toBeVisible();
  await page.getByLabelText("Email").fill("ada@example.com");
  // Covers the three submissions so far: each was stopped in the form.
  expect(asked).toEqual([]);

  await page.getByRole("button", { name: "Sign in" }).click();
  // The same short password is sent this time: its length matters when an account is created, not
  // when signing in to one.
  await password("Password").fill("7 chars");
  await submit();
  await expect.element(page.getByText("The email or password is not right.")).toBeVisible();
  await page.getByText("Forgot password?").click();
  // The old complaint must be gone in the new mode, while the email that was typed stays.
  expect(page.getByText("The email or password is not right.").query()).toBeNull();
  await expect.element(page.getByLabelText("Email")).toHaveValue("ada@example.com");
});

/** Opens the page where a mailed link leads. */
function openLink(query: string, component: Component) {
  // Set before the view is mounted, so that the page finds the link's query in the browser's
  // address. The router keeps its own address in memory, and `*` matches whatever that is.
  history.replaceState(null, "", `?${query}`);
  return show(() => (
    <MemoryRouter>
      <Route path="*" component={component} />
    </MemoryRouter>
  ));
}

it("enters the account of a mailed link only once its owner's name was seen and a password chosen", async () => {
  // Refuses the first password, so the test can show that the page takes another one after a
  // refusal.
  const weak = answer(400, { error: "weak_password", message: "Choose another one." });
  const asked = fakeService({
    "POST /backend/auth/link": () => ({ email: "eve@example.com" }),
    "POST /backend/auth/verify": ({ json }) =>
      json.password === "password" ? weak : { session: sessionOf("eve") },
  });
  // Somebody else is signed in than the link's owner, which is the case where the accounts could
  // be mixed up.
  signInHere("ada");
  shown = openLink("token_hash=a&type=recovery", PasswordResetPage);
  await expect.element(page.getByText("You are signed in as ada@example.com here.")).toBeVisible();
  await expect.element(page.getByText("eve@example.com", { exact: true })).toBeVisible();
  // Opening the link has only asked whom it belongs to. Ada is still signed in, and nothing has
  // been verified yet.
  expect([currentUser()?.id, asked]).toEqual(["ada", ["POST /backend/auth/link"]]);
  for (const text of ["password", "long enough"]) {
    await password("New password").fill(text);
    await password("Confirm password").fill(text);
    await userEvent.keyboard("{Enter}");
    if (text === "password") await expect.element(page.getByText("Choose another one.")).toBeVisible();
  }
  await vi.waitFor(() => expect(currentUser()?.id).toBe("eve"));
});

it("confirms a new address for the signed-in owner alone", async () => {
  const asked = fakeService({ "POST /backend/auth/confirm-email": () => ({ user: userOf("ada") }) });
  shown = openLink("token_hash=a&type=email_change", EmailChangeConfirmPage);
  await expect.element(page.getByText("Sign in to confirm your email")).toBeVisible();
  // Signed out, the page must not send the confirmation at all.
  expect(asked).toEqual([]);
  // Signing in while the page is open is enough; it goes on without being loaded again.
  signInHere("ada");
  await expect.element(page.getByText("Email confirmed")).toBeVisible();
});

it("asks nobody who they are again whose answers only the account knows", async () => {
  const known = { velk_onboarding: { completedAt: "now" } };
  // Only ada has finished the questions; for eve the service answers with empty metadata.
  const metadata = new Map([["ada", known]]);
  const asked = fakeService({
    "GET /backend/auth/user": ({ init }) => {
      // The last word of the header serves as the user's id: "Bearer ada" gives "ada".
      const id = new Headers(init.headers).get("Authorization")!.split(" ").at(-1)!;
      return { user: { ...userOf(id), user_metadata: metadata.get(id) ?? {} } };
    },
  });
  const greeting = page.getByText("Set up your profile to get started.");
  signInHere("ada");
  shown = openLink("", () => (
    <AuthProvider>
      <SignInGates />
    </AuthProvider>
  ));
  // Waits until the account's own metadata has arrived. Checked any earlier, a missing greeting
  // would prove little.
  await vi.waitFor(() => expect(currentUser()?.user_metadata).toEqual(known));
  expect([asked.includes("GET /backend/auth/user"), greeting.query()]).toEqual([true, null]);
  signInHere("eve");
  await expect.element(greeting).toBeVisible();
});

it("keeps answers in the person's own words beside the choice", () => {
  // `teamSize` shows the other case: an ordinary choice gets no second entry.
  const record = onboardingRecord({ role: "other", teamSize: "1" }, { role: "  Motion   lead " }, "now");
  const expected = { role: "other", roleOther: "Motion lead", teamSize: "1", version: 2, completedAt: "now" };
  expect(record).toEqual(expected);
  const user = userOf("ada");
  expect(needsOnboarding(user)).toBe(true);
  // The same user without a record, but anonymous, so the missing record doesn't matter.
  expect(needsOnboarding({ ...user, is_anonymous: true })).toBe(false);
  expect(needsOnboarding({ ...user, user_metadata: { velk_onboarding: record } })).toBe(false);
});

// The lengths lie just outside the limits: 2 characters against at least 3, and 25 against at most
// 24. The first row passes because the "@", the capitals and the blank are normalized before the
// check.
it.each([
  ["@Ines_Okafor ", null],
  ["@", "Choose a handle."],
  ["ab", "Use at least 3 characters."],
  ["a".repeat(25), "Use 24 characters or fewer."],
  ["_ines", "Use letters, numbers, and underscores. Start and end with a letter or number."],
  ["Velk", "That handle is reserved."],
])("says of the handle %j: %s", (handle, problem) => {
  expect(handleProblem(handle)).toBe(problem);
  expect(normalizeHandle("@@Ines ")).toBe("ines");
});

it("finds first and last name in what other services tell", () => {
  const split = (user_metadata: Record<string, string>) => splitUserName({ user_metadata });
  // The first word becomes the first name, and all the rest the last name.
  expect(split({ full_name: "Ada King Lovelace" })).toEqual({ first: "Ada", last: "King Lovelace" });
  // A given `first_name` rules out `full_name` altogether: the last name stays empty instead of
  // becoming "C".
  expect(split({ first_name: " Ada ", full_name: "B C" })).toEqual({ first: "Ada", last: "" });
});
