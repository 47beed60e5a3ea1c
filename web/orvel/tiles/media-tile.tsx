import { For } from "solid-js";
import type { MediaItem } from "../client";
import type { TilePosition } from "../pictures/masonry";
import { useOrvel } from "../root/context";
import { useFilms } from "../video/films";
import type { WallTile } from "../wall/wall";
import { MediaGridTile } from "./tile";

/** A picture in any of Orvel's lists, with all that can be done there. */
export function OrvelMediaTile(props: {
  item: MediaItem;
  position: TilePosition;
  state?: WallTile;
  /** The list in which it stands: shown around it until what is like it has come. */
  among?: (() => readonly MediaItem[]) | undefined;
}) {
  const { geometry, place, viewport, tileActions, warm, warmSoon, openMedia } = useOrvel();
  const films = useFilms();
  return (
    <MediaGridTile
      item={props.item}
      position={props.position}
      geometry={geometry}
      films={films}
      top={props.state?.top ?? 0}
      height={props.state?.height ?? viewport().height}
      motion={props.state?.motion}
      priority={!!props.state?.priority}
      preload={!!props.state?.preload}
      onWarm={() => warmSoon(props.item)}
      onPress={() => warm(props.item)}
      href={place.mediaHref(props.item.id)}
      onOpen={(link) => openMedia(props.item, { from: link, among: props.among?.() })}
    >
      <For each={tileActions}>{(Action) => <Action item={props.item} />}</For>
    </MediaGridTile>
  );
}
