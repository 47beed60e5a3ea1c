/** Milliseconds since 1970 that go on evenly while the page is open, though somebody may put the device's clock right. */
export const steadyNow = (): number => performance.timeOrigin + performance.now();
