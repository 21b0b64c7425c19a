/*
 * Turns flag statuses into text for the screen: a label for one status, a line of totals and the
 * content of a flag's row. Wording and tones all come from `FLAG_STATUSES`, so the three stay
 * consistent.
 */
import { Fragment } from "react";
import { StatusText } from "#ui/display/tone.tsx";
import { FLAG_STATUSES, type FlagStatus, flagCounts, type ProductFlag } from "./flag-model.ts";

export const FlagStatusLabel = ({ status }: { status: FlagStatus }) => (
  <StatusText tone={FLAG_STATUSES[status].tone}>{FLAG_STATUSES[status].label}</StatusText>
);

/**
 * Renders nothing without flags. The dots between totals are hidden from screen readers.
 */
export const FlagCountsLine = ({ flags }: { flags: readonly ProductFlag[] }) =>
  flags.length > 0 && (
    <p className="flex flex-wrap gap-x-1.5 text-label tabular-nums">
      {flagCounts(flags).map(({ status, text }, index) => (
        <Fragment key={status}>
          {index > 0 && (
            <span aria-hidden="true" className="text-ink-3">
              ·
            </span>
          )}
          <StatusText tone={FLAG_STATUSES[status].tone}>{text}</StatusText>
        </Fragment>
      ))}
    </p>
  );

/** Styles for a button that contains a `FlagLine` and an icon. */
export const FLAG_ROW_STYLE =
  "group grid min-h-10 w-full grid-cols-[9.5rem_minmax(0,1fr)_auto_auto] items-center gap-x-3 text-left text-copy outline-focus transition-colors hover:bg-hover focus-visible:outline-2 focus-visible:-outline-offset-2 [&>svg]:size-4 [&>svg]:text-ink-3";

/**
 * Fills the first three of the row's four grid columns; the button's icon takes the last. The
 * `title` keeps a truncated fact readable.
 */
export const FlagLine = ({ flag: { name, fact, status } }: { flag: ProductFlag }) => (
  <>
    <span className="truncate font-medium text-ink">{name}</span>{" "}
    <span title={fact} className="truncate text-ink-2">
      {fact}
    </span>{" "}
    <FlagStatusLabel status={status} />
  </>
);
