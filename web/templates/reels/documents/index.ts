import type { FrameDocument } from "../../presentation/ready-frame";
import { type ReelSketch, reel } from "../reel";
import { courtside } from "./courtside";
import { crateCo } from "./crate-co";
import { crumb } from "./crumb";
import { daybreak } from "./daybreak";
import { drum } from "./drum";
import { ember } from "./ember";
import { ferment } from "./ferment";
import { ferrow } from "./ferrow";
import { fieldNotebook } from "./field-notebook";
import { foundryClub } from "./foundry-club";
import { glyphs } from "./glyphs";
import { goodIdeas } from "./good-ideas-word-by-word";
import { hackWeekend } from "./hack-weekend";
import { halfmoonPress } from "./halfmoon-press";
import { kerb } from "./kerb";
import { kestrel } from "./kestrel";
import { kova } from "./kova";
import { lateTakes } from "./late-takes";
import { leafy } from "./leafy";
import { linen } from "./linen";
import { loopRadio } from "./loop-radio";
import { makeGoodWork } from "./make-good-work";
import { marginNotes } from "./margin-notes";
import { matcha } from "./matcha";
import { monochrome } from "./monochrome";
import { montra } from "./montra";
import { morrow } from "./morrow";
import { moss } from "./moss";
import { nocturne } from "./nocturne";
import { nordSailmakers } from "./nord-sailmakers";
import { northline } from "./northline";
import { oakIron } from "./oak-iron";
import { openEveryDayPop } from "./open-every-day-pop";
import { outOfOffice } from "./out-of-office";
import { parla } from "./parla";
import { pebble } from "./pebble";
import { readySetGo } from "./ready-set-go";
import { riseAndRun } from "./rise-and-run";
import { slowEvening } from "./slow-evening";
import { specimen } from "./specimen";
import { sprout } from "./sprout";
import { studio2026 } from "./studio-2026";
import { studioParallel } from "./studio-parallel";
import { theScoop } from "./the-scoop";
import { theWall } from "./the-wall";
import { ticket } from "./ticket";
import { toolLibrary } from "./tool-library";
import { volta } from "./volta";

/** By the ids of the catalogue. */
export const SKETCHES: Readonly<Record<string, ReelSketch>> = {
  kerb,
  "make-good-work": makeGoodWork,
  parla,
  nocturne,
  "the-wall": theWall,
  crumb,
  "hack-weekend": hackWeekend,
  "out-of-office": outOfOffice,
  ferrow,
  "open-every-day-pop": openEveryDayPop,
  "foundry-club": foundryClub,
  "the-scoop": theScoop,
  "rise-and-run": riseAndRun,
  "nord-sailmakers": nordSailmakers,
  kova,
  glyphs,
  "ready-set-go": readySetGo,
  "tool-library": toolLibrary,
  sprout,
  kestrel,
  northline,
  "studio-parallel": studioParallel,
  "halfmoon-press": halfmoonPress,
  morrow,
  "oak-iron": oakIron,
  "field-notebook": fieldNotebook,
  "good-ideas-word-by-word": goodIdeas,
  "slow-evening": slowEvening,
  specimen,
  "late-takes": lateTakes,
  montra,
  ember,
  matcha,
  "crate-co": crateCo,
  "loop-radio": loopRadio,
  moss,
  linen,
  ticket,
  courtside,
  pebble,
  monochrome,
  daybreak,
  leafy,
  ferment,
  drum,
  volta,
  "margin-notes": marginNotes,
  "studio-2026": studio2026,
};

/** The layers of every type reel. */
export const TYPE_REELS: Readonly<Record<string, FrameDocument>> = Object.fromEntries(
  Object.entries(SKETCHES).map(([id, sketch]) => [id, reel(id, sketch)]),
);
