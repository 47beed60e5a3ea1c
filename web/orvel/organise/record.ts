/** A person's library as their assistant reads it, and what it suggests to do with it. */

export interface OrganiseBoard {
  id: string;
  name: string;
  private: boolean;
  /** Of saves. */
  count: number;
  slug?: string;
  unlisted?: true;
}
export interface OrganiseItem {
  id: string;
  title: string;
  description?: string;
  tags?: string[];
  type: "image" | "video";
  colors: string[];
  /** The site that it comes from. */
  source?: string;
  /** By the person themselves: it stays theirs without any board. */
  uploaded?: true;
  inbox?: true;
  /** Ids of the boards that hold it, but for the inbox. */
  boards: string[];
}
/** What the checks of a plan need to know of the library. */
export interface OrganiseLibrary {
  boards: readonly Pick<OrganiseBoard, "id" | "name" | "private" | "count">[];
  items: readonly Pick<OrganiseItem, "id" | "boards" | "uploaded" | "inbox">[];
  /** It was too long to be read in full. */
  truncated: boolean;
}
export interface OrganiseSnapshot extends OrganiseLibrary {
  boards: OrganiseBoard[];
  items: OrganiseItem[];
}

/** Saves that go to a board or leave it. */
export interface BoardItems {
  /** An id. */
  board: string;
  items: string[];
}
/** A plan that has passed `validateOrganisePlan`. */
export interface OrganisePlan {
  summary: string;
  create: { name: string; private: boolean; items: string[] }[];
  add: BoardItems[];
  remove: BoardItems[];
  rename: { board: string; name: string }[];
  delete?: string[];
  /** Ids, and "new:" with the name of a board that the plan makes. */
  order?: string[];
}
