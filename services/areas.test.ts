import type { Endpoint } from "@contracts/endpoint";
import { expect, it } from "vitest";
import { areas } from "./areas";

const CONTRACTS = import.meta.glob<Record<string, Partial<Endpoint> | undefined>>(
  ["../packages/integration/src/contracts/*.ts", "!**/*.test.ts"],
  { eager: true },
);

/** What only services have that can tell what a text means, or what a film shows. */
const ELSEWHERE = ["POST /v1/analyses", "POST /backend/rpc/search_images_hybrid"];

it("answers every question that the contracts let pages ask", () => {
  const names = Object.values(CONTRACTS).flatMap((file) => Object.values(file).map((value) => value?.name));
  const asked = names.filter((name) => name && /^[A-Z]+ \//.test(name));
  const answered = areas.flatMap(({ routes }) => routes.map(({ name }) => name));
  expect(asked.filter((name) => !answered.includes(name!))).toEqual(ELSEWHERE);
});
