const throughStream = async (bytes: Blob, stream: ReadableWritablePair) =>
  new Uint8Array(await new Response(bytes.stream().pipeThrough(stream)).arrayBuffer());

/** A document's text as it is stored in the cloud: text of this kind shrinks to a tenth. */
export const encodeDocumentBody = (json: string): Promise<Uint8Array<ArrayBuffer>> =>
  throughStream(new Blob([json]), new CompressionStream("gzip"));

export async function decodeDocumentBody(body: Uint8Array): Promise<string> {
  const isPacked = body[0] === 0x1f && body[1] === 0x8b;
  const bytes = isPacked
    ? await throughStream(new Blob([body as Uint8Array<ArrayBuffer>]), new DecompressionStream("gzip"))
    : body;
  return new TextDecoder().decode(bytes);
}
