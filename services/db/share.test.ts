import { expect, it } from "vitest";
import { inNameOf } from "../server";
import { startTestService } from "../testing";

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
