import { expect, it } from "vitest";
import { inNameOf } from "../server";
import { Turns } from "../server/turns";
import { startTestService } from "../testing";
import { shareOut } from "./share";

it("hears others while somebody keeps the embedded database busy", async () => {
  const velk = await startTestService({ VELK_ORIGIN: "https://velk.example" });
  try {
    const { db } = await velk.service.wake();
    let done = 0;
    const many = Array.from({ length: 20 }, () =>
      inNameOf("mallory", async () => {
        await db.query("select sum(sqrt(n)) from generate_series(1, 50000) as n");
        done++;
      }),
    );
    await new Promise((heard) => setTimeout(heard));
    await inNameOf("ada", () => db.query("select 1"));
    expect(done).toBeLessThan(10);
    await Promise.all(many);
  } finally {
    await velk.close();
  }
});

it("counts only what somebody has it do, not how long they wait for others", async () => {
  const share = shareOut(new Turns({ atOnce: 1 }), 50);
  const long = () => new Promise<void>((done) => setTimeout(done, 100));
  const short = async () => {};
  await Promise.all([share("mallory", long), share("ada", short)]);
  const order: string[] = [];
  const ask = (name: string) => share(name, short).then(() => order.push(name));
  await Promise.all([ask("mallory"), ask("ada")]);
  expect(order).toEqual(["ada", "mallory"]);
});
