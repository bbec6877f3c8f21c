interface ChildProps {
  goesBy?: string | undefined;
  legalName?: string | null | undefined;
}

/** Shows the legal name as well, unless it is the same: two children can go by one name. */
export const ChildName = ({ goesBy, legalName }: ChildProps) => (
  <>
    <b>{goesBy}</b> <small>{legalName !== goesBy && legalName}</small>
  </>
);

/** Tells two Emmas apart where last names are not allowed. The number is the place on the class list, which has photos. */
export const ListNumber = ({ number }: { number: number | null | undefined }) =>
  number && <small> · number {number} on the class list</small>;

/** Printed below the text on a page that has only the bare number beside a name, because `ListNumber` would not fit. */
export const LIST_NUMBERS = 'A number beside a name is the child’s place on the class list.';

/** If there is no photo, draws the first letter of the name. */
export function Photo({
  src,
  goesBy = '',
}: {
  src?: string | null | undefined;
  goesBy?: string | undefined;
}) {
  if (src) return <img className="photo" src={src} alt="" />;
  return <span className="photo">{[...goesBy][0]?.toUpperCase() ?? '?'}</span>;
}
