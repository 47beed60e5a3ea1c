const sizeOf = (value: number) => (Number.isFinite(value) && value > 0 ? value : null);

/** A film's size and length, as far as the browser can tell in time. */
export function probeVideoMetadata(
  file: Blob,
  timeoutMs: number,
): Promise<{ width: number | null; height: number | null; durationSeconds: number | null } | null> {
  const address = URL.createObjectURL(file);
  const video = document.createElement("video");
  return new Promise((resolve) => {
    const settle = (isRead: boolean) => {
      clearTimeout(timer);
      video.onloadedmetadata = video.onerror = null;
      const { videoWidth, videoHeight, duration } = video;
      const found = {
        width: sizeOf(videoWidth),
        height: sizeOf(videoHeight),
        durationSeconds: sizeOf(duration),
      };
      // Its decoder would stay open.
      video.removeAttribute("src");
      video.load();
      URL.revokeObjectURL(address);
      resolve(isRead ? found : null);
    };
    const timer = setTimeout(settle, timeoutMs, false);
    video.onloadedmetadata = () => settle(true);
    video.onerror = () => settle(false);
    video.preload = "metadata";
    video.src = address;
  });
}

/** A picture's size, or null for what the browser can't show. */
export async function probeImageSize(file: Blob): Promise<{ width: number; height: number } | null> {
  try {
    const bitmap = await createImageBitmap(file);
    const { width, height } = bitmap;
    bitmap.close();
    return { width, height };
  } catch {
    // Vector pictures are only shown by elements.
  }
  const address = URL.createObjectURL(file);
  const image = new Image();
  try {
    image.src = address;
    await image.decode();
    const { naturalWidth: width, naturalHeight: height } = image;
    return width > 0 && height > 0 ? { width, height } : null;
  } catch {
    return null;
  } finally {
    URL.revokeObjectURL(address);
  }
}
