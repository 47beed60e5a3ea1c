const bytesOf = async (stream: ReadableStream) => new Uint8Array(await new Response(stream).arrayBuffer());

const PIECE = 2 ** 16;

/** A document's text as it is stored in the cloud: text of this kind shrinks to a tenth. */
export function encodeDocumentBody(json: string): Promise<Uint8Array<ArrayBuffer>> {
  let at = 0;
  // In pieces, as all at once would hold the page.
  const pieces = new ReadableStream<string>({
    pull(stream) {
      if (at >= json.length) stream.close();
      else stream.enqueue(json.slice(at, (at += PIECE)));
    },
  });
  return bytesOf(pieces.pipeThrough(new TextEncoderStream()).pipeThrough(new CompressionStream("gzip")));
}

export async function decodeDocumentBody(body: Uint8Array): Promise<string> {
  const isPacked = body[0] === 0x1f && body[1] === 0x8b;
  const bytes = isPacked
    ? await bytesOf(
        new Blob([body as Uint8Array<ArrayBuffer>]).stream().pipeThrough(new DecompressionStream("gzip")),
      )
    : body;
  return new TextDecoder().decode(bytes);
}
