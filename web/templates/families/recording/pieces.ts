import type { SlotTrim, TemplateParams } from "@document/world/templates";
import { clamp } from "@ground/basics";
import { readSlotTrims, writeSlotTrims } from "../../slots/edits";
import { clampSpeedRate, type ShownStretch } from "./time-map";

/** A stretch of a recording that plays in one go, in seconds. What was cut out between two of them leaves no gap. */
export interface Piece {
  /** When it begins to show. */
  at: number;
  in: number;
  out: number;
  rate: number;
}

const [SHORTEST_S, LONGEST_S, USUAL_S] = [0.1, 86_400, 10];

export const recordingDurationSec = ({ durationSec }: TemplateParams): number =>
  clamp(
    typeof durationSec === "number" && Number.isFinite(durationSec) ? durationSec : USUAL_S,
    SHORTEST_S,
    LONGEST_S,
  );

export const lengthOf = ({ in: from, out: to, rate }: Omit<Piece, "at">): number => (to - from) / rate;

/** What is left of the recording, in the order in which it plays. */
export function piecesOf(params: TemplateParams): Piece[] {
  const [trim] = readSlotTrims(params, 1);
  const total = recordingDurationSec(params);
  if (trim?.segments) return trim.segments.map(({ rate = 1, ...segment }) => ({ ...segment, rate }));
  const from = trim?.in ?? 0;
  const to = Math.min(trim?.out ?? total, total);
  return [{ at: trim?.startAt ?? 0, in: Math.min(from, to - 0.01), out: to, rate: 1 }];
}

export const shownSeconds = (params: TemplateParams): number => {
  const last = piecesOf(params).at(-1);
  return last ? Math.max(SHORTEST_S, last.at + lengthOf(last)) : SHORTEST_S;
};

export const stretchesOf = (params: TemplateParams): ShownStretch[] =>
  piecesOf(params).map((piece) => ({
    sourceStartMs: piece.in * 1000,
    sourceEndMs: piece.out * 1000,
    outputStartMs: piece.at * 1000,
    outputEndMs: (piece.at + lengthOf(piece)) * 1000,
    rate: piece.rate,
  }));

/** The parameters once only these pieces are left, one directly after the other. */
export function withPieces(params: TemplateParams, pieces: readonly Omit<Piece, "at">[]): TemplateParams {
  let at = 0;
  const segments = pieces.map((piece) => {
    const { in: from, out: to, rate } = piece;
    const segment = { at, in: from, out: to, ...(rate !== 1 && { rate }) };
    at += lengthOf(piece);
    return segment;
  });
  const [only] = pieces;
  const isWhole =
    pieces.length === 1 &&
    only.rate === 1 &&
    only.in <= 0.005 &&
    only.out >= recordingDurationSec(params) - 0.005;
  const trim: SlotTrim | null = isWhole ? null : { segments };
  return writeSlotTrims(params, [trim]);
}

/** Keeps a cut away from the ends of a piece: what it left there could be neither seen nor held. */
const CUT_MARGIN_S = 0.01;

/** Cuts in two what plays at a time; null where there is nothing to cut. */
export function splitPiece(pieces: readonly Piece[], seconds: number): Piece[] | null {
  const at = pieces.findIndex(
    (piece) => seconds > piece.at + CUT_MARGIN_S && seconds < piece.at + lengthOf(piece) - CUT_MARGIN_S,
  );
  if (at < 0) return null;
  const piece = pieces[at];
  const cut = piece.in + (seconds - piece.at) * piece.rate;
  return pieces.toSpliced(at, 1, { ...piece, out: cut }, { ...piece, at: seconds, in: cut });
}

const SHORTEST_PIECE_S = 0.1;

/** Moves an end of a piece by seconds of the recording, as far as its neighbours and the recording leave room. */
export function trimPiece(
  pieces: readonly Piece[],
  index: number,
  edge: "in" | "out",
  to: number,
  total: number,
): Piece[] {
  const piece = pieces[index];
  const least = edge === "in" ? (pieces[index - 1]?.out ?? 0) : piece.in + SHORTEST_PIECE_S;
  const most = edge === "in" ? piece.out - SHORTEST_PIECE_S : (pieces[index + 1]?.in ?? total);
  return pieces.with(index, {
    ...piece,
    [edge]: clamp(to, Math.min(least, piece[edge]), Math.max(most, piece[edge])),
  });
}

export const setPieceRate = (pieces: readonly Piece[], index: number, rate: number): Piece[] =>
  pieces.with(index, { ...pieces[index], rate: clampSpeedRate(rate) });
