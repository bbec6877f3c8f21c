/** Shows the figures behind a card. A date in them never breaks across two lines. */
export const Arithmetic = ({ children }: { children: string }) =>
  children.split(/(\d{4}-\d\d-\d\d)/).map((part, place) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the parts of one text keep their places.
    <span key={place} className={place % 2 ? 'date' : undefined}>
      {part}
    </span>
  ));
