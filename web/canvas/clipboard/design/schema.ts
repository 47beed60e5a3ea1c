/**
 * The design tool's clipboard describes itself: a binary schema of enumerations, structures and messages, then one
 * message in it. Both come from outside, so nothing that they say is trusted with time, memory or the stack.
 */

const MOST_DEFINITIONS = 5000;
const MOST_FIELDS = 5000;
/**
 * Definitions can refer to themselves, so the depth is set by the data and not by the schema.
 */
const MOST_LEVELS = 64;

/**
 * The order is part of the format: a schema stores a primitive as the complement of its index, so
 * -1 is bool and -6 is string.
 */
const PRIMITIVES = ["bool", "byte", "int", "uint", "float", "string", "int64", "uint64"] as const;
type Primitive = (typeof PRIMITIVES)[number];

interface Field {
  name: string;
  type: Primitive | Definition;
  isArray: boolean;
  /**
   * In a message the tag written before the value, in an enumeration the stored value itself.
   */
  id: number;
}
interface Definition {
  name: string;
  kind: "enum" | "struct" | "message";
  fields: Field[];
  byId: Map<number, Field>;
}
/**
 * A definition stores its kind as an index into this list.
 */
const KINDS = ["enum", "struct", "message"] as const;

/**
 * A cursor over the bytes that only moves forward. Reads past the end throw instead of yielding
 * undefined values.
 */
class Reader {
  private at = 0;
  private readonly view: DataView;
  private readonly letters = new TextDecoder();
  constructor(private readonly bytes: Uint8Array) {
    // The bytes may be a part of a larger buffer, so the view has to start at their offset.
    this.view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  }
  get left(): number {
    return this.bytes.length - this.at;
  }
  byte(): number {
    if (this.at >= this.bytes.length) throw new Error("The data ends too early");
    return this.bytes[this.at++]!;
  }
  take(length: number): Uint8Array {
    if (length > this.left) throw new Error("The data ends too early");
    this.at += length;
    // A view and not a copy: it shares its memory with the whole message.
    return this.bytes.subarray(this.at - length, this.at);
  }
  /** Seven bits a byte, the lowest first. */
  uint(): number {
    // The bytes 172 and 2 give 44 + 2 * 128 = 300. At most five bytes are read, and the last shift
    // makes the result unsigned again, as bitwise operators work on signed numbers.
    let value = 0;
    for (let shift = 0; shift < 35; shift += 7) {
      const byte = this.byte();
      value |= (byte & 127) << shift;
      if (byte < 128) break;
    }
    return value >>> 0;
  }
  int(): number {
    // The lowest bit holds the sign, so 0, 1, 2, 3 stand for 0, -1, 1, -2.
    const value = this.uint();
    return value & 1 ? ~(value >>> 1) : value >>> 1;
  }
  wide(isSigned: boolean): number {
    // Eight bytes of seven bits and a ninth of eight make 64. BigInt is needed for the shifts, but
    // the result is a plain number and exact only up to 2 ** 53.
    let value = 0n;
    for (let shift = 0n; shift < 64n; shift += 7n) {
      const byte = BigInt(this.byte());
      // The ninth byte is whole.
      if (shift === 56n) value |= byte << shift;
      else value |= (byte & 127n) << shift;
      if (byte < 128n || shift === 56n) break;
    }
    return Number(isSigned ? (value & 1n ? ~(value >> 1n) : value >> 1n) : value);
  }
  /** A zero is one byte; else the exponent comes first, so that small ones have it all in a byte. */
  float(): number {
    if (this.left > 0 && this.bytes[this.at] === 0) {
      this.at++;
      return 0;
    }
    this.take(4);
    // The stored bits are the usual ones rotated, so this turns them back by 23: the bytes 127, 0,
    // 0, 0 become 0x3F800000, which is 1.
    const stored = this.view.getUint32(this.at - 4, true);
    const bits = new DataView(new ArrayBuffer(4));
    bits.setUint32(0, (stored << 23) | (stored >>> 9));
    return bits.getFloat32(0);
  }
  text(): string {
    const end = this.bytes.indexOf(0, this.at);
    if (end < 0) throw new Error("The data ends too early");
    const text = this.letters.decode(this.bytes.subarray(this.at, end));
    this.at = end + 1;
    return text;
  }
}

