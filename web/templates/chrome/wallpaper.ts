/** The picture that a desk shows behind its dock: hills in the evening. */

const SIZE = { width: 1620, height: 2160 };
const SKY = [
  [0, "#2b3a67"],
  [0.38, "#8a6a9a"],
  [0.62, "#f0a58f"],
  [0.78, "#fbd9ad"],
] as const;
/** Height of the ridge, how far it swings, how often, where it begins, and its colours from top to bottom. */
const HILLS = [
  [0.62, 0.035, 1.3, 0.4, "#a87a9c", "#8d6a98"],
  [0.69, 0.045, 0.9, 2.1, "#7d5f92", "#5d4c82"],
  [0.78, 0.05, 1.1, 4.2, "#54487c", "#39376a"],
  [0.88, 0.04, 0.8, 1.2, "#332f5e", "#1c1f45"],
] as const;

let drawn: Promise<File> | undefined;

async function drawWallpaper(): Promise<File> {
  const { width, height } = SIZE;
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d")!;
  const sky = context.createLinearGradient(0, 0, 0, height);
  for (const [at, colour] of SKY) sky.addColorStop(at, colour);
  context.fillStyle = sky;
  context.fillRect(0, 0, width, height);
  const sun = context.createRadialGradient(
    width * 0.66,
    height * 0.56,
    0,
    width * 0.66,
    height * 0.56,
    width * 0.5,
  );
  sun.addColorStop(0, "rgba(255, 244, 214, 0.95)");
  sun.addColorStop(0.16, "rgba(255, 232, 190, 0.85)");
  sun.addColorStop(0.2, "rgba(255, 214, 170, 0.35)");
  sun.addColorStop(1, "rgba(255, 200, 160, 0)");
  context.fillStyle = sun;
  context.fillRect(0, 0, width, height);
  for (const [ridge, swing, waves, start, top, bottom] of HILLS) {
    const fill = context.createLinearGradient(0, (ridge - swing) * height, 0, height);
    fill.addColorStop(0, top);
    fill.addColorStop(1, bottom);
    context.fillStyle = fill;
    context.beginPath();
    context.moveTo(0, height);
    for (let x = 0; x <= width; x += 4) {
      const along = (2 * Math.PI * x) / width;
      const wave = Math.sin(along * waves + start) + 0.35 * Math.sin(along * waves * 2.3 + 2 * start);
      context.lineTo(x, (ridge + swing * wave) * height);
    }
    context.lineTo(width, height);
    context.fill();
  }
  const blob = await canvas.convertToBlob({ type: "image/jpeg", quality: 0.9 });
  // The same file each time: a project holds it once.
  return new File([blob], "Dock wallpaper.jpg", { type: "image/jpeg", lastModified: 0 });
}

export const dockWallpaper = (): Promise<File> => (drawn ??= drawWallpaper());
