import { rmSync } from "node:fs";
import { expect, it, onTestFinished } from "vitest";
import { makeDataFolder } from "../testing";
import { openEmbedded } from "./embedded";

it("answers a statement that it knows as it did the first time, whatever happened meanwhile", async () => {
  const folder = await makeDataFolder();
  const db = await openEmbedded(folder);
  onTestFinished(async () => {
    await db.close();
    rmSync(folder, { recursive: true });
  });
  await db.run("create table films (name text primary key)");
  const add = (name: string | null) => db.query("insert into films (name) values ($1)", [name]);
  const all = () => db.query("select * from films order by name");
  await add("Züge");
  expect(await all()).toEqual([{ name: "Züge" }]);

  // A mistake, in the text or in a value, is that of one query.
  for (const _ of [1, 2]) {
    await expect(db.query("select nothing from films")).rejects.toThrow("nothing");
    await expect(add("Züge")).rejects.toThrow("duplicate");
  }
  const spoilt = db.transaction(async (within) => {
    await within.query("insert into films (name) values ($1)", ["Gone"]);
    await within.query("select 1 / $1::int as one", [0]);
  });
  await expect(spoilt).rejects.toThrow("zero");
  // Nor is one kept that goes on after a mistake.
  const deaf = db.transaction(async (within) => {
    await within.query("select 1 / $1::int as one", [0]).catch(() => {});
  });
  await expect(deaf).rejects.toThrow("failed");
  // Nor what is still on its way when it ends.
  const left = db.transaction(async (within) => {
    within.query("insert into films values ($1) returning name", ["Late"]).catch(() => {});
    throw new Error("left");
  });
  await expect(left).rejects.toThrow("left");
  await add("Boats");

  // More texts than are kept, so that the first ones are read anew.
  for (let at = 0; at < 320; at++)
    expect(await db.query(`select $1::int + ${at} as sum`, [1])).toEqual([{ sum: at + 1 }]);
  expect(await all()).toEqual([{ name: "Boats" }, { name: "Züge" }]);

  await db.run("alter table films add column year int default 2027");
  expect(await all()).toEqual([
    { name: "Boats", year: 2027 },
    { name: "Züge", year: 2027 },
  ]);
});
