/**
 * Writes clipboards as the design tool does, for tests: a schema of its own, a message in it, both packed into an
 * attribute of a page.
 */

type Kind = "enum" | "struct" | "message";
/** Fields as "name: Type" or "name: Type[]"; of enumerations only names. Their ids count from 1, of these from 0. */
type Sketch = [kind: Kind, fields: string[]];

/**
 * The order must match the list in the reader, since only the index is written.
 */
const PRIMITIVES = ["bool", "byte", "int", "uint", "float", "string", "int64", "uint64"];

/**
 * Order carries meaning: the place of a type is its number in the written schema, and the place of
 * a name gives its id. Tests write fields by name, so both sides follow when an entry is added.
 */
const SCHEMA: Record<string, Sketch> = {
  NodeType: [
    "enum",
    [
      "NONE",
      "DOCUMENT",
      "CANVAS",
      "GROUP",
      "FRAME",
      "BOOLEAN_OPERATION",
      "VECTOR",
      "STAR",
      "LINE",
      "ELLIPSE",
    ].concat(["RECTANGLE", "REGULAR_POLYGON", "ROUNDED_RECTANGLE", "TEXT", "SLICE", "SYMBOL", "INSTANCE"]),
  ],
  PaintType: [
    "enum",
    ["SOLID", "GRADIENT_LINEAR", "GRADIENT_RADIAL", "GRADIENT_ANGULAR", "GRADIENT_DIAMOND", "IMAGE"],
  ],
  ScaleMode: ["enum", ["STRETCH", "FIT", "FILL", "TILE"]],
  BlendMode: ["enum", ["PASS_THROUGH", "NORMAL", "DARKEN", "MULTIPLY"]],
  EffectType: ["enum", ["INNER_SHADOW", "DROP_SHADOW", "FOREGROUND_BLUR", "BACKGROUND_BLUR"]],
  Units: ["enum", ["RAW", "PIXELS", "PERCENT"]],
  Align: ["enum", ["CENTER", "INSIDE", "OUTSIDE"]],
  Winding: ["enum", ["NONZERO", "ODD"]],
  Resize: ["enum", ["NONE", "WIDTH_AND_HEIGHT", "HEIGHT"]],
  LineType: ["enum", ["PLAIN", "ORDERED_LIST", "UNORDERED_LIST"]],
  MaskType: ["enum", ["ALPHA", "OUTLINE", "LUMINANCE"]],
  GUID: ["struct", ["sessionID: uint", "localID: uint"]],
  Vector: ["struct", ["x: float", "y: float"]],
  Color: ["struct", ["r: float", "g: float", "b: float", "a: float"]],
  Matrix: ["struct", ["m00: float", "m01: float", "m02: float", "m10: float", "m11: float", "m12: float"]],
  ParentIndex: ["struct", ["guid: GUID", "position: string"]],
  ColorStop: ["struct", ["color: Color", "position: float"]],
  Number: ["struct", ["value: float", "units: Units"]],
  FontName: ["struct", ["family: string", "style: string", "postscript: string"]],
  GUIDPath: ["message", ["guids: GUID[]"]],
  Image: ["message", ["hash: byte[]", "name: string", "dataBlob: uint"]],
  Paint: [
    "message",
    ["type: PaintType", "color: Color", "opacity: float", "visible: bool", "blendMode: BlendMode"].concat(
      ["stops: ColorStop[]", "transform: Matrix", "image: Image", "imageScaleMode: ScaleMode"],
      ["originalImageWidth: int", "originalImageHeight: int"],
    ),
  ],
  Effect: [
    "message",
    ["type: EffectType", "color: Color", "offset: Vector", "radius: float", "visible: bool"],
  ],
  Path: ["message", ["windingRule: Winding", "commandsBlob: uint"]],
  VectorData: ["message", ["vectorNetworkBlob: uint", "normalizedSize: Vector"]],
  Glyph: ["message", ["commandsBlob: uint", "position: Vector", "fontSize: float"]],
  DerivedTextData: ["message", ["glyphs: Glyph[]"]],
  TextLineData: ["message", ["lineType: LineType", "indentationLevel: int"]],
  TextData: [
    "message",
    [
      "characters: string",
      "characterStyleIDs: uint[]",
      "styleOverrideTable: NodeChange[]",
      "lines: TextLineData[]",
    ],
  ],
  SymbolData: ["message", ["symbolID: GUID", "symbolOverrides: NodeChange[]"]],
  NodeChange: [
    "message",
    [
      "guid: GUID",
      "parentIndex: ParentIndex",
      "type: NodeType",
      "name: string",
      "visible: bool",
      "opacity: float",
    ].concat(
      [
        "blendMode: BlendMode",
        "size: Vector",
        "transform: Matrix",
        "fillPaints: Paint[]",
        "strokePaints: Paint[]",
      ],
      ["strokeWeight: float", "strokeAlign: Align", "cornerRadius: float", "effects: Effect[]"],
      [
        "fillGeometry: Path[]",
        "vectorData: VectorData",
        "textData: TextData",
        "derivedTextData: DerivedTextData",
      ],
      ["fontSize: float", "fontName: FontName", "lineHeight: Number", "letterSpacing: Number"],
      ["textAutoResize: Resize", "styleID: uint", "mask: bool", "maskType: MaskType", "internalOnly: bool"],
      ["symbolData: SymbolData", "guidPath: GUIDPath", "createdAt: int64", "frameMaskDisabled: bool"],
    ),
  ],
  Blob: ["message", ["bytes: byte[]"]],
  Message: ["message", ["pasteID: int", "nodeChanges: NodeChange[]", "blobs: Blob[]"]],
};

