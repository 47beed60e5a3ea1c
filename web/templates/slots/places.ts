import type { TemplateParams } from "@document/world/templates";

type FollowPictures = (
  params: TemplateParams,
  pictures: readonly unknown[],
  before: number,
) => TemplateParams;

/**
 * Leaves places out where several pictures don't go into all of them; they come back when there are more pictures, or
 * fewer. "Count" stays as somebody sets it.
 */
const leaveOut =
  (tooMany: (places: number, pictures: number) => number): FollowPictures =>
  (params, pictures, before) => {
    if (pictures.length === before) return params;
    const { placeLeftOut, placesWithAll, ...rest } = params;
    const isOurs = placeLeftOut === params.count;
    const count = isOurs ? Number(placesWithAll ?? Number(params.count) + 1) : Number(params.count);
    if (!Number.isInteger(count)) return params;
    const left = tooMany(count, pictures.length);
    const kept = count - left;
    return { ...rest, count: kept, ...(left > 0 && { placeLeftOut: kept, placesWithAll: count }) };
  };

const isEnough = (places: number, pictures: number) => pictures < 2 || places <= pictures;

/** Where the places form a circle, its last one lies beside its first: both never show the same picture. */
export const followInCircle = leaveOut((places, pictures) =>
  !isEnough(places, pictures) && places % pictures === 1 ? 1 : 0,
);

/** Where the places come one after the other, each picture comes as often as the others. */
export const followInTurn = leaveOut((places, pictures) =>
  isEnough(places, pictures) ? 0 : places % pictures,
);

/** Two lanes beside each other share four or five pictures: two of them take turns in an even number of places only. */
export const followInLanes = leaveOut((places, pictures) =>
  pictures === 4 || pictures === 5 ? places % 2 : 0,
);
