/*
 * Builds the template, cards and background of a mockup row from its settings. The settings are
 * read into shots first, then the active cards are dealt to their screens, and only cards that a
 * screen shows are returned. A single shot becomes a plain mockup; a reel also needs the offset at
 * which each screen's film goes on.
 */
import { socialSlideCount } from "@templates/chrome/slides";
import { convertBackground, solidBackground } from "./background";
import { convertManifestCards } from "./cards";
import { convertMockupSettings, type MockupShot } from "./mockup";
import type {
  ImportBackground,
  ImportCard,
  ImportReelShot,
  ImportWarning,
  MockupReelTemplate,
  MockupTemplate,
} from "./record";
import { reelScreenOffsets, TINY_SEC } from "./reel";
import type { Stored } from "./values";

/**
 * The cards on a shot's screen: the one that it names, else the one at its place. A story has as many as it shows, for
 * it would get a slide for each further one.
 */
function screensOf(
  { storyCycles, screenAssetId, params }: MockupShot,
  index: number,
  active: readonly ImportCard[],
) {
  if (storyCycles) return active.slice(0, socialSlideCount(params, "story"));
  if (!active.length) return [];
  // A named card that is missing or inactive counts as not named. With two active cards, the shot
  // at index 2 then shows the first again.
  return [active.find(({ rowId }) => rowId === screenAssetId) ?? active[index % active.length]!];
}

interface MockupRow {
  template: MockupTemplate | MockupReelTemplate;
  /** Only those that a screen shows. */
  cards: ImportCard[];
  background: ImportBackground;
  warnings: Record<"template" | "cards" | "background", ImportWarning[]>;
}

/** What a mockup's settings say of its template, cards and background, which depend on each other. */
export function convertMockupRow(settings: Stored): MockupRow {
  const { first, shots, compSec, lengthSec, reel, warnings } = convertMockupSettings(settings);
  const manifest = convertManifestCards(settings);
  const listed = manifest.kind === "cards" ? manifest.cards : [];
  const active = listed.filter((card) => card.active);
  // Filled by each call of backgroundOf, so a background must be read just once per shot or its
  // warnings would appear twice.
  const ofBackground: ImportWarning[] = [];
  const backgroundOf = ({ bg }: MockupShot) => {
    const read = convertBackground({ bg });
    ofBackground.push(...read.warnings);
    return read.background;
  };
  // The set drops repeats by object identity, which works because screens hold the very objects of
  // the active list. Order is then numbered anew, by first appearance.
  const finish = (
    template: MockupRow["template"],
    background: ImportBackground,
    used: readonly ImportCard[],
  ): MockupRow => ({
    template,
    cards: [...new Set(used)].map((card, order) => ({ ...card, order })),
    background,
    warnings: {
      template: warnings,
      cards: manifest.kind === "cards" ? manifest.warnings : [],
      background: ofBackground,
    },
  });

  if (!reel) {
    const { device, params, screenAssetId } = first;
    return finish(
      { kind: "mockup", family: "mockup01", device, params, screenAssetId },
      backgroundOf(first),
      screensOf(first, 0, active),
    );
  }
  const screens = shots.map((shot, index) => screensOf(shot, index, active));
  // A null key marks a screen without a single film to carry on: a story, or a shot with no card.
  const offsets = reelScreenOffsets(
    shots.map((shot, index) => ({
      ...shot,
      screenKey: shot.storyCycles ? null : (screens[index]![0]?.rowId ?? null),
    })),
  );
  const reelShots = shots.map((shot, index): ImportReelShot => {
    const { device, params, startSec, durationSec } = shot;
    return {
      ...{ index, device, params, startSec, durationSec },
      screenRowIds: screens[index]!.map(({ rowId }) => rowId),
      screenOffsetSec: offsets[index]!,
      background: backgroundOf(shot),
    };
  });
  // Takes the first shot's background as already read. If that shot starts later than TINY_SEC,
  // the reel opens on the plain solid one.
  const [opening] = reelShots;
  return finish(
    { kind: "mockup-reel", family: "mockup01", compSec, lengthSec, shots: reelShots },
    opening && opening.startSec <= TINY_SEC ? opening.background : solidBackground(),
    screens.flat(),
  );
}
