import { type ReactNode, useMemo } from "react";
import type { ListingProvenance } from "#core/api/records/listings.ts";
import { dotted, formatDateTime } from "#shared/format.ts";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { useAsTimePasses } from "#ui/hooks/use-age.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { operationLabel } from "../amazon-names.ts";
import { NotReported } from "./badges.tsx";
import { listingSourceLabel, timestampAge } from "./words.ts";

export type Fact = readonly [label: string, value: ReactNode, detail?: ReactNode];

interface FactsProps {
  /** False for rows that don't apply. */
  rows: readonly (Fact | false)[];
  empty?: ReactNode;
  className?: string;
}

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

const LINE = "relative text-ink-3 text-label";

export function ListingProvenanceLine({ p }: { p: ListingProvenance | null | undefined }) {
  // The service sends the age at the time of its response. A timestamp lets the displayed age keep increasing.
  const at = useMemo(
    () => (typeof p?.age_seconds === "number" ? Date.now() - p.age_seconds * 1000 : p?.observed_at),
    [p],
  );
  const age = useAsTimePasses(() => timestampAge(at));
  if (!p) return <span className={LINE}>Nothing stored yet</span>;
  return (
    <span title={p.note || formatDateTime(p.observed_at) || undefined} className={LINE}>
      {dotted(
        listingSourceLabel(p.source),
        p.operation && operationLabel(p.operation),
        age ?? "time unknown",
      )}
      {p.note && <span className="sr-only">. {p.note}</span>}
    </span>
  );
}

const NO_SOURCE = byLayout<{ mark?: ReactNode }>({}, { mark: <NotReported why="Source unknown" /> });

export const ListingSourceLine = ({
  source,
  operation,
  at,
}: Record<"source" | "operation" | "at", string | null>) =>
  (!source && !at && NO_SOURCE.mark) || <ListingProvenanceLine p={{ source, operation, observed_at: at }} />;
