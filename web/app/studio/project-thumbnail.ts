import type { EditorEngine } from "@engine/render/loop";

const WIDTH = 464;
const HEIGHT = 260;

/** The canvas as it looks now, cut to the shape of a project card. */
export async function captureProjectThumbnail({ world }: EditorEngine): Promise<Blob | null> {
  const source = world.canvas;
  if (!source?.width || !source.height) return null;
  const picture = new OffscreenCanvas(WIDTH, HEIGHT);
  const scale = Math.min(source.width / WIDTH, source.height / HEIGHT);
  const [width, height] = [WIDTH * scale, HEIGHT * scale];
  const left = (source.width - width) / 2;
  const top = (source.height - height) / 2;
  const context = picture.getContext("2d");
  context?.drawImage(source, left, top, width, height, 0, 0, WIDTH, HEIGHT);
  return picture.convertToBlob({ type: "image/jpeg", quality: 0.8 });
}
