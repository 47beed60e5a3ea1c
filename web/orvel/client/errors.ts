/** Callers tell what went wrong by the kind of error and the answer's status. */
class AnswerError extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
    this.name = new.target.name;
  }
}

/** What the service has answered; undefined where it hasn't, or in another form than promised. */
export const statusOf = (error: unknown): number | undefined =>
  error instanceof AnswerError ? error.status : undefined;

/** One that a request asks for by its kind alone. */
export type AnswerErrorClass = new (status: number) => AnswerError & { nameTaken?: boolean };

export class OrvelResponseError extends AnswerError {
  constructor(status: number) {
    super(status, `Orvel response ${status}`);
  }
}
export class MediaRequestError extends AnswerError {
  constructor(status: number) {
    super(status, "Media request failed");
  }
}
export class OwnerRequestError extends AnswerError {
  constructor(status: number) {
    super(status, "Owner request failed");
  }
}
export class ReportRequestError extends AnswerError {
  constructor(status: number) {
    super(status, "Report request failed");
  }
}
export class SearchRequestError extends AnswerError {
  constructor(status: number, text = "Search request failed") {
    super(status, text);
  }
}
export class ProfileRequestError extends AnswerError {
  constructor(status: number) {
    super(status, "Profile request failed");
  }
}
export class ProfileDetailsError extends AnswerError {
  constructor(status: number) {
    super(status, "Profile details unavailable");
  }
}
export class BoardRequestError extends AnswerError {
  constructor(status: number) {
    super(status, "Board request failed");
  }
}
/** The errors of changes to a board tell whether its name is another board's. */
class BoardChangeError extends AnswerError {
  nameTaken?: boolean;
}
export class BoardCreateError extends BoardChangeError {
  constructor(status: number) {
    super(status, "Board creation failed");
  }
}
export class BoardUpdateError extends BoardChangeError {
  constructor(status: number) {
    super(status, "Board update failed");
  }
}
export class BoardDeletionError extends AnswerError {
  constructor(status: number) {
    super(status, "Board deletion failed");
  }
}
export class BoardOrderError extends AnswerError {
  constructor(status: number) {
    super(status, "Board ordering failed");
  }
}
export class FollowRequestError extends AnswerError {
  constructor(status: number) {
    super(status, "Follow request failed");
  }
}
export class FeedUnavailableError extends AnswerError {
  constructor(status: number) {
    super(status, "Feed unavailable");
  }
}
export class SocialFeedUnavailableError extends AnswerError {
  constructor(status: number) {
    super(status, "Feed unavailable");
  }
}
export class OnboardingSaveError extends AnswerError {
  constructor(status: number, text?: string) {
    super(status, text || "Your choices could not be saved. Try again.");
  }
}
