/**
 * The first letter of a name, in place of a photo. CSS draws the letter, which keeps it out of the text of the page: the
 * whole name is next to it.
 */
export function Avatar({ name }: { name: string }) {
  return <span className="avatar" data-letter={[...name][0]?.toUpperCase()} />;
}
