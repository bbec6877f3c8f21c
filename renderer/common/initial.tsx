/** Stands where a photo would. It is drawn, not written: nobody has to read it twice. */
export function Initial({ name }: { name: string }) {
  return <span className="initial" data-letter={[...name][0]?.toUpperCase()} />;
}
