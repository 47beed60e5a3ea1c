const LARGE_BYTES = 96 * 1024 * 1024;

/**
 * Makes the browser free the memory of what a page has dropped. Left to itself, Chromium waits until that comes to some
 * hundred megabytes, which a long film's sound and packets do. It counts the size of new buffers and cleans up once
 * they are many; one that nobody writes to takes no memory itself.
 */
export function cleanUpMemory(): void {
  try {
    new ArrayBuffer(LARGE_BYTES);
  } catch {
    // No room for it: then the browser has cleaned up already.
  }
}
