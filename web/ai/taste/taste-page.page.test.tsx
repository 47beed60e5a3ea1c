/*
 * Drives the taste page in a browser while the service's routes are faked, and checks both what
 * the page shows and what reaches the service. Each test signs in, sets up its routes and only
 * then opens the page, because the page asks for the role and the items as it mounts. The route
 * handlers read plain variables of their test, so changing one of these changes the next answer
 * without faking the service again.
 */
import "@ui/theme/theme.css";
import type { TasteItem } from "@contracts/taste";
import { currentUser } from "@service/session";
import { answer, fakeService, signInHere } from "@service/session/testing";
import { AuthContext, type AuthContextValue } from "@ui/controls";
import { Toaster } from "@ui/kit";
import { show } from "@ui/kit/testing";
import { ThemePreferenceProvider } from "@ui/theme";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { saveTasteItemFields, setTasteItemsStatus, tasteItems } from "./items";
import { TastePage } from "./taste-page";

/**
 * Kept outside the tests so that the clean-up can take the page down even when an expectation has
 * thrown halfway.
 */
let shown: ReturnType<typeof open> | undefined;
afterEach(() => {
  shown?.dispose();
  // The session outlives a page, so the user is signed out here, or the next test would begin with
  // this one's.
  signInHere(null);
  vi.unstubAllGlobals();
});

/**
 * The context gets the `currentUser` accessor itself, so the page follows signing in and out. The
 * cast is needed because the context's other members are left out. The toaster is mounted beside
 * the page to give messages a place to appear.
 */
function open() {
  const root = show(() => (
    <ThemePreferenceProvider>
      <AuthContext.Provider value={{ user: currentUser } as AuthContextValue}>
        <TastePage onLeave={() => {}} />
        <Toaster />
      </AuthContext.Provider>
    </ThemePreferenceProvider>
  ));
  // The page takes the full height of its parent and scrolls inside itself, so the root needs a
  // definite height.
  root.style.cssText = "position: fixed; inset: 0; height: 700px";
  return root;
}

/**
 * `data:,` is an empty address that needs no network. `measures.file` is the id with `.png`, the
 * name by which the tiles are looked for, and the pending status is what puts all three under
 * Review.
 */
const item = (id: string) =>
  ({
    ...{ id, kind: "image", url: "data:,", thumb_url: "data:,", width: 100, height: 100, duration_ms: null },
    ...{ status: "pending", tags: [], why: "", phash: null, measures: { file: `${id}.png` } },
  }) as unknown as TasteItem;

test("an administrator judges references by keys; what isn't saved is as before", async () => {
  signInHere("ada");
  let isAdmin = false;
  let isDown = false;
  const [judged, removed]: [unknown[], unknown[]] = [[], []];
  fakeService({
    "POST /backend/rpc/is_admin": () => ({ data: isAdmin }),
    "GET /v1/taste/items": () => ["ref-aaaaaa", "ref-bbbbbb", "ref-cccccc"].map(item),
    "POST /v1/taste/items": () => ({ errors: [] }),
    "POST /v1/taste/remove": ({ json }) => removed.push((json as { ids: string[] }).ids),
    "POST /v1/taste/status": ({ json }) => (isDown ? answer(500, { error: "down" }) : judged.push(json)),
  });
  shown = open();
  await expect.element(page.getByText("The taste library is for Velk staff.")).toBeVisible();
  // The role is asked for when the page mounts, not again when `isAdmin` changes, so the page has
  // to be closed and opened anew.
  shown.dispose();

  isAdmin = true;
  shown = open();
  await page.getByRole("tab", { name: "References" }).click();
  await page.getByRole("button", { name: "Review 3" }).click();
  const tile = (name: string) => page.getByRole("button", { name: `ref-${name}.png` });
  await tile("aaaaaa").click();
  // Approving takes the first tile out of Review, and the selection goes on to the next, so a
  // series can be judged without the mouse.
  await userEvent.keyboard("a");
  await expect.element(page.getByRole("button", { name: "Review 2" })).toBeVisible();
  await expect.element(tile("bbbbbb")).toHaveAttribute("aria-pressed", "true");
  expect(judged).toEqual([{ ids: ["ref-aaaaaa"], status: "approved" }]);

  // The rejection is deliberately not awaited before the other field is saved, so that both are
  // under way on one reference. When the rejection fails, only the status may go back to pending;
  // restoring the whole item would lose "Calm".
  isDown = true;
  const rejecting = setTasteItemsStatus(["ref-bbbbbb"], "rejected");
  await saveTasteItemFields("ref-bbbbbb", { why: "Calm" });
  await rejecting;
  await expect.element(page.getByText("Couldn’t reject")).toBeVisible();
  await expect.element(page.getByRole("button", { name: "Review 2" })).toBeVisible();
  expect(tasteItems().find(({ id }) => id === "ref-bbbbbb")).toMatchObject({
    status: "pending",
    why: "Calm",
  });

  // Select all takes in just what the wall shows: the two still in Review, not the approved one.
  // Delete asks first, and after Cancel all three are still there.
  await tile("bbbbbb").click();
  await userEvent.keyboard("{Control>}a{/Control}{Delete}");
  await page.getByRole("button", { name: "Cancel" }).click();
  expect(tasteItems()).toHaveLength(3);
  // The selection has survived the cancelled dialog, so Delete alone is enough. Both ids then go
  // out in a single request, which leaves 3 − 2 = 1.
  await userEvent.keyboard("{Delete}");
  await page.getByRole("alertdialog").getByRole("button", { name: "Remove" }).click();
  await expect.poll(() => tasteItems().length).toBe(1);
  expect(removed).toEqual([["ref-bbbbbb", "ref-cccccc"]]);
});

