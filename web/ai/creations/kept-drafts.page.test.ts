import { expect, it, vi } from "vitest";
import { createReferenceFromFile, defaultGenerationDraft } from "./drafts";
import * as firstTab from "./kept-drafts";
// @ts-expect-error The same program in a page of its own.
import * as otherPage from "./kept-drafts.ts?second";

const { keepDrafts, keepPictures, readAttachments, readDrafts } = firstTab;
const secondTab: typeof firstTab = otherPage;

const drafts = (prompt: string): firstTab.Drafts => ({
  image: { ...defaultGenerationDraft("image"), prompt },
  video: defaultGenerationDraft("video"),
});
const session = () => Object.entries(sessionStorage);
/** Another tab of the same person: it shares all but what a tab has of its own. */
function goToTab(own: [string, string][] = []): void {
  sessionStorage.clear();
  for (const [name, value] of own) sessionStorage.setItem(name, value);
}
/** Tests in other pages keep files of their own people there. */
const ada = crypto.randomUUID();
const keptFiles = async () =>
  (await (await caches.open("velk-production-references")).keys()).filter(({ url }) => url.includes(ada));

it("keeps what each tab was writing, whatever happens in another", async () => {
  const images = [createReferenceFromFile(new File(["a photo"], "harbour.png", { type: "image/png" }))];
  keepDrafts(ada, drafts("A harbour at dusk"), { images });
  keepPictures(ada, { images });
  await vi.waitUntil(async () => (await keptFiles()).length === 1);
  const first = session();

  // "More variants" in a tab that was open before there was anything to go on with.
  goToTab();
  secondTab.keepDrafts(ada, drafts(""), {});
  secondTab.keepPictures(ada, {});
  const second = session();
  goToTab();
  expect(readDrafts(ada)?.image.prompt).toBe("A harbour at dusk");
  expect((await readAttachments(ada))?.images).toMatchObject([{ name: "harbour.png" }]);

  goToTab(second);
  keepDrafts(ada, drafts("A lighthouse"), {});
  goToTab(first);
  expect(readDrafts(ada)?.image.prompt).toBe("A harbour at dusk");
  const [kept] = (await readAttachments(ada))!.images!;
  expect(await kept!.file!.text()).toBe("a photo");

  // Emptied on purpose, it is empty also for tabs to come.
  keepDrafts(ada, drafts("A harbour"), {});
  keepDrafts(ada, drafts(""), {});
  goToTab();
  expect(readDrafts(ada)?.image.prompt).toBe("");
});
