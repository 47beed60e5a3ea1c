/**
 * The innermost loop of a search for like sound. Scripts compute with one number at a time, and browsers check each of
 * their reads, so this is a small WebAssembly program for the processor's wide registers, put together here. It adds up
 * in the order in which a script would, which gives the same sums to the last bit.
 */

/** So many sums are made in one pass. Each register holds two of them. */
export const PLACES_AT_ONCE = 16;
const REGISTERS = PLACES_AT_ONCE / 2;
/** Two megabytes: room for fifteen channels of 768 kHz. */
const MEMORY_PAGES = 32;

const [INTEGER, WIDE] = [0x7f, 0x7b];
const [wanted, wantedEnd, offered, sums, value] = [0, 1, 2, 3, 4];
const sum = (register: number) => value + 1 + register;

const get = (local: number) => [0x20, local];
const set = (local: number) => [0x21, local];
const load = (offset: number) => [0xfd, 0x00, 3, offset];
const loadTwice = [0xfd, 0x0a, 3, 0];
const store = (offset: number) => [0xfd, 0x0b, 3, offset];
const add = [0xfd, 0xf0, 1];
const multiply = [0xfd, 0xf2, 1];
const toNextSample = (local: number) => [...get(local), 0x41, 8, 0x6a, ...set(local)];
const forEachRegister = (step: (register: number) => number[]) =>
  Array.from({ length: REGISTERS }, (_, register) => step(register)).flat();

const program = [
  ...[1, REGISTERS + 1, WIDE],
  ...forEachRegister((i) => [...get(sums), ...load(16 * i), ...set(sum(i))]),
  ...[0x03, 0x40],
  ...[...get(wanted), ...loadTwice, ...set(value)],
  ...forEachRegister((i) => [
    ...[...get(value), ...get(offered), ...load(16 * i), ...multiply],
    ...[...get(sum(i)), ...add, ...set(sum(i))],
  ]),
  ...[...toNextSample(wanted), ...toNextSample(offered)],
  ...[...get(wanted), ...get(wantedEnd), 0x47, 0x0d, 0, 0x0b],
  ...forEachRegister((i) => [...get(sums), ...get(sum(i)), ...store(16 * i)]),
  0x0b,
];

/** The bytes with their number before them. */
const counted = (bytes: readonly number[]) =>
  bytes.length < 128 ? [bytes.length, ...bytes] : [(bytes.length & 127) | 128, bytes.length >> 7, ...bytes];
const named = (name: string) => counted([...name].map((letter) => letter.charCodeAt(0)));
const section = (id: number, ...bytes: number[]) => [id, ...counted(bytes)];

const file = Uint8Array.from([
  ...[0, 0x61, 0x73, 0x6d, 1, 0, 0, 0],
  ...section(1, 1, 0x60, 4, INTEGER, INTEGER, INTEGER, INTEGER, 0),
  ...section(3, 1, 0),
  ...section(5, 1, 0, MEMORY_PAGES),
  ...section(7, 2, ...named("memory"), 2, 0, ...named("addProducts"), 0, 0),
  ...section(10, 1, ...counted(program)),
]);

interface Exports {
  /** What `addProducts` reads and writes; all its arguments are places in here. */
  memory: WebAssembly.Memory;
  /** Adds to each sum the products of all wanted samples and those offered from its place on. */
  addProducts(wanted: number, wantedEnd: number, offered: number, sums: number): void;
}

export const { memory, addProducts } = new WebAssembly.Instance(new WebAssembly.Module(file))
  .exports as unknown as Exports;
