/**
 * A placeholder for a page that is loading. It fades in after a moment, so that it doesn't flash when a page loads
 * quickly.
 */
export const RowsSkeleton = ({ rows = 4 }: { rows?: number }) => (
  <div aria-busy="true" className="grid gap-2 transition-opacity delay-150 duration-200 starting:opacity-0">
    <span className="sr-only">Loading…</span>
    {[...Array(rows).keys()].map((row) => (
      <div key={row} className="ui-shimmer h-row rounded-ctl" />
    ))}
  </div>
);
