/**
 * The first letter of a name, in place of a photo. CSS draws the letter, so that it is not part of the text: the name is
 * there already.
 */
export function Avatar({ name }: { name: string }) {
  return <span className="avatar" data-letter={[...name][0]?.toUpperCase()} />;
}
