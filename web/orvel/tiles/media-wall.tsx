/*
 * Joins a list to the general picture wall: each item passes through the collection, so the
 * person's own changes show, and is drawn as an Orvel tile.
 */
import type { JSX } from "solid-js";
import { useOrvel } from "../root/context";
import type { ListScroll } from "../root/list-scroll";
import { type PictureList, PictureWall } from "../wall/wall";
import { OrvelMediaTile } from "./media-tile";

/** The pictures of any of Orvel's lists, as the person has changed them, with all that can be done there. */
export function OrvelWall(props: {
  list: PictureList;
  scroll: ListScroll;
  isHidden?: boolean;
  loadingLabel?: string;
  retryLabel?: string;
  empty?: JSX.Element;
}) {
  const { collection, geometry, takeOpened } = useOrvel();
  // Slots whose item isn't there are left out. It is passed on as a function, so the list is put
  // together when a tile is opened and not for each tile drawn.
  const pictures = () =>
    collection.reconcile(props.list.slots().flatMap(({ id }) => props.list.item(id) ?? []));
  return (
    <PictureWall
      loader={props.list}
      item={(id) => collection.current(props.list.item(id))}
      isGone={collection.isDeleted}
      geometry={geometry}
      list={props.scroll}
      isHidden={!!props.isHidden}
      loadingLabel={props.loadingLabel}
      retryLabel={props.retryLabel}
      empty={props.empty}
      onArrive={() => props.scroll.focusTile(takeOpened())}
      renderTile={(item, position, state) => (
        <OrvelMediaTile item={item()} position={position} state={state} among={pictures} />
      )}
    />
  );
}
