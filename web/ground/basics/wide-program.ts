/**
 * Puts small WebAssembly programs together that compute with the processor's wide registers, which scripts can't.
 * Only what they need is here: whole numbers up to 63, addresses, and one loop.
 */
export type Code = readonly number[];

const [ADDRESS, WIDE] = [0x7f, 0x7b];

export const get = (local: number): Code => [0x20, local];
export const set = (local: number, value: Code): Code => [...value, 0x21, local];
export const whole = (number: number): Code => [0x41, number];
/** The same bytes each time. */
export const constant = ({ buffer }: Int16Array | Int32Array): Code => [
  0xfd,
  0x0c,
  ...new Uint8Array(buffer),
];

const numberCode = (number: number): number[] =>
  number < 128 ? [number] : [(number & 127) | 128, ...numberCode(number >> 7)];

/** An operation by its number among the wide ones. */
export const wide =
  (operation: number) =>
  (...values: Code[]): Code => [...values.flat(), 0xfd, ...numberCode(operation)];

/** Reads from so many bytes after an address, or writes there. */
export const load = (address: number, offset = 0, operation = 0x00): Code => [
  ...get(address),
  ...[0xfd, operation, 0, offset],
];
export const store = (address: number, offset: number, value: Code): Code => [
  ...[...get(address), ...value],
  ...[0xfd, 0x0b, 0, offset],
];

export const advance = (address: number, bytes: number): Code =>
  set(address, [...get(address), ...whole(bytes), 0x6a]);

/** Runs the steps once, and again while the address lies before the end. */
export const repeatUntil = (address: number, end: number, ...steps: Code[]): Code => [
  ...[0x03, 0x40, ...steps.flat()],
  ...[...get(address), ...get(end), 0x49, 0x0d, 0, 0x0b],
];

/** The bytes with their number before them. */
const counted = (bytes: Code) => [...numberCode(bytes.length), ...bytes];
const named = (name: string) => counted([...name].map((letter) => letter.charCodeAt(0)));
const section = (id: number, ...bytes: number[]) => [id, ...counted(bytes)];

export interface WideProgram {
  /** What it reads and writes; all its arguments are places in here. */
  memory: WebAssembly.Memory;
  run(...places: number[]): void;
}

/**
 * Its locals are the given places, then the registers. It works in the memory of another one, or in its own, which begins
 * with so many pages of 64 kB. Old processors, and those that some virtual machines imitate, have no wide registers: there a
 * script does the same.
 */
export function createWideProgram(
  places: number,
  registers: number,
  room: number | WebAssembly.Memory,
  code: Code,
  script: (memory: WebAssembly.Memory, ...places: number[]) => void,
): WideProgram {
  const memory = typeof room === "number" ? new WebAssembly.Memory({ initial: room }) : room;
  const file = Uint8Array.from([
    ...[0, 0x61, 0x73, 0x6d, 1, 0, 0, 0],
    ...section(1, 1, 0x60, ...counted(Array(places).fill(ADDRESS)), 0),
    ...section(2, 1, ...named("given"), ...named("memory"), 2, 0, 1),
    ...section(3, 1, 0),
    ...section(7, 1, ...named("run"), 0, 0),
    ...section(10, 1, ...counted([1, registers, WIDE, ...code, 0x0b])),
  ]);
  if (!WebAssembly.validate(file)) return { memory, run: (...places) => script(memory, ...places) };
  const { exports } = new WebAssembly.Instance(new WebAssembly.Module(file), { given: { memory } });
  return { memory, run: exports.run as WideProgram["run"] };
}
