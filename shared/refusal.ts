/**
 * The base of every error whose message is a finished sentence for the teacher.
 * Logs name the class and never the sentence, because sentences name children.
 */
export class Refusal extends Error {
  constructor(message: string) {
    super(message);
    this.name = new.target.name;
  }
}
