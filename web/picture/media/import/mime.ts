/*
 * Finds the media type of an address, blob, file handle or folder, going from cheap evidence to
 * costly. A name or stated type settles it first; after that come a blob's own bytes, and last the
 * container as mediabunny reads it. Handles and folders are resolved to files that go through
 * detectMimeType again, so the same checks serve them.
 */
import { listFramePictures, openMediaInput, type StoredFileHandle } from "@document/sources";
import type { Input } from "mediabunny";
import { pictureTypeOf } from "./picture-type";

export type MediaSource = string | Blob | StoredFileHandle | FileSystemFileHandle | FileSystemDirectoryHandle;

/**
 * Types accepted as stated, parameters included, without reading the content.
 */
const hasText = (type: string) =>
  type.startsWith("image/") || type.startsWith("text/html") || type.startsWith("application/json");

/** The type of a media file; null when it is none that a project can hold. */
export async function detectMimeType(source: MediaSource): Promise<string | null> {
  if (typeof source === "string") {
    const response = await fetch(source, { method: "HEAD" });
    // Without the query and fragment, "a.srt?x=1" still ends in ".srt".
    const name = source.split(/[?#]/, 1)[0]!;
    const type = response.ok ? (response.headers.get("content-type") ?? "") : "";
    const known = typeByName(name, type);
    if (known) return known;
    const { ALL_FORMATS, Input, UrlSource } = await import("mediabunny");
    return typeOfContainer(new Input({ source: new UrlSource(source), formats: ALL_FORMATS }));
  }
  if (source instanceof Blob) {
    const name = source instanceof File ? source.name : "";
    // The container comes last, since a foreign film would answer there with an audio type.
    return (
      typeByName(name, source.type) ??
      (await pictureTypeOf(source)) ??
      ((await isForeignFilm(source)) ? null : typeOfContainer(await openMediaInput(source)))
    );
  }
  if (source.kind === "directory") {
    // The first picture speaks for the whole folder; an empty folder gives null.
    const [first] = await listFramePictures(source);
    const type = first ? await detectMimeType(first) : null;
    return type?.startsWith("image/") ? type : null;
  }
  return detectMimeType(await source.getFile());
}

/**
 * The name's ending is enough, whatever type is stated: "a.srt" sent as text/plain is still a
 * subtitle file.
 */
export function subtitleTypeOf(name: string, type: string): string | null {
  if (/\.srt$/i.test(name) || type === "application/x-subrip") return "application/x-subrip";
  return /\.vtt$/i.test(name) || type === "text/vtt" ? "text/vtt" : null;
}

const typeByName = (name: string, type: string): string | null =>
  subtitleTypeOf(name, type) ?? (hasText(type) ? type : null);

/** Films of DVDs, old cameras and free encyclopedias can't be read, and would pass for the sound in them. */
async function isForeignFilm(file: Blob): Promise<boolean> {
  const head = await file.slice(0, 512).arrayBuffer();
  // getUint32 needs four bytes, so the length is tested first.
  const isProgramStream = head.byteLength > 3 && [0x1ba, 0x1b3].includes(new DataView(head).getUint32(0));
  // One character per byte, so "\x80" below matches the byte 0x80.
  const text = String.fromCharCode(...new Uint8Array(head));
  return isProgramStream || (text.startsWith("OggS") && text.includes("\x80theora"));
}

/**
 * Takes over the input and disposes of it on every path; one that can't be read gives null.
 */
async function typeOfContainer(input: Input): Promise<string | null> {
  try {
    // The codecs that follow the type would tell apart files that are alike to the person.
    const type = (await input.getMimeType()).split(";", 1)[0]!.trim();
    return type.startsWith("audio/") || type.startsWith("video/") ? type : null;
  } catch {
    return null;
  } finally {
    input.dispose();
  }
}
