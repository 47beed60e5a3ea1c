import { handleProblem, normalizeHandle, splitUserName } from "@engine/cloud";
import { answer, fakeService, signInHere, userOf } from "@engine/cloud/testing";
import { MemoryRouter, Route } from "@solidjs/router";
import { show } from "@ui/kit/testing";
import { afterEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { EmailAuthForm } from "./email-auth-form";
import { PasswordResetPage } from "./mailed-link-pages";
import { needsOnboarding, onboardingRecord } from "./onboarding-record";

let shown: ReturnType<typeof show> | undefined;
afterEach(() => {
  shown?.dispose();
  signInHere(null);
  vi.unstubAllGlobals();
});
const password = (name: string) => page.getByLabelText(name, { exact: true });

it("sends only what can be right, and offers a new password once one was wrong", async () => {
  const asked = fakeService({
    "POST /backend/auth/sign-in": () => answer(400, { error: "x", message: "Invalid login credentials" }),
  });
  shown = show(() => <EmailAuthForm />);
  const submit = () => userEvent.keyboard("{Enter}");
  await page.getByLabelText("Email").fill("   ");
  await submit();
  await expect.element(page.getByText("Enter your email.")).toBeVisible();
  await page.getByLabelText("Email").fill("ada@example.com");
  await submit();
  await expect.element(page.getByText("Enter your password.")).toBeVisible();
  await page.getByText("Create an account").click();
  await password("Password").fill("7 chars");
  await submit();
  await expect.element(page.getByText("Use at least 8 characters.")).toBeVisible();
  expect(asked).toEqual([]);

  await page.getByRole("button", { name: "Sign in" }).click();
  expect(page.getByText("Forgot password?").query()).toBeNull();
  await password("Password").fill("7 chars");
  await submit();
  await expect.element(page.getByText("The email or password is not right.")).toBeVisible();
  await page.getByText("Forgot password?").click();
  expect(page.getByText("The email or password is not right.").query()).toBeNull();
  await expect.element(page.getByLabelText("Email")).toHaveValue("ada@example.com");
});

it("keeps a new password when other devices couldn't be signed out, and then tries only that", async () => {
  let isDown = true;
  const asked = fakeService({
    "POST /backend/auth/user": () => ({ user: userOf("ada") }),
    "POST /backend/auth/sign-out": () => (isDown ? answer(500, { error: "internal" }) : {}),
  });
  signInHere("ada");
  shown = show(() => (
    <MemoryRouter>
      <Route path="*" component={PasswordResetPage} />
    </MemoryRouter>
  ));
  await password("New password").fill("long enough");
  await password("Confirm password").fill("long enough");
  await userEvent.keyboard("{Enter}");
  const again = page.getByRole("button", { name: "Sign out other devices" });
  await expect.element(again).toBeVisible();
  isDown = false;
  await again.click();
  await vi.waitFor(() => expect(asked).toHaveLength(4));
  const signOut = "POST /backend/auth/sign-out";
  expect(asked).toEqual(["POST /backend/auth/user", signOut, signOut, signOut]);
});

it("keeps answers in the person's own words beside the choice", () => {
  const record = onboardingRecord({ role: "other", teamSize: "1" }, { role: "  Motion   lead " }, "now");
  const expected = { role: "other", roleOther: "Motion lead", teamSize: "1", version: 2, completedAt: "now" };
  expect(record).toEqual(expected);
  const user = userOf("ada");
  expect(needsOnboarding(user)).toBe(true);
  expect(needsOnboarding({ ...user, is_anonymous: true })).toBe(false);
  expect(needsOnboarding({ ...user, user_metadata: { velk_onboarding: record } })).toBe(false);
});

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
  expect(split({ full_name: "Ada King Lovelace" })).toEqual({ first: "Ada", last: "King Lovelace" });
  expect(split({ first_name: " Ada ", full_name: "B C" })).toEqual({ first: "Ada", last: "" });
});
