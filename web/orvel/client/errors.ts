/** Callers tell what went wrong by the kind of error and the answer's status. */
class AnswerError extends Error {
  /** Another board of the person is called so. */
  nameTaken?: boolean;
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
    this.name = new.target.name;
  }
}
/** One that a request asks for by its kind alone. */
export type AnswerErrorClass = new (status: number) => AnswerError;

/** What the service has answered; 0 where it hasn't, or in another form than promised. */
export const statusOf = (error: unknown): number => (error instanceof AnswerError ? error.status : 0);

const failing = (text: string) =>
  class extends AnswerError {
    constructor(status: number, told = text) {
      super(status, told);
    }
  };
export class MediaRequestError extends failing("Media request failed") {}
export class OwnerRequestError extends failing("Owner request failed") {}
export class ReportRequestError extends failing("Report request failed") {}
export class SearchRequestError extends failing("Search request failed") {}
export class ProfileRequestError extends failing("Profile request failed") {}
export class FollowRequestError extends failing("Follow request failed") {}
export class BoardRequestError extends failing("Board request failed") {}
export class BoardCreateError extends failing("Board creation failed") {}
export class BoardUpdateError extends failing("Board update failed") {}
export class BoardDeletionError extends failing("Board deletion failed") {}
export class BoardOrderError extends failing("Board ordering failed") {}
export class FeedUnavailableError extends failing("Feed unavailable") {}
export class SocialFeedUnavailableError extends failing("Feed unavailable") {}
export class OrvelResponseError extends AnswerError {
  constructor(status: number) {
    super(status, `Orvel response ${status}`);
  }
}
