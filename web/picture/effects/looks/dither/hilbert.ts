/** The dots of a grid in the order of a Hilbert curve, which seldom leaps and never favours a direction. */
export function hilbertOrder(width: number, height: number): Uint32Array {
  let side = 1;
  while (side < Math.max(width, height)) side *= 2;
  const order = new Uint32Array(width * height);
  let count = 0;
  for (let place = 0; place < side * side; place++) {
    let [x, y] = [0, 0];
    for (let size = 1, rest = place; size < side; size *= 2, rest >>>= 2) {
      const right = (rest >>> 1) & 1;
      const down = (rest ^ right) & 1;
      if (down === 0) {
        if (right === 1) {
          x = size - 1 - x;
          y = size - 1 - y;
        }
        const turned = x;
        x = y;
        y = turned;
      }
      x += size * right;
      y += size * down;
    }
    if (x < width && y < height) order[count++] = y * width + x;
  }
  return order;
}
