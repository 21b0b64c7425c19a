/*
 * Shows facts about a listing as labeled rows, and where stored data came from and how old it is
 * as a single line. The source line wraps separate source, operation and time values into a
 * provenance object and passes it to the provenance line, unless the layout has a placeholder for
 * missing data.
 */
import { type ReactNode, useMemo } from "react";
import type { ListingProvenance } from "#core/api/records/listings.ts";
import { formatDateTime, joinWithDots } from "#shared/format.ts";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { useTimeBasedValue } from "#ui/hooks/use-age.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { operationLabel } from "../amazon-names.ts";
import { NotReported } from "./badges.tsx";
import { listingSourceLabel, timestampAge } from "./format.ts";

/**
 * The label also serves as the row's React key, so it has to be unique within a list.
 */
export type Fact = readonly [label: string, value: ReactNode, detail?: ReactNode];

interface FactsProps {
  /** False for rows that don't apply. */
  rows: readonly (Fact | false)[];
  empty?: ReactNode;
  className?: string;
}

/**
 * Null, undefined and "" are replaced by `empty`. A value of 0 is a real fact and stays.
 */
export const ListingFactsList = ({ rows, empty = <NotReported />, className }: FactsProps) => (
  <KeyValueList className={className}>
    {rows
      .filter((row) => row !== false)
      .map(([label, value, detail]) => (
        <KeyValueRow
          key={label}
          label={label}
          detail={detail}
          className="min-h-8"
          valueClassName="wrap-anywhere"
        >
          {value === null || value === undefined || value === "" ? empty : value}
        </KeyValueRow>
      ))}
  </KeyValueList>
);

const LINE_CLASS = "relative text-ink-3 text-label";

export function ListingProvenanceLine({ provenance }: { provenance: ListingProvenance | null | undefined }) {
  // The service sends the age at the time of its response. A timestamp lets the displayed age keep increasing.
  const observedAt = useMemo(
    () =>
      typeof provenance?.age_seconds === "number"
        ? Date.now() - provenance.age_seconds * 1000
        : provenance?.observed_at,
    [provenance],
  );
  // The memo above fixes the timestamp for as long as the provenance object is the same. An age of
  // 120 seconds received at 12:00 gives 11:58, so at 12:03 the line says 5 minutes. Recalculating
  // the timestamp on every render would hold the age at 2 minutes.
  const age = useTimeBasedValue(() => timestampAge(observedAt));
  // Has to come after the hooks, because React needs the same hooks to run on every render.
  if (!provenance) return <span className={LINE_CLASS}>Nothing stored yet</span>;
  return (
    <span
      title={provenance.note || formatDateTime(provenance.observed_at) || undefined}
      className={LINE_CLASS}
    >
      {joinWithDots(
        listingSourceLabel(provenance.source),
        provenance.operation && operationLabel(provenance.operation),
        age ?? "time unknown",
      )}
      {provenance.note && <span className="sr-only">. {provenance.note}</span>}
    </span>
  );
}

/**
 * Sleek has no placeholder, so there a line without source and time still renders, as an unknown
 * source and time.
 */
const NO_SOURCE = byLayout<{ placeholder?: ReactNode }>(
  {},
  { placeholder: <NotReported why="Source unknown" /> },
);

export const ListingSourceLine = ({
  source,
  operation,
  at,
}: Record<"source" | "operation" | "at", string | null>) =>
  (!source && !at && NO_SOURCE.placeholder) || (
    <ListingProvenanceLine provenance={{ source, operation, observed_at: at }} />
  );
