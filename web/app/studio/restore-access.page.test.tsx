import type { EditorEngine } from "@canvas/run";
import type { AssetRecord } from "@document/sources";
import { createTestWorld } from "@document/world/core/testing";
import { EngineContext } from "@ui/controls";
import { show } from "@ui/kit/testing";
import { expect, test, vi } from "vitest";
import { RestoreAccess } from "./restore-access";

/** A file that the browser has closed to the page, or not. */
function addFile(world: EditorEngine["world"], id: string, state: PermissionState) {
  const handle = {
    queryPermission: async () => state,
    requestPermission: vi.fn(async () => {
      state = "granted";
      return state;
    }),
  };
  world.assets.set(id, { id, type: "IMAGE", handle } as unknown as AssetRecord);
  return handle;
}

test("files that were closed to the page are asked for together, others are left alone", async () => {
  const world = createTestWorld();
  const closed = [addFile(world, "a", "prompt"), addFile(world, "b", "prompt")];
  const open = addFile(world, "c", "granted");
  const page = show(() => (
    <EngineContext.Provider value={{ initialized: true, world } as unknown as EditorEngine}>
      <RestoreAccess />
    </EngineContext.Provider>
  ));
  const dialog = await vi.waitUntil(() => document.querySelector("[role=dialog]"));
  expect(dialog.textContent).toContain("references 2 files");
  dialog.querySelector("button")!.click();
  await vi.waitUntil(() => !document.querySelector("[role=dialog]"));
  expect(closed.map(({ requestPermission }) => requestPermission.mock.calls.length)).toEqual([1, 1]);
  expect(open.requestPermission).not.toHaveBeenCalled();
  page.dispose();
});
