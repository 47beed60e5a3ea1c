/*
 * Keeps a draft, a file and a preference for each of two random ids, removes the first person and
 * checks that the second's are still there. The thumbnails belong to nobody in particular and are
 * expected to go as well.
 */
import { createPreferenceList, givePreferencesTo } from "@ground/settings";
import { expect, test } from "vitest";
import { forgetPerson } from "./forget-person";

const [ada, ben] = [crypto.randomUUID(), crypto.randomUUID()];
const FILES = "velk-production-references";

test("nothing of a deleted account stays on this device, and all of others' does", async () => {
  const saved = createPreferenceList<string>("forgetTest", { isEntry: (value) => typeof value === "string" });
  for (const owner of [ada, ben]) {
    localStorage.setItem(`velk:production:draft:v1:${owner}`, "a red fox");
    await (await caches.open(FILES)).put(`/kept-references/${owner}/1`, new Response("photo"));
    givePreferencesTo(owner);
    saved.put(`of ${owner}`);
  }
  await (await caches.open("velk-production-thumbnails-v1")).put("/small", new Response("picture"));
  givePreferencesTo(null);

  await forgetPerson(ada);
  // The whole storage as text, so that the id is found in names and in values alike.
  expect(JSON.stringify(localStorage)).not.toContain(ada);
  expect(JSON.stringify(localStorage)).toContain(`of ${ben}`);
  expect(localStorage.getItem(`velk:production:draft:v1:${ben}`)).toBe("a red fox");
  const isKept = async (owner: string) =>
    !!(await (await caches.open(FILES)).match(`/kept-references/${owner}/1`));
  expect([await isKept(ada), await isKept(ben)]).toEqual([false, true]);
  // Its address bears no id, so it can't be told whose picture it is: the thumbnails go for
  // everybody.
  expect(await caches.match("/small")).toBeUndefined();
});
