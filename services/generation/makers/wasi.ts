// What a WebAssembly program asks of its system (WASI, preview 1), as far as one needs it that reads and writes files.
// Node 20 has this, too, but damages its own memory by it: of fifty processes that spoke, one ended.

/** The only folder. Programs find it as the first number after those of the standard streams. */
const FOLDER = "/files";
const FOLDER_NUMBER = 3;

const [OK, BAD_NUMBER, NO_FILE] = [0, 8, 44];
const [KIND_OTHER, KIND_FOLDER, KIND_FILE] = [2, 3, 4];
const CREATE = 1;
const EMPTY = 8;

class Exit {
  constructor(readonly code: number) {}
}

class OpenFile {
  at = 0;
  constructor(
    private readonly files: Map<string, Uint8Array>,
    private readonly name: string,
  ) {}

  get bytes(): Uint8Array {
    return this.files.get(this.name)!;
  }

  read(into: Uint8Array): number {
    const piece = this.bytes.subarray(this.at, this.at + into.length);
    into.set(piece);
    this.at += piece.length;
    return piece.length;
  }

  write(piece: Uint8Array): void {
    const end = this.at + piece.length;
    if (end > this.bytes.length) {
      // Room for more, so that a long file isn't copied for each piece.
      const room = end > this.bytes.buffer.byteLength ? new ArrayBuffer(end * 2) : this.bytes.buffer;
      const longer = new Uint8Array(room, 0, end);
      if (room !== this.bytes.buffer) longer.set(this.bytes);
      this.files.set(this.name, longer);
    }
    this.bytes.set(piece, this.at);
    this.at = end;
  }
}

/** Runs a program to its end. It finds the files in the folder `/files`, and leaves there what it writes. */
export async function runProgram(
  program: WebAssembly.Module,
  given: readonly string[],
  files: Map<string, Uint8Array>,
): Promise<number> {
  const open = new Map<number, OpenFile>();
  let lastNumber = FOLDER_NUMBER;
  let memory: WebAssembly.Memory;
  const view = () => new DataView(memory.buffer);
  const bytesAt = (at: number, length: number) => new Uint8Array(memory.buffer, at, length);
  const setNumber = (at: number, value: number) => view().setUint32(at, value, true);
  const texts = given.map((text) => new TextEncoder().encode(`${text}\0`));

  /** The pieces of memory that a list names. */
  const piecesOf = (list: number, count: number) =>
    Array.from({ length: count }, (_, index) => {
      const at = list + index * 8;
      return bytesAt(view().getUint32(at, true), view().getUint32(at + 4, true));
    });

  const system = {
    args_sizes_get(count: number, size: number) {
      setNumber(count, texts.length);
      setNumber(
        size,
        texts.reduce((sum, { length }) => sum + length, 0),
      );
      return OK;
    },
    args_get(places: number, buffer: number) {
      let at = buffer;
      for (const [index, text] of texts.entries()) {
        setNumber(places + index * 4, at);
        bytesAt(at, text.length).set(text);
        at += text.length;
      }
      return OK;
    },
    clock_time_get(_clock: number, _precision: bigint, time: number) {
      view().setBigUint64(time, BigInt(Date.now()) * 1_000_000n, true);
      return OK;
    },
    fd_prestat_get(number: number, facts: number) {
      if (number !== FOLDER_NUMBER) return BAD_NUMBER;
      setNumber(facts, 0);
      setNumber(facts + 4, FOLDER.length);
      return OK;
    },
    fd_prestat_dir_name(_number: number, name: number, length: number) {
      bytesAt(name, length).set(new TextEncoder().encode(FOLDER));
      return OK;
    },
    fd_fdstat_get(number: number, facts: number) {
      const kind = number === FOLDER_NUMBER ? KIND_FOLDER : open.has(number) ? KIND_FILE : KIND_OTHER;
      bytesAt(facts, 8).fill(0);
      // It may do everything.
      bytesAt(facts + 8, 16).fill(0xff);
      view().setUint8(facts, kind);
      return OK;
    },
    fd_fdstat_set_flags: () => OK,
    path_open(
      _folder: number,
      _links: number,
      name: number,
      length: number,
      wish: number,
      _rights: bigint,
      _inherited: bigint,
      _flags: number,
      number: number,
    ) {
      const path = new TextDecoder().decode(bytesAt(name, length));
      if (!files.has(path) && !(wish & CREATE)) return NO_FILE;
      if (!files.has(path) || wish & EMPTY) files.set(path, new Uint8Array());
      open.set(++lastNumber, new OpenFile(files, path));
      setNumber(number, lastNumber);
      return OK;
    },
    fd_read(number: number, list: number, count: number, done: number) {
      const file = open.get(number);
      if (!file) return BAD_NUMBER;
      setNumber(
        done,
        piecesOf(list, count).reduce((sum, piece) => sum + file.read(piece), 0),
      );
      return OK;
    },
    fd_write(number: number, list: number, count: number, done: number) {
      const pieces = piecesOf(list, count);
      // What it says besides goes nowhere.
      for (const piece of pieces) open.get(number)?.write(piece);
      setNumber(
        done,
        pieces.reduce((sum, { length }) => sum + length, 0),
      );
      return OK;
    },
    fd_seek(number: number, offset: bigint, from: number, place: number) {
      const file = open.get(number);
      if (!file) return BAD_NUMBER;
      file.at = [0, file.at, file.bytes.length][from]! + Number(offset);
      view().setBigUint64(place, BigInt(file.at), true);
      return OK;
    },
    fd_close: (number: number) => (open.delete(number) ? OK : BAD_NUMBER),
    proc_exit(code: number) {
      throw new Exit(code);
    },
  };

  const { exports } = await WebAssembly.instantiate(program, { wasi_snapshot_preview1: system });
  memory = exports.memory as WebAssembly.Memory;
  try {
    (exports._start as () => void)();
    return 0;
  } catch (error) {
    if (error instanceof Exit) return error.code;
    throw error;
  }
}
