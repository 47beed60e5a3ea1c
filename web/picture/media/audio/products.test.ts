/*
 * Compares `addProducts` with a plain loop over the same numbers in the module's own memory,
 * loading the module afresh for each run, once with the first `WebAssembly.validate` answering
 * false.
 */
import { expect, test, vi } from "vitest";

test.each(["with", "without"])("%s wide registers the sums are those of a plain loop", async (registers) => {
  vi.resetModules();
  if (registers === "without") vi.spyOn(WebAssembly, "validate").mockReturnValueOnce(false);
  const { addProducts, memory, PLACES_AT_ONCE } = await import("./products");
  const LENGTH = 300;
  const sums = new Float64Array(memory.buffer, 0, PLACES_AT_ONCE).fill(0.1);
  const wanted = new Float64Array(memory.buffer, sums.byteLength, LENGTH);
  const offered = new Float64Array(memory.buffer, 8192, LENGTH + PLACES_AT_ONCE);
  for (const [at] of wanted.entries()) wanted[at] = Math.sin(at * at);
  for (const [at] of offered.entries()) offered[at] = Math.cos(at ** 3) / (at + 1);
  const plain = Array.from(sums, (sum, place) => {
    for (let k = 0; k < LENGTH; k++) sum += wanted[k]! * offered[place + k]!;
    return sum;
  });
  // The sums are overwritten in place, so `plain` has to be worked out from their starting 0.1
  // before this call.
  addProducts(wanted.byteOffset, wanted.byteOffset + wanted.byteLength, offered.byteOffset, 0);
  expect([...sums]).toEqual(plain);
});