/**
 * The counterpart of the schema's Reader: each method appends the bytes that the reader's method
 * of that name takes back.
 */
class Writer {
  readonly bytes: number[] = [];
  uint(value: number): void {
    // Seven bits a byte, the lowest first, with the high bit set while more follow: 300 becomes
    // 172 and 2.
    let left = value >>> 0;
    while (left > 127) {
      this.bytes.push((left & 127) | 128);
      left >>>= 7;
    }
    this.bytes.push(left);
  }
  int(value: number): void {
    // Moves the sign into the lowest bit so that small negative numbers stay short: -1 becomes 1,
    // 1 becomes 2, -2 becomes 3. Works on 32 bits only.
    this.uint((value << 1) ^ (value >> 31));
  }
  text(value: string): void {
    // A zero byte ends the text, so the value itself must not contain one.
    this.bytes.push(...new TextEncoder().encode(value), 0);
  }
  float(value: number): void {
    const view = new DataView(new ArrayBuffer(4));
    view.setFloat32(0, value);
    const bits = view.getUint32(0);
    // Without an exponent it counts as zero.
    if (((bits >>> 23) & 255) === 0) {
      this.bytes.push(0);
      return;
    }
    // Rotates the bits so that the exponent fills the first byte written, which the reader tests
    // for zero. The number 1 has the bits 0x3F800000 and becomes 127, 0, 0, 0.
    view.setUint32(0, (bits >>> 23) | (bits << 9), true);
    this.bytes.push(...new Uint8Array(view.buffer));
  }
}

/**
 * Positions in this list are the type numbers, so definitions have to be written in the same
 * order.
 */
const names = Object.keys(SCHEMA);
function fieldsOf(type: string) {
  const [kind, fields] = SCHEMA[type]!;
  return fields.map((field, index) => {
    // Names of an enumeration have no type after them, and "bool" merely fills the place that the
    // format keeps for one.
    const [name, whole = "bool"] = field.split(": ");
    return {
      name: name!,
      type: whole.replace("[]", ""),
      isArray: whole.endsWith("[]"),
      id: kind === "enum" ? index : index + 1,
    };
  });
}

export function writeSchema(): Uint8Array<ArrayBuffer> {
  const writer = new Writer();
  writer.uint(names.length);
  for (const name of names) {
    writer.text(name);
    // The index has to agree with the order of kinds in the reader.
    writer.bytes.push(["enum", "struct", "message"].indexOf(SCHEMA[name]![0]));
    const fields = fieldsOf(name);
    writer.uint(fields.length);
    for (const { name, type, isArray, id } of fields) {
      writer.text(name);
      const primitive = PRIMITIVES.indexOf(type);
      // Primitives are written as the complement of their index and other types as their position,
      // so bool is -1 and GUID is 11. Types may be named before they are defined.
      writer.int(primitive < 0 ? names.indexOf(type) : ~primitive);
      writer.bytes.push(isArray ? 1 : 0);
      writer.uint(id);
    }
  }
  return new Uint8Array(writer.bytes);
}

