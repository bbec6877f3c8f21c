/** What a card was worked out from. No date in it breaks at the end of a line. */
export const Arithmetic = ({ children }: { children: string }) =>
  children.split(/(\d{4}-\d\d-\d\d)/).map((part, place) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the parts of one text keep their places.
    <span key={place} className={place % 2 ? 'date' : undefined}>
      {part}
    </span>
  ));
