interface ChildProps {
  goesBy?: string | undefined;
  legalName?: string | null | undefined;
}

/** Tells apart two children who go by the same name. One who has a single name has it once. */
export const ChildName = ({ goesBy, legalName }: ChildProps) => (
  <>
    <b>{goesBy}</b> <small>{legalName !== goesBy && legalName}</small>
  </>
);

/** Which of two Emmas, on a page that may carry no last name: the number leads to her face. */
export const ListNumber = ({ number }: { number: number | null | undefined }) =>
  number && <small> · number {number} on the class list</small>;

/** Below a paper on which there is room for the number alone. */
export const LIST_NUMBERS = 'A number beside a name is the child’s place on the class list.';

/** The photo, or the first letter of the name where there is none. */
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
