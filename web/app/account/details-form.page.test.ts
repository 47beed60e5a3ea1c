/*
 * Tests the public details form against a fake service, with no page drawn. `openForm` sets up the
 * service, signs the person in, creates the form in its own Solid root and waits for the first
 * read. It hands back the form, the list of save requests received, and a control with which a
 * test delays or breaks a save. The tests use different user ids because the form module remembers
 * the last person's details between openings.
 */
import { fakeService, signInHere } from "@service/session/testing";
import { createRoot } from "solid-js";
import { afterEach, expect, it, vi } from "vitest";
import { type PublicDetailsForm, usePublicDetailsForm } from "./details-form";

/**
 * Disposes the root of the form opened last. `openForm` replaces it, and a test calls it to act as
 * if the dialog were closed.
 */
let close = () => {};
afterEach(() => {
  close();
  signInHere(null);
  vi.unstubAllGlobals();
});

const EMPTY = { company: "", role: "", website_url: "", x_url: "", threads_url: "", linkedin_url: "" };

/** A service that keeps one person's details and can be told to hold a save back, or to lose it. */
async function openForm(userId: string) {
  // Made anew by each `openForm`, so a second opening starts from an account with empty details,
  // whatever an earlier one saved.
  const stored = { ...EMPTY, instagram_url: "" };
  const saves: Record<string, string>[] = [];
  // The promise is already resolved, so a save goes through at once unless a test puts a pending
  // one in its place.
  const control = { hold: Promise.resolve(), isBroken: false };
  fakeService({
    "POST /backend/data": ({ json }) => ({
      data: json.table === "account_handles" ? { handle: "ines" } : { ...stored },
    }),
    "POST /backend/rpc/save_account_public_details": async ({ json }) => {
      // Noted before the wait, so a test can tell that a save is under way while it is still held
      // back.
      saves.push(json);
      await control.hold;
      // Thrown after the request was noted but before anything is stored: the form can't tell from
      // this whether the save took effect.
      if (control.isBroken) throw new TypeError("Failed to fetch");
      stored.company = json.p_company;
      stored.instagram_url = json.p_instagram_url;
      return { data: null };
    },
  });
  signInHere(userId);
  // The form uses `onMount` and `onCleanup`, which need an owner; the root provides it and gives
  // the means to dispose of it.
  const form = createRoot((dispose) => {
    close = dispose;
    return usePublicDetailsForm(userId);
  });
  await vi.waitUntil(() => form.state.saved && !form.state.busy);
  return { form, saves, control };
}
const settled = (form: PublicDetailsForm) => vi.waitUntil(() => !form.state.busy);

it("saves one group, and keeps what is typed in the other meanwhile", async () => {
  const { form, saves, control } = await openForm("ines");
  form.set("company", "Not yet");
  form.set("instagram", "https://www.instagram.com/thelongdusk/");
  let release = () => {};
  // Must be in place before `save`, or the request would finish before the test can type into the
  // other group.
  control.hold = new Promise((go) => (release = go));
  form.save("links");
  await vi.waitUntil(() => saves.length > 0);
  form.set("company", "Nordlys");
  release();
  await settled(form);
  // The rest may have been changed on another device since it was read.
  expect(saves).toEqual([{ p_instagram_url: "https://instagram.com/thelongdusk" }]);
  // The company was typed during the save and not sent, so it stays. The Instagram text is still
  // what was sent, so the stored form takes its place.
  expect(form.state.draft).toMatchObject({ company: "Nordlys", instagram: "thelongdusk" });
  expect([form.isDirty("links"), form.isDirty("identity")]).toEqual([false, true]);
});

it("has what was typed there again when the dialog was closed", async () => {
  const { form } = await openForm("noa");
  form.set("company", "Nordlys");
  close();
  const { form: next, saves } = await openForm("noa");
  expect(next.state.draft?.company).toBe("Nordlys");
  next.save("identity");
  await settled(next);
  expect([saves, next.isDirty("identity")]).toEqual([[{ p_company: "Nordlys" }], false]);
  close();
  const { form: last } = await openForm("noa");
  // This third service has an empty company, so "Nordlys" could come back only from text still
  // kept as unsaved.
  expect(last.state.draft?.company).toBe("");
});

it("locks the fields after a save of which nobody knows, until they were read again", async () => {
  const { form, saves, control } = await openForm("lea");
  control.isBroken = true;
  form.set("company", "Nordlys");
  form.save("identity");
  await settled(form);
  expect(form.state.error).toContain("Reload to check what was saved");
  // The second save is turned away because a reload is due, so the count of requests stays at 1.
  form.save("identity");
  expect([saves.length, form.isLocked()]).toEqual([1, true]);
  form.reload();
  await settled(form);
  // The reload finds an empty company, yet the text in the field survives as an unsaved change.
  expect([form.isLocked(), form.state.draft?.company]).toEqual([false, "Nordlys"]);
});

it("sends nothing that can't be right", async () => {
  const { form, saves } = await openForm("mia");
  for (const [key, text, problem] of [
    ["websiteUrl", "javascript:alert(1)", "Enter a website like"],
    ["username", "a", "at least 3"],
    ["username", "admin", "reserved"],
  ] as const) {
    form.set(key, text);
    form.save("identity");
    await settled(form);
    expect(form.state.error).toContain(problem);
    expect(form.isLocked()).toBe(false);
  }
  // A space counts as no name. `save` notices this before it starts any work, so there is nothing
  // to wait for.
  form.set("username", " ");
  form.save("identity");
  expect([form.state.handleMissing, saves.length]).toEqual([true, 0]);
});
