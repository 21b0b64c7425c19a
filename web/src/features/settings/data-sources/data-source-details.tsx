/*
 * Shows one data source in full, and supplies the class label and the origin mark that the table
 * rows use as well. Both work from the row alone, so the table and the inspector agree.
 */
import type { DataSourceRow } from "#core/api/records/settings.ts";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { DataKindBadge } from "#ui/money/data-kind-badge.tsx";
import { PlaneMark } from "#ui/product/data-plane.tsx";
import { DATA_KIND_TEXTS, dataSourcePlane, freshnessText } from "./data-sources.ts";

interface DataSourceProps {
  row: DataSourceRow;
}

export function DataSourceClassLabel({ row: { klass } }: DataSourceProps) {
  // The lookup also turns the plain `klass` text into a known kind for the badge. A class that
  // isn't in the list is shown as neutral text instead of being left out.
  const knownKind = DATA_KIND_TEXTS.find(({ kind }) => kind === klass);
  if (knownKind) return <DataKindBadge kind={knownKind.kind}>{knownKind.label}</DataKindBadge>;
  return (
    <StatusText tone="neutral" className="text-label">
      {klass}
    </StatusText>
  );
}

export function DataSourcePlaneMark({ row }: DataSourceProps) {
  // Null covers two cases: a class of `unavailable`, and a source text that matches neither
  // provider.
  const plane = dataSourcePlane(row);
  return plane ? (
    <PlaneMark plane={plane} label essential />
  ) : (
    <span className="text-ink-3 text-label">No recorded source</span>
  );
}

/**
 * A null operation or authorization gets its own wording, while `freshnessText` also replaces
 * blank text and a single dash.
 */
export const DataSourceDetails = ({ row }: DataSourceProps) => (
  <>
    <h2 className="font-semibold text-ink text-subhead">{row.metric}</h2>
    <KeyValueList className="wrap-anywhere">
      <KeyValueRow label="Feature">{row.feature}</KeyValueRow>
      <KeyValueRow label="Class">
        <DataSourceClassLabel row={row} />
      </KeyValueRow>
      <KeyValueRow label="Data from">
        <DataSourcePlaneMark row={row} />
      </KeyValueRow>
      <KeyValueRow label="Source">{row.source}</KeyValueRow>
      <KeyValueRow label="Operation">{row.operation ?? "None named"}</KeyValueRow>
      <KeyValueRow label="Authorization">{row.authorization ?? "None needed"}</KeyValueRow>
      <KeyValueRow label="Freshness">{freshnessText(row.freshness)}</KeyValueRow>
      <KeyValueRow label="Coverage">{row.coverage}</KeyValueRow>
      <KeyValueRow label="Retention">{row.retention}</KeyValueRow>
      <KeyValueRow label="Redistribution">{row.redistribution}</KeyValueRow>
      <KeyValueRow label="Cost">{row.cost}</KeyValueRow>
    </KeyValueList>
  </>
);