type Value = unknown;
/**
 * Handles one item. Lists are taken apart in writeRecord, which also writes byte lists whole, so a
 * single byte has no case here.
 */
function writeValue(writer: Writer, type: string, value: Value): void {
  if (type === "bool") writer.bytes.push(value ? 1 : 0);
  else if (type === "int") writer.int(value as number);
  // Small ones look the same in both widths.
  else if (type === "uint" || type === "uint64") writer.uint(value as number);
  else if (type === "int64") writer.int(value as number);
  else if (type === "float") writer.float(value as number);
  else if (type === "string") writer.text(value as string);
  else writeRecord(writer, type, value);
}

function writeRecord(writer: Writer, type: string, value: Value): void {
  const kind = SCHEMA[type]![0];
  const fields = fieldsOf(type);
  if (kind === "enum") {
    // Values are given by name and stored by index: "FRAME" as a NodeType is written as 4.
    writer.uint(fields.findIndex(({ name }) => name === value));
    return;
  }
  const record = value as Record<string, Value>;
  for (const field of fields) {
    const item = record[field.name];
    // A message leaves out what the sketch doesn't set and puts an id before the rest. A structure
    // writes each of its fields in order, so its value should hold them all.
    if (kind === "message") {
      if (item === undefined) continue;
      writer.uint(field.id);
    }
    // A length and then the raw bytes, which the reader takes as a single block.
    if (field.type === "byte" && field.isArray) {
      writer.uint((item as Uint8Array).length);
      for (const byte of item as Uint8Array) writer.bytes.push(byte);
    } else if (field.isArray) {
      writer.uint((item as Value[]).length);
      for (const one of item as Value[]) writeValue(writer, field.type, one);
    } else writeValue(writer, field.type, item);
  }
  // Ids of message fields count from 1, which leaves 0 free as the end mark. Nested messages get
  // their own.
  if (kind === "message") writer.uint(0);
}

export function writeMessage(message: Record<string, Value>): Uint8Array<ArrayBuffer> {
  const writer = new Writer();
  writeRecord(writer, "Message", message);
  return new Uint8Array(writer.bytes);
}

async function deflate(bytes: Uint8Array<ArrayBuffer>): Promise<Uint8Array<ArrayBuffer>> {
  // The raw form has neither the header nor the checksum of zlib.
  const packed = new Blob([bytes]).stream().pipeThrough(new CompressionStream("deflate-raw"));
  return new Uint8Array(await new Response(packed).arrayBuffer());
}

/** The newer packing, with all blocks as they are. */
function storeAsZstd(bytes: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  const size = new Uint8Array(new Uint32Array([bytes.length]).buffer);
  // The four bytes that mark a Zstandard frame, one that describes its header, and the size of the
  // content in four bytes.
  const parts: number[][] = [[0x28, 0xb5, 0x2f, 0xfd, 0xa0, ...size]];
  // Zstandard allows no block above 128 KiB, so longer messages need several.
  const BLOCK = 100_000;
  for (let at = 0; at < bytes.length; at += BLOCK) {
    const block = bytes.subarray(at, at + BLOCK);
    // The lowest bit marks the last block, the two above it are 0 for stored bytes, and the length
    // follows: a last block of 5 bytes gives 41.
    const header = (block.length << 3) | (at + BLOCK >= bytes.length ? 1 : 0);
    // The header takes three bytes, the lowest first.
    parts.push([header & 255, (header >> 8) & 255, header >> 16], [...block]);
  }
  return new Uint8Array(parts.flat());
}

/** The page that stands on the clipboard. */
export async function packClipboard(
  schema: Uint8Array<ArrayBuffer>,
  message: Uint8Array<ArrayBuffer>,
  packing: "deflate" | "zstd" = "deflate",
): Promise<string> {
  // The packing applies to the message alone; the schema is deflated in either case.
  const parts = [await deflate(schema), packing === "zstd" ? storeAsZstd(message) : await deflate(message)];
  const bytes = [...new TextEncoder().encode("fig-kiwi"), 48, 0, 0, 0];
  // Each part stands behind its length in four bytes, so a reader can tell where the schema ends
  // and the message begins.
  for (const part of parts) bytes.push(...new Uint8Array(new Uint32Array([part.length]).buffer), ...part);
  // btoa takes only characters up to 255, so each byte becomes one character first.
  const data = btoa(bytes.map((byte) => String.fromCharCode(byte)).join(""));
  const meta = btoa(JSON.stringify({ fileKey: "test", pasteID: 1, dataType: "scene" }));
  return `<meta charset="utf-8"><span data-metadata="<!--(figmeta)${meta}(/figmeta)-->"></span><span data-buffer="<!--(figma)${data}(/figma)-->"></span>`;
}

