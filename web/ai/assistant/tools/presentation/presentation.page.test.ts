/*
 * Checks how layout names are matched, then runs the presentation tools against one staged world.
 * The second test is a single story: its steps share the world and its undo history, so the
 * expected undo counts depend on every call before them.
 */
import { createStage } from "@canvas/offline/testing";
import { expect, test } from "vitest";
import { addPhoto, call } from "../testing";
import { matchLayoutName } from "./layouts";

// An alias, a slug and a loose name each find their layout, while "post" alone fits no single one
// and must give undefined.
test.each([
  ["story 9", "Instagram Story 09"],
  ["ig-four-stories", "Instagram Story 09"],
  ["Profile", "Instagram Profile 01"],
  ["post", undefined],
])("%s is the layout %s", (asked, name) => {
  expect(matchLayoutName(asked)?.name).toBe(name);
});

test("posts, stories and an account are presented in one call each, with the person's media", async () => {
  const { world } = await createStage();
  const images = [await addPhoto(world, "red"), await addPhoto(world, "lime")];
  const place = (args: Record<string, unknown>) => call(world, "place_presentation", args);
  // The short colour is refused before placing, so there must be nothing to undo.
  await expect(place({ layout: "story 9", images, ground: "#fff" })).rejects.toThrow("use hex like");
  expect(world.history.undoCount).toBe(0);
  const row = await place({ layout: "story 9", images, ground: "#ffffff", phone: "black" });
  expect(row.cards.map(({ image }: { image: string }) => image)).toEqual(images);
  expect(row.notes).toEqual([expect.stringContaining("phone ignored")]);
  // The repeated image shows that duplicates are kept and stay in order.
  const three = [...images, images[0]];
  const carousel = await place({ layout: "Instagram Post 13", images: three, name: "Work" });
  expect(carousel.post_frames.map(({ image }: { image: string }) => image)).toEqual(three);
  const profile = await place({ layout: "profile", handle: "harbour", avatar: images[0], ground: "101010" });
  const { children, fill } = await call(world, "get_frame", { frame_id: profile.frame_id });
  expect(fill).toBe("#101010");
  expect(children).toContainEqual(
    expect.objectContaining({ text: expect.objectContaining({ content: "harbour" }) }),
  );
  // Three placements make three undo steps, though each consists of several edits; the refused
  // call and `get_frame` add none.
  expect(world.history.undoCount).toBe(3);
  // A frame among the cards is still found after an undo and a redo, as are the cards themselves.
  const { frame_id } = await call(world, "create_frame", { width: 1080, height: 1920 });
  const shown = await place({ layout: "story 4", images: [frame_id] });
  const keysOf = () => [frame_id, shown.frame_id].map((frame) => world.components.Key[frame]);
  const keys = keysOf();
  // Two undos take back the placement and the frame, two redos restore them. The keys must be the
  // same again, or the card would lose its frame.
  for (const name of ["undo", "undo", "redo", "redo"]) await call(world, name);
  expect(keysOf()).toEqual(keys);
  expect(world.history.undoCount).toBe(5);
});
