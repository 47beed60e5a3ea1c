/*
 * Checks that settling two versions of a component against their common base keeps both changes
 * when each replaced a different entry of images.
 */
import { expect, test } from "vitest";
import { settleComponent } from ".";

test("two people replace different pictures of a template", () => {
  const template = (...ids: string[]) => ({
    family: "carousel",
    params: { gap: 8 },
    images: ids.map((assetId) => ({ assetId })),
  });
  const settled = settleComponent(
    "Template",
    template("a", "b"),
    template("mine", "b"),
    template("a", "theirs"),
  );
  expect(settled).toEqual(template("mine", "theirs"));
});
