/*
 * Checks three-way merging with settleComponent, which takes the state before, the preferred side
 * and the other side, and must keep edits from both.
 */
import { takeEntriesApart } from "@document/world/rows";
import { expect, test } from "vitest";
import { settleComponent } from ".";

test("two people replace different pictures of a template", () => {
  const before = takeEntriesApart({ gap: 8, images: ["a", "b"] });
  const withImages = (...images: string[]) => ({
    family: "carousel",
    params: takeEntriesApart({ gap: 8, images }, before),
  });
  const settled = settleComponent(
    "Template",
    { family: "carousel", params: before },
    withImages("mine", "b"),
    withImages("a", "theirs"),
  );
  expect(settled).toEqual(withImages("mine", "theirs"));
});

test("two people add, change and delete guides of one frame", () => {
  const guide = (id: string, size = 60) => ({ id, type: "grid", size });
  // "gone" is untouched on one side and missing on the other, so it goes. "changed" went from 60
  // to 80 here, which outweighs its removal there.
  const settled = settleComponent(
    "LayoutGuides",
    { entries: [guide("kept"), guide("gone"), guide("changed")] },
    { entries: [guide("kept"), guide("gone"), guide("changed", 80), guide("mine")] },
    { entries: [guide("kept", 90), guide("theirs")] },
  );
  expect(settled).toEqual({
    entries: [guide("kept", 90), guide("changed", 80), guide("mine"), guide("theirs")],
  });
  // Colors of equal length merge by place: 1 becomes 7 on one side, 2 becomes 8 on the other.
  const colors = (...list: number[]) => ({ type: 1, colors: list });
  expect(settleComponent("Caption", colors(1, 2), colors(7, 2), colors(1, 8))).toEqual(colors(7, 8));
});
