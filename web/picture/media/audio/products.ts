import {
  advance,
  createWideProgram,
  get,
  load,
  repeatUntil,
  set,
  store,
  wide,
} from "@ground/basics/wide-program";

/** So many sums are made in one pass. Each register holds two of them. */
export const PLACES_AT_ONCE = 16;
const REGISTERS = PLACES_AT_ONCE / 2;
/** Two megabytes: room for fifteen channels of 768 kHz. */
const MEMORY_PAGES = 32;

const [wanted, wantedEnd, offered, sums, value] = [0, 1, 2, 3, 4];
const sum = (register: number) => value + 1 + register;
const [add, multiply] = [wide(0xf0), wide(0xf2)];
const LOAD_TWICE = 0x0a;
const forEachRegister = (step: (register: number) => readonly number[]) =>
  Array.from({ length: REGISTERS }, (_, register) => step(register)).flat();

const code = [
  ...forEachRegister((i) => set(sum(i), load(sums, 16 * i))),
  ...repeatUntil(
    wanted,
    wantedEnd,
    set(value, load(wanted, 0, LOAD_TWICE)),
    forEachRegister((i) => set(sum(i), add(get(sum(i)), multiply(get(value), load(offered, 16 * i))))),
    advance(wanted, 8),
    advance(offered, 8),
  ),
  ...forEachRegister((i) => store(sums, 16 * i, get(sum(i)))),
];

function addInScript({ buffer }: WebAssembly.Memory, ...places: number[]): void {
  const numbers = new Float64Array(buffer);
  let [wanted = 0, wantedEnd = 0, offered = 0, sums = 0] = places.map((place) => place / 8);
  for (; wanted < wantedEnd; wanted++, offered++) {
    const value = numbers[wanted]!;
    for (let at = 0; at < PLACES_AT_ONCE; at++) numbers[sums + at]! += value * numbers[offered + at]!;
  }
}

const program = createWideProgram(4, REGISTERS + 1, MEMORY_PAGES, code, addInScript);

export const { memory } = program;
/**
 * The innermost loop of a search for like sound: adds to each sum the products of all wanted samples and those offered
 * from its place on. It adds up in the order in which a script would, which gives the same sums to the last bit.
 */
export const addProducts: (wanted: number, wantedEnd: number, offered: number, sums: number) => void =
  program.run;
