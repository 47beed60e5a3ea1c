import { positiveModulo } from "@ground/basics";
import { Vector3 } from "three";

const GOLDEN_ANGLE = Math.PI * (3 - Math.sqrt(5));
const GOLDEN_FRACTION = (Math.sqrt(5) - 1) / 2;
const SPHERE_NEIGHBOURS = 12;
/** The same picture so close by is worse than a little farther away. */
const NEAR = { count: 6, penalty: 10 };

/** So many points spread evenly over a ball with a radius of 1. */
export const spherePoints = (count: number): Vector3[] =>
  Array.from({ length: count }, (_, index) => {
    const polar = Math.acos(1 - (2 * (index + 0.5)) / count);
    const around = GOLDEN_ANGLE * index;
    const ring = Math.sin(polar);
    return new Vector3(ring * Math.cos(around), Math.cos(polar), ring * Math.sin(around));
  });

const orders = new Map<string, readonly number[]>();

/** Which picture each card of a globe shows, so that neighbours rarely show the same one. */
export function spreadPictures(cards: number, pictures: number): readonly number[] {
  const key = `${cards},${pictures}`;
  let order = orders.get(key);
  if (!order) orders.set(key, (order = findOrder(cards, Math.max(1, pictures))));
  return order;
}

function findOrder(cards: number, pictures: number): readonly number[] {
  const inTurn = Array.from({ length: cards }, (_, card) => card % pictures);
  if (pictures <= 1 || pictures >= cards) return inTurn;
  const points = spherePoints(cards);
  const neighbours = points.map((point, card) =>
    points
      .map((other, index) => ({ index, distance: point.distanceToSquared(other) }))
      .filter(({ index }) => index !== card)
      .sort((a, b) => a.distance - b.distance || a.index - b.index)
      .slice(0, SPHERE_NEIGHBOURS)
      .map(({ index }) => index),
  );
  const penaltyOf = (order: readonly number[], card: number, picture: number) =>
    neighbours[card].reduce(
      (sum, other, rank) => sum + (order[other] === picture ? (rank < NEAR.count ? NEAR.penalty : 1) : 0),
      0,
    );

  const order: number[] = [];
  const uses = Array<number>(pictures).fill(0);
  for (let card = 0; card < cards; card++) {
    const [best] = uses
      .map((used, picture) => ({
        picture,
        rank: [penaltyOf(order, card, picture), used, (picture - (card % pictures) + pictures) % pictures],
      }))
      .sort((a, b) => a.rank[0] - b.rank[0] || a.rank[1] - b.rank[1] || a.rank[2] - b.rank[2]);
    order.push(best.picture);
    uses[best.picture]++;
  }
  const scoreOf = (dealt: readonly number[]) =>
    dealt.reduce((sum, picture, card) => sum + penaltyOf(dealt, card, picture), 0);
  return scoreOf(order) < scoreOf(inTurn) ? order : inTurn;
}

const commonDivisor = (a: number, b: number): number => (b ? commonDivisor(b, a % b) : a);

/** How many cards on the next stop of a globe is: far away, and so that each card comes once. */
function globeStopStride(cards: number): number {
  if (cards <= 2) return 1;
  const golden = Math.max(1, Math.round(cards * GOLDEN_FRACTION));
  const isStride = (stride: number) => stride >= 1 && stride < cards && commonDivisor(stride, cards) === 1;
  for (let off = 0; off < cards; off++) {
    const found = [golden - off, golden + off].find(isStride);
    if (found !== undefined) return found;
  }
  return 1;
}

export const globeStopCard = (stop: number, cards: number): number =>
  positiveModulo(stop * globeStopStride(cards), cards);