export interface NodeSketch {
  type: string;
  x?: number;
  y?: number;
  w?: number;
  h?: number;
  /** Degrees, about the top left corner. */
  turn?: number;
  children?: NodeSketch[];
  /**
   * Other fields go into the node unchanged and must bear the names used in the schema, or they
   * are not written.
   */
  [field: string]: Value;
}

/** Copied layers: sketches of nodes become the design tool's flat list of them. */
export function messageOf(
  roots: readonly NodeSketch[],
  blobs: readonly Uint8Array[] = [],
  components: readonly NodeSketch[] = [],
): Record<string, Value> {
  const nodeChanges: Record<string, Value>[] = [];
  const add = (fields: Record<string, Value>, parent: Value, index: number) => {
    // Generated ids follow the length of the list and so differ from each other. A guid in the
    // sketch takes precedence, which lets a symbolID refer to a known component.
    const guid = fields.guid ?? { sessionID: 1, localID: nodeChanges.length + 1000 };
    // Positions are single characters that sort by index: "!" for 0, then the next code for 1. A
    // null parent gives no parentIndex at all.
    const parentIndex = parent && { guid: parent, position: String.fromCharCode(33 + index) };
    nodeChanges.push({ ...fields, guid, ...(parentIndex ? { parentIndex } : {}) });
    return guid;
  };
  const addNode = (sketch: NodeSketch, parent: Value, index: number): void => {
    const { x = 0, y = 0, w = 100, h = 100, turn = 0, children = [], ...fields } = sketch;
    const [cos, sin] = [Math.cos((turn * Math.PI) / 180), Math.sin((turn * Math.PI) / 180)];
    // A plain rotation with x and y as the translation, so a turn of 90 gives m01 = -1 and m10 =
    // 1, about the top left corner.
    const transform = { m00: cos, m01: -sin, m02: x, m10: sin, m11: cos, m12: y };
    // The sketch's own fields come last, so it can replace the computed size and transform. The
    // guid returned is what the children name as their parent.
    const guid = add({ size: { x: w, y: h }, transform, ...fields }, parent, index);
    // The list isn't in order.
    children.forEach((child, at) => void addNode(child, guid, at));
  };
  const document = add({ type: "DOCUMENT" }, null, 0);
  const page = add({ type: "CANVAS", name: "Page 1" }, document, 0);
  // Components lie on an internal page, where copies can find them but they don't count as copied
  // layers.
  const hidden = add({ type: "CANVAS", internalOnly: true }, document, 1);
  roots.forEach((root, index) => void addNode(root, page, index));
  components.forEach((component, index) => void addNode(component, hidden, index));
  // Reversing puts children before their parents and later siblings first, so a reader must link
  // by id and sort by position.
  return { pasteID: 1, nodeChanges: nodeChanges.reverse(), blobs: blobs.map((bytes) => ({ bytes })) };
}

export const designClipboard = async (...message: Parameters<typeof messageOf>): Promise<string> =>
  packClipboard(writeSchema(), writeMessage(messageOf(...message)));

/**
 * Takes 24 bits as red, green and blue, each scaled to 0 to 1: 0xff8000 gives 1, about 0.502 and
 * 0. Red isn't masked, so higher bits would push it above 1.
 */
export const colour = (value: number, a = 1) => ({
  r: (value >> 16) / 255,
  g: ((value >> 8) & 255) / 255,
  b: (value & 255) / 255,
  a,
});
export const solid = (value: number, a = 1) => ({ type: "SOLID", color: colour(value, a) });

/** The bytes of a path: a letter and its numbers, again and again. */
export function pathBytes(...parts: (string | number)[]): Uint8Array {
  const bytes: number[] = [];
  for (const part of parts) {
    // A command is stored as its index in this string, so M is 1 and Z is 0. Numbers are plain
    // four-byte floats here, not the rotated ones of the message: "M", 0, 0 takes nine bytes.
    if (typeof part === "string") bytes.push("ZMLQC".indexOf(part));
    else bytes.push(...new Uint8Array(new Float32Array([part]).buffer));
  }
  return new Uint8Array(bytes);
}