export type Schema = ReadonlyMap<string, Definition>;

export function readSchema(bytes: Uint8Array): Schema {
  const reader = new Reader(bytes);
  const count = reader.uint();
  if (count > MOST_DEFINITIONS) throw new Error("The schema is too large");
  const definitions: Definition[] = [];
  // A definition may use one that comes later, so type numbers wait here until all definitions
  // exist. Until then a field's type is only a placeholder.
  const types: { field: Field; type: number }[] = [];
  for (let i = 0; i < count; i++) {
    const name = reader.text();
    const kind = KINDS[reader.byte()];
    const fieldCount = reader.uint();
    if (!kind || fieldCount > MOST_FIELDS) throw new Error("The schema can't be read");
    // Any number of them would take no byte.
    if (kind === "struct" && fieldCount === 0) throw new Error("A structure is empty");
    const fields: Field[] = [];
    for (let j = 0; j < fieldCount; j++) {
      const fieldName = reader.text();
      const type = reader.int();
      const isArray = (reader.byte() & 1) === 1;
      const field: Field = { name: fieldName, type: "bool", isArray, id: reader.uint() };
      fields.push(field);
      // Members of an enumeration carry a type number too; it has to be read past but means
      // nothing.
      if (kind !== "enum") types.push({ field, type });
    }
    definitions.push({ name, kind, fields, byId: new Map(fields.map((field) => [field.id, field])) });
  }
  for (const { field, type } of types) {
    // Negative numbers are primitives, the others positions in the list of definitions.
    const found = type < 0 ? PRIMITIVES[~type] : definitions[type];
    if (!found) throw new Error("The schema can't be read");
    field.type = found;
  }
  return new Map(definitions.map((definition) => [definition.name, definition]));
}

export type RawRecord = { readonly [field: string]: unknown };

/** Reads one message. Enumerated values become their names; records have no prototype that a field could change. */
export function readMessage(schema: Schema, name: string, bytes: Uint8Array): RawRecord {
  const definition = schema.get(name);
  if (definition?.kind !== "message") throw new Error(`The schema has no ${name}`);
  const reader = new Reader(bytes);

  const readOne = (type: Primitive | Definition, level: number): unknown => {
    // A value that the enumeration doesn't list becomes undefined rather than an error.
    if (typeof type !== "string")
      return type.kind === "enum" ? type.byId.get(reader.uint())?.name : readRecord(type, level + 1);
    switch (type) {
      case "bool":
        return reader.byte() !== 0;
      case "byte":
        return reader.byte();
      case "int":
        return reader.int();
      case "uint":
        return reader.uint();
      case "float":
        return reader.float();
      case "string":
        return reader.text();
      default:
        return reader.wide(type === "int64");
    }
  };
  const readField = ({ type, isArray }: Field, level: number): unknown => {
    if (!isArray) return readOne(type, level);
    const length = reader.uint();
    // Bytes come as one block, and take checks the length itself.
    if (type === "byte") return reader.take(length);
    // Each item takes a byte at least.
    if (length > reader.left) throw new Error("The data ends too early");
    const items: unknown[] = [];
    for (let i = 0; i < length; i++) items.push(readOne(type, level));
    return items;
  };
  const readRecord = ({ kind, fields, byId }: Definition, level: number): RawRecord => {
    if (level > MOST_LEVELS) throw new Error("The data is nested too deeply");
    const record: Record<string, unknown> = Object.create(null);
    if (kind === "struct") {
      // A structure has no ids and no end mark, so its fields must be read in the schema's order
      // and none may be absent.
      for (const field of fields) record[field.name] = readField(field, level);
      return record;
    }
    // A message is pairs of id and value up to an id of 0. Absent fields stay unset, and a
    // repeated one keeps its last value.
    for (let id = reader.uint(); id !== 0; id = reader.uint()) {
      const field = byId.get(id);
      // Without a definition the length of the value is unknown, so the field can't be skipped.
      if (!field) throw new Error("The data has an unknown field");
      record[field.name] = readField(field, level);
    }
    return record;
  };
  return readRecord(definition, 0);
}
