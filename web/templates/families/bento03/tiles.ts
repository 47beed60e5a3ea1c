/** What moves in a bento of 1080 by 1350 units, counted in frames. */
export interface BakedLayer {
  slot: number;
  /** The first frame in which it is seen, and the first in which it is no longer. */
  from: number;
  until: number;
  width: number;
  height: number;
  /** Where its middle is at a frame. */
  keys: readonly Key[];
}
type Key = readonly [frame: number, x: number, y: number];

/** Tiles are made four times as large as they are shown. */
const SCALE = 0.25;

const tile = (
  slot: number,
  [from, until]: readonly [number, number],
  [width, height]: readonly [number, number],
  ...keys: Key[]
): BakedLayer => ({ slot, from, until, width: width * SCALE, height: height * SCALE, keys });

export const LENGTH = 345;

/** The lowest first. The last wave comes to rest where the loop began. */
export const BENTO03_LAYERS: readonly BakedLayer[] = [
  tile(0, [303, 346], [1980, 1200], [303, 1859.5, 1170], [343, 802.5, 1170]),
  tile(1, [302, 346], [1980, 1200], [302, 1859.5, 840], [342, 802.5, 840]),
  tile(2, [300, 346], [1980, 2520], [300, 1334.5, 1005], [340, 277.5, 1005]),
  tile(3, [301, 346], [4080, 2520], [301, 1597, 345], [341, 540, 345]),
  tile(
    4,
    [215, 338],
    [1276, 2520],
    [215, 890.5, 1670],
    [255, 890.5, 345],
    [298, 890.5, 345],
    [338, -163.5, 345],
  ),
  tile(
    5,
    [214, 338],
    [2684, 2520],
    [214, 365.5, 1670],
    [254, 365.5, 345],
    [296, 365.5, 345],
    [336, -688.5, 345],
  ),
  tile(3, [216, 338], [4080, 2520], [216, 540, 2330], [256, 540, 1005], [297, 540, 1005], [337, -514, 1005]),
  tile(
    5,
    [131, 253],
    [2684, 2520],
    [131, 1770.5, 1005],
    [171, 714.5, 1005],
    [213, 714.5, 1005],
    [253, 714.5, -319],
  ),
  tile(
    4,
    [129, 253],
    [1276, 2520],
    [129, 1245.5, 1005],
    [169, 189.5, 1005],
    [212, 189.5, 1005],
    [252, 189.5, -319],
  ),
  tile(3, [130, 253], [4080, 2520], [130, 1596, 345], [170, 540, 345], [211, 540, 345], [251, 540, -979]),
  tile(3, [46, 168], [4080, 2520], [46, 540, 2329], [86, 540, 1005], [127, 540, 1005], [167, -516, 1005]),
  tile(
    4,
    [45, 168],
    [1276, 2520],
    [45, 890.5, 1669],
    [85, 890.5, 345],
    [128, 890.5, 345],
    [168, -165.5, 345],
  ),
  tile(
    5,
    [44, 168],
    [2684, 2520],
    [44, 365.5, 1669],
    [84, 365.5, 345],
    [126, 365.5, 345],
    [166, -690.5, 345],
  ),
  tile(0, [0, 83], [1980, 1200], [43, 802.5, 1170], [83, 802.5, -154]),
  tile(1, [0, 83], [1980, 1200], [42, 802.5, 840], [82, 802.5, -484]),
  tile(2, [0, 83], [1980, 2520], [41, 277.5, 1005], [81, 277.5, -319]),
  tile(3, [0, 83], [4080, 2520], [40, 540, 345], [80, 540, -979]),
];
