/*
 * Runs the like store, the reporter and the owner editor against small services kept in local
 * variables, whose answers can fail to arrive. Each test compares what the person is shown with
 * what the service really holds. The steps within a test build on one another: drafts, failed
 * attempts and stored pictures carry over to the next step.
 */
import { createRoot } from "solid-js";
import { expect, it } from "vitest";
import { type MediaItem, MediaRequestError, OwnerRequestError, ReportRequestError } from "../../client";
import { createMediaCollection } from "../../lists/collection";
import { createLikeStore } from "./likes";
import { createMediaChangeLock } from "./lock";
import { createMediaOwnerEditor } from "./owner";
import { createMediaReporter } from "./reports";

const picture = (id: string, more = {}): MediaItem => ({
  ...{ id, mediaType: "image", title: "Chair", src: "/a", previewUrl: "/a", ownerId: "ada" },
  ...{ width: 3, height: 4, aspectRatio: 0.75, dominantColor: "#000000" },
  ...more,
});
/**
 * A TypeError without a status, as fetch gives when the network fails: the caller can't tell from
 * it whether the change was made.
 */
const lost = () => Promise.reject(new TypeError("Lost"));

/** A service with one like, whose answers can get lost before or after a change. */
function createLikes(loses: { before?: boolean; after?: boolean; read?: boolean } = {}) {
  const truth = { count: 0, liked: false };
  return {
    loses,
    truth,
    client: {
      reaction: async () => (loses.read ? lost() : { ...truth }),
      async react(_id: string, liked: boolean) {
        // Lost before leaves the truth untouched, lost after changes it first; to the caller both
        // look the same.
        if (loses.before) return lost();
        Object.assign(truth, { liked, count: Number(liked) });
        return loses.after ? lost() : { ...truth, didMutate: true };
      },
    },
  };
}

// Each row gives the losses and the state expected once the toggle is over. When the read fails
// too, the store goes back to 0 likes and marks them as not known, though the service holds 1.
it.each([
  ["comes back", {}, { count: 1, liked: true, known: true, error: "" }],
  ["is lost after the like", { after: true }, { count: 1, liked: true, known: true, error: "" }],
  [
    "is lost with the like",
    { before: true },
    { count: 0, known: true, error: "Could not update like. Your confirmed state is shown. Try again." },
  ],
  [
    "never says anything again",
    { after: true, read: true },
    { count: 0, liked: false, known: false, error: "Couldn't confirm your like." },
  ],
])("shows what the service knows of a like when the answer %s", async (_, loses, expected) => {
  const service = createLikes();
  await createRoot(async (dispose) => {
    const store = createLikeStore(service.client, createMediaChangeLock());
    const [first, second] = [store.acquire(picture("a")), store.acquire(picture("a"))];
    const other = store.acquire(picture("b"));
    await expect.poll(() => first.state().known && other.state().known).toBe(true);
    // Switched on only after both pictures were read, so that the losses hit the toggle and not
    // the first read.
    Object.assign(service.loses, loses);
    const toggled = first.toggle();
    // Both handles for picture a share one state, and the like shows before the service has
    // answered.
    expect(second.state()).toMatchObject({ count: 1, liked: true, pending: true });
    // One at a time, in all of Orvel.
    await other.toggle();
    expect(other.state().liked).toBe(false);
    await toggled;
    expect(second.state()).toMatchObject({ ...expected, pending: false });
    expect(store.busy()).toBe(false);
    dispose();
  });
});

it("keeps a report until the service has it", async () => {
  const answers = [
    () => Promise.reject(new ReportRequestError(429)),
    lost,
    async () => ({ ok: true, duplicate: false }),
  ];
  const sent: unknown[] = [];
  const report = (_id: string, body: unknown) => {
    sent.push(body);
    return answers.shift()!();
  };
  await createRoot(async (dispose) => {
    const reporter = createMediaReporter({ report }, createMediaChangeLock());
    reporter.open(picture("a"));
    reporter.choose("offensive");
    reporter.detail("Hate or slur");
    reporter.choose("spam");
    expect(reporter.state()!.detail).toBe("");
    // The third press repeats the second and takes it back, so the report sent below has no Issue
    // line.
    for (const option of ["Repeated upload", "Scam or promotion", "Scam or promotion"])
      reporter.detail(option);
    reporter.note("n".repeat(700));
    const sending = reporter.submit();
    expect(reporter.open(picture("b"))).toBe(false);
    // Hidden while it is being sent, so the refusal has to come as a notice.
    reporter.dismiss();
    await sending;
    expect(reporter.notice()).toBe("Too many reports. Wait a little before trying again. Chair");
    // Opening the same picture again keeps the draft, so the next two attempts need no new input.
    reporter.open(picture("a"));
    await reporter.submit();
    expect(reporter.state()!.error).toMatch(/^Could not confirm this report/);
    await reporter.submit();
    expect([reporter.state(), reporter.notice()]).toEqual([null, "Report sent for review. Chair"]);
    // The 700 typed characters were cut to 600; with the category line, the line break and the
    // note's prefix that makes 621, so the details aren't cut again.
    expect(sent[2]).toEqual({ reason: "spam", details: `Category: Spam\nNote: ${"n".repeat(600)}` });
    dispose();
  });
});

it("changes and deletes one's own picture, whatever answers are lost", async () => {
  let stored: MediaItem | null = picture("a");
  /** Whether a deletion gets there, though nobody hears of it. */
  let isTaken = false;
  const client = {
    async image() {
      if (!stored) throw new MediaRequestError(404);
      return stored;
    },
    async update(_id: string, words?: object) {
      // Stores the words and then loses the answer, so the editor can only learn of its success by
      // reading the picture.
      stored = { ...stored!, ...words };
      return lost();
    },
    async remove() {
      if (!stored) throw new OwnerRequestError(404);
      if (isTaken) stored = null;
      return lost();
    },
  };
  await createRoot(async (dispose) => {
    const collection = createMediaCollection([stored!]);
    const editor = createMediaOwnerEditor(client, () => "ada", collection, createMediaChangeLock());
    expect(editor.open(picture("b", { ownerId: "bo" }))).toBe(false);
    editor.open(stored!);
    editor.field("title", "t".repeat(200));
    editor.field("sourceUrl", "word");
    await editor.save();
    expect(editor.state()!.error).toBe("Use a valid link.");
    editor.field("sourceUrl", " Example.org/a ");
    // Written on another device meanwhile.
    stored = { ...stored!, description: "Oak" };
    await editor.save();
    // The description wasn't touched in the editor, so it isn't sent, and Oak survives.
    expect(stored).toMatchObject({ description: "Oak", title: "t".repeat(160) });
    expect(editor.notice()).toBe("Media updated. Chair");
    // An older copy of the picture doesn't bring the old words back.
    const told = collection.reconcile([picture("a")])[0];
    expect(told).toMatchObject({ title: "t".repeat(160), sourceUrl: "https://example.org/a" });

    editor.open(told!);
    editor.arm(true);
    await editor.remove();
    // The picture can still be read, so the deletion isn't taken as done; the editor stays armed
    // for the second try.
    expect(editor.state()!.error).toBe("Could not confirm deletion. It may have completed. Try again.");
    expect(collection.isDeleted("a")).toBe(false);
    isTaken = true;
    // The answer is lost again, but now the read gives 404, which counts as deleted.
    await editor.remove();
    expect([editor.state(), collection.isDeleted("a")]).toEqual([null, true]);
    dispose();
  });
});
