/*
 * Renders a real link whose address and current mark are worked out from the view and the present
 * address. Plain clicks are handed to openView instead of loading the page.
 */
import type { JSX } from "solid-js";
import { isPlainClick, useOrvel } from "./context";
import type { ViewAddress } from "./place";

/** Leads to a view; none is the wall. */
export function ViewLink(props: {
  view: ViewAddress | null;
  /** Where the link itself says nothing. */
  label?: string;
  class: string;
  children: JSX.Element;
}) {
  const { routes, place, openView } = useOrvel();
  const path = () => props.view?.path(routes) ?? routes.home();
  const isCurrent = () => {
    const { pathname, searchParams } = place.url();
    return props.view
      ? props.view.shows(pathname, routes, searchParams)
      : pathname.replace(/\/+$/, "") === routes.home();
  };
  return (
    <a
      href={path()}
      aria-label={props.label}
      aria-current={isCurrent() ? "page" : undefined}
      class={props.class}
      onClick={(event) => {
        // Returning before preventDefault leaves the click to the browser, which then treats href
        // in its usual way.
        if (!isPlainClick(event)) return;
        event.preventDefault();
        openView(props.view);
      }}
    >
      {props.children}
    </a>
  );
}