test("what an administrator writes in a guide stays while they look at something else", async () => {
  signInHere("ada");
  fakeService({
    "POST /backend/rpc/is_admin": () => ({ data: true }),
    "GET /v1/taste/items": () => [],
    "GET /v1/taste/guides": () => ({ version: 0, updatedAt: null, topics: {}, checks: "" }),
  });
  shown = open();
  await page.getByRole("tab", { name: "Guides" }).click();
  await page.getByRole("button", { name: "Edit" }).click();
  await page.getByRole("textbox", { name: "Troubleshooting" }).fill("- Ask a colleague");
  // The field is left in two ways, for another topic and then for another tab, and the text must
  // outlast both without having been saved.
  await page.getByRole("button", { name: "Basics" }).click();
  await page.getByRole("tab", { name: "Log" }).click();
  await page.getByRole("tab", { name: "Guides" }).click();
  await page.getByRole("button", { name: "Troubleshooting" }).click();
  await expect
    .element(page.getByRole("textbox", { name: "Troubleshooting" }))
    .toHaveValue("- Ask a colleague");
  await page.getByRole("button", { name: "Cancel" }).click();
  await expect.element(page.getByRole("button", { name: "Edit" })).toBeVisible();
});

test("an administrator's text replaces nothing that somebody else has written meanwhile", async () => {
  signInHere("ada");
  const text = (body: string) => ({ title: "Any", body });
  // The fake service hands out this very object, so what is assigned to it later is what the next
  // reading answers.
  const written = { version: 1, updatedAt: null, checks: "", topics: { basics: text("- Old basics") } };
  const saved: unknown[] = [];
  fakeService({
    "POST /backend/rpc/is_admin": () => ({ data: true }),
    "GET /v1/taste/items": () => [],
    "GET /v1/taste/guides": () => written,
    "PUT /v1/taste/guides": ({ json }) => {
      saved.push(json);
      return { version: written.version + 1 };
    },
  });
  shown = open();
  await page.getByRole("tab", { name: "Guides" }).click();
  await page.getByRole("button", { name: "Basics" }).click();
  await page.getByRole("button", { name: "Edit" }).click();
  await page.getByRole("textbox").fill("- Mine");

  // Stands for another administrator's saving: the version goes from 1 to 2, the open topic
  // changes, and a topic is added that the editor has not seen.
  Object.assign(written, { version: 2, topics: { basics: text("- Theirs"), media: text("- Media") } });
  await page.getByRole("button", { name: "Save" }).click();
  await expect.element(page.getByText("Somebody else has changed this text")).toBeVisible();
  // The first press sends no PUT at all; it shows the message and keeps the draft in the field.
  expect(saved).toEqual([]);
  await expect.element(page.getByRole("textbox")).toHaveValue("- Mine");
  await page.getByRole("button", { name: "Save" }).click();
  await expect.element(page.getByRole("button", { name: "Edit" })).toBeVisible();
  // The second press, made with the message in view, does replace the text. It is sent on top of
  // version 2 and carries the other's new `media` topic along, so only `basics` is overwritten.
  expect(saved).toMatchObject([
    { version: 2, topics: { basics: { body: "- Mine" }, media: text("- Media") } },
  ]);
});
