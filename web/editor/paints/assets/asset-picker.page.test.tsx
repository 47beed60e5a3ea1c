import "@ui/theme/theme.css";
import { type AssetRecord, markAssetsChanged } from "@document/sources";
import { createTestWorld } from "@document/world/core/testing";
import { DocumentContext } from "@ui/controls";
import { middleOf, mouse, show } from "@ui/kit/testing";
import { expect, test, vi } from "vitest";
import { ProjectAssetPicker } from "./asset-picker";

test("several assets are picked by click, range and lasso", async () => {
  const world = createTestWorld();
  for (const [id, type] of [
    ["a", "IMAGE"],
    ["b", "VIDEO"],
    ["sound", "AUDIO"],
    ["c", "IMAGE"],
    ["d", "IMAGE"],
  ] as const) {
    world.assets.set(id, { id, type, name: id, mimeType: "", duration: 65 } as AssetRecord);
  }
  markAssetsChanged(world);
  const onCommit = vi.fn();
  const root = show(() => (
    <DocumentContext.Provider value={() => world}>
      <div style={{ width: "240px" }}>
        <ProjectAssetPicker multi onCommit={onCommit} />
      </div>
    </DocumentContext.Provider>
  ));
  const tiles = () => [...root.querySelectorAll<HTMLElement>("[data-asset-id]")];
  const chosen = () => tiles().flatMap((tile) => (tile.ariaPressed === "true" ? [tile.dataset.assetId] : []));
  const add = () => [...root.querySelectorAll("button")].at(-1)!;
  expect(tiles().map((tile) => tile.textContent)).toEqual(["a", "1:05b", "c", "d"]);
  expect(add().disabled).toBe(true);

  await mouse.click(tiles()[3]!);
  const first = middleOf(tiles()[1]!);
  await mouse.press(first.x, first.y, { shift: true });
  await mouse.release(first.x, first.y, { shift: true });
  expect([chosen(), add().textContent]).toEqual([["b", "c", "d"], "Add 3"]);

  // From the gap between the columns over the left one.
  const { right, top, left } = tiles()[0]!.getBoundingClientRect();
  await mouse.press(right + 4, top + 10);
  await mouse.drag(right - 10, top + 20);
  await mouse.drag(left + 10, tiles()[2]!.getBoundingClientRect().top + 10);
  expect(chosen()).toEqual(["a", "c"]);
  await mouse.release(left + 10, top + 10);
  await mouse.click(add());
  expect(onCommit.mock.calls.map(([assets]) => assets.map(({ id }: AssetRecord) => id))).toEqual([
    ["a", "c"],
  ]);
  expect([chosen(), add().textContent]).toEqual([[], "Add"]);
  root.dispose();
});
