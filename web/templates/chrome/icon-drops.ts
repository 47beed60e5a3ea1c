import type { TemplateParams } from "@document/world/templates";
import { clamp } from "@ground/basics";
import type { HeldPart, Placed } from "../draw/painter";
import { normalizeDockOrder } from "./dock-order";
import {
  HOME_SCREEN_HEIGHT,
  HOME_SCREEN_WIDTH,
  homeScreenDropTarget,
  moveHomeScreenIcon,
  resolveHomeScreenLayout,
} from "./home-layout";

/** A drawn screen whose icons can be dragged, with the size in whose pixels they lie. */
export interface IconBoard {
  params: TemplateParams;
  icons: readonly Placed[];
  width: number;
  height: number;
}

const isDock = ({ params }: IconBoard) => params.device === "dock";

function onHomeScreen({ width, height }: IconBoard, { x, y }: { x: number; y: number }) {
  const scale = Math.min(width / HOME_SCREEN_WIDTH, height / HOME_SCREEN_HEIGHT);
  return {
    x: (x - (width - HOME_SCREEN_WIDTH * scale) / 2) / scale,
    y: (y - (height - HOME_SCREEN_HEIGHT * scale) / 2) / scale,
  };
}

/** Whether an icon goes away if it is let go at a point: well beside the dock, or beside the phone. */
export function isOffBoard(board: IconBoard, part: string, point: { x: number; y: number }): boolean {
  if (isDock(board)) {
    // Alone in the dock, an icon leaves it as far from its own place.
    const others = board.icons.filter((icon) => icon.part !== part);
    const row = others.length ? others : board.icons;
    const top = Math.min(...row.map(({ cy, height }) => cy - height / 2));
    const bottom = Math.max(...row.map(({ cy, height }) => cy + height / 2));
    const reach = 1.1 * (bottom - top);
    return point.y < top - reach || point.y > bottom + reach;
  }
  const { x, y } = onHomeScreen(board, point);
  const [across, down] = [x / HOME_SCREEN_WIDTH, y / HOME_SCREEN_HEIGHT];
  return clamp(across, -0.06, 1.06) !== across || clamp(down, -0.04, 1.04) !== down;
}

/** What a template's settings become when an icon is let go. */
export function dropIcon(board: IconBoard, { part, x, y, isRemoved }: HeldPart): TemplateParams {
  const { params, icons } = board;
  if (isDock(board)) {
    if (isRemoved) return { [`dockShow_${part}`]: false };
    const order = normalizeDockOrder(params).filter((id) => id !== part);
    const next = icons.find((icon) => icon.part !== part && icon.cx > x)?.part;
    order.splice(next === undefined ? order.length : order.indexOf(next), 0, part);
    return { dockOrder: order };
  }
  const layout = resolveHomeScreenLayout(params);
  const rest = {
    grid: layout.grid.filter((id) => id !== part),
    dock: layout.dock.filter((id) => id !== part),
  };
  const at = onHomeScreen(board, { x, y });
  // Let go just beside the screen it stays at its edge.
  const [column, row] = [clamp(at.x, 0, HOME_SCREEN_WIDTH), clamp(at.y, 0, HOME_SCREEN_HEIGHT)];
  const to = isRemoved ? null : homeScreenDropTarget(column, row, rest);
  return to ? moveHomeScreenIcon(params, part, to) : { [`homeShow_${part}`]: false };
}
