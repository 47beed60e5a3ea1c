import type { EntityRecord } from "@engine/store";
import { expect, it } from "vitest";
import { mergeEntityRecords } from "./layers";

const record = (id: string, parentId: string | null, properties: object): EntityRecord => ({
  id,
  placement: { parentId, orderKey: id },
  hasIndex: true,
  properties: { ...properties },
});
const records = (...all: EntityRecord[]) => new Map(all.map((one) => [one.id, one]));

it("leaves a layer where its new group has it when the other side moved it meanwhile", () => {
  const before = records(record("box", null, { Position: { x: 100 }, Color: 1 }));
  const moved = records(record("box", null, { Position: { x: 140 }, Color: 2 }));
  const group = record("group", null, { Position: { x: 100 } });
  const grouped = records(group, record("box", "group", { Position: { x: 0 }, Color: 1 }));
  for (const sides of [[moved, grouped] as const, [grouped, moved] as const]) {
    const box = mergeEntityRecords(before, ...sides).get("box");
    expect(box).toEqual(record("box", "group", { Position: { x: 0 }, Color: 2 }));
  }
});
