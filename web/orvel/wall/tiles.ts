import { type Accessor, createComputed } from "solid-js";
import { createStore, reconcile } from "solid-js/store";
import type { TilePosition } from "../pictures/masonry";

/** One object for each picture, which follows its place: a tile that is drawn anew would fade in again. */
export function followTiles(positions: Accessor<readonly TilePosition[]>): Accessor<readonly TilePosition[]> {
  const [tiles, setTiles] = createStore<{ all: TilePosition[] }>({ all: [] });
  createComputed(() => {
    // The layout's own objects must stay as they are.
    const all = positions().map((position) => ({ ...position }));
    setTiles("all", reconcile(all, { key: "key" }));
  });
  return () => tiles.all;
}
