/** What a person is told, word for word, of a copy that can't be taken. */
export class CopyRefusal extends Error {
  override readonly name = "CopyRefusal";
}
