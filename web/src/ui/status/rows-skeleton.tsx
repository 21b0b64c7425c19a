/** Stands in for a page on its way. It fades in late, so that one which loads at once doesn't flicker. */
export const RowsSkeleton = ({ rows = 4 }: { rows?: number }) => (
  <div aria-busy="true" className="grid gap-2 transition-opacity delay-150 duration-200 starting:opacity-0">
    <span className="sr-only">Loading…</span>
    {[...Array(rows).keys()].map((row) => (
      <div key={row} className="ui-shimmer h-row rounded-ctl" />
    ))}
  </div>
);
