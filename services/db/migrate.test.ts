import { rmSync } from "node:fs";
import { expect, it } from "vitest";
import type { Area } from "../server";
import { makeDataFolder } from "../testing";
import { openEmbedded } from "./embedded";
import { migrate } from "./migrate";

it("leaves a database alone that a newer version has changed", async () => {
  const folder = await makeDataFolder();
  const db = await openEmbedded(folder);
  const migrations = ["create table a ()", "create table b ()"];
  const areas = (count: number): Area[] => [
    { name: "a", routes: [], migrations: migrations.slice(0, count) },
  ];
  await migrate(db, areas(1));
  await migrate(db, areas(2));
  await expect(migrate(db, areas(1))).rejects.toThrow("A newer version of Velk");
  await db.close();
  rmSync(folder, { recursive: true });
});
