/*
 * Runs `alignEnvelopes` in a worker and posts back either the alignment or the message of what it
 * threw.
 */
import { type Alignment, alignEnvelopes } from "./align-envelopes";

export interface AlignRequest {
  a: Float64Array;
  b: Float64Array;
  perSecond: number;
}
export type AlignReply = Alignment | { error: string };

const scope = self as unknown as {
  onmessage: (event: MessageEvent<AlignRequest>) => void;
  postMessage(reply: AlignReply): void;
};

scope.onmessage = ({ data: { a, b, perSecond } }) => {
  try {
    scope.postMessage(alignEnvelopes(a, b, perSecond));
  } catch (error) {
    // `alignElsewhere` throws this text again on the page.
    scope.postMessage({ error: (error as Error).message });
  }
};
