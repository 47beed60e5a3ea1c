/** How texts were written before UTF-8, by the language that people read. */
const OLD_ENCODINGS: readonly [languages: RegExp, encoding: string][] = [
  [/^(be|bg|mk|ru|sr|uk)\b/, "windows-1251"],
  [/^(cs|hr|hu|pl|ro|sk|sl)\b/, "windows-1250"],
  [/^el\b/, "windows-1253"],
  [/^tr\b/, "windows-1254"],
  [/^he\b/, "windows-1255"],
  [/^(ar|fa)\b/, "windows-1256"],
  [/^ja\b/, "shift_jis"],
  [/^ko\b/, "euc-kr"],
  [/^zh-(TW|HK)/, "big5"],
  [/^zh\b/, "gb18030"],
];

/** The encoding of a text; null for UTF-8. */
function encodingOf(bytes: Uint8Array): string | null {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return "utf-16le";
  if (first === 0xfe && second === 0xff) return "utf-16be";
  // Without a mark at its beginning half of its bytes are zero.
  const zeros = (from: number) =>
    bytes.subarray(0, 200).filter((byte, at) => at % 2 === from && byte === 0).length;
  if (bytes.length > 8 && zeros(1) > 20) return "utf-16le";
  if (bytes.length > 8 && zeros(0) > 20) return "utf-16be";
  try {
    new TextDecoder("utf-8", { fatal: true }).decode(bytes);
    return null;
  } catch {
    return OLD_ENCODINGS.find(([languages]) => languages.test(navigator.language))?.[1] ?? "windows-1252";
  }
}

/** Subtitles in UTF-8, as which they are read on every device. The very same file when they are. */
export async function normalizeSubtitleFile(file: File): Promise<File> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const encoding = encodingOf(bytes);
  if (!encoding) return file;
  const { name, type, lastModified } = file;
  return new File([new TextDecoder(encoding).decode(bytes)], name, { type, lastModified });
}
