/** The logo and the name. They are only shown together. */
export function Brand() {
  return (
    <div className="brand">
      <svg className="tally" viewBox="0 0 22 22" aria-hidden="true">
        <path d="M4 4v14M8.5 4v14M13 4v14M17.5 4v14M1.5 15.5 20.5 6.5" />
      </svg>
      <span>Orvane</span>
    </div>
  );
}
