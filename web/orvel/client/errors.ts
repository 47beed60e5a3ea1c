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
