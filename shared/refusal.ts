/**
 * The base class of all errors whose message is a complete sentence for the teacher. The log names only the class, because
 * the sentence can name a child.
 */
export class Refusal extends Error {
  constructor(message: string) {
    super(message);
    this.name = new.target.name;
  }
}
