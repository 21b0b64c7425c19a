/*
 * Shows a searchable list of Keepa brands beside a detail pane for the selected one. The search
 * text narrows the rows first, and the table, the row navigation and the selection all work on
 * that narrowed list. The selection is kept as a brand key, which the table sets through a
 * callback and the pane resolves back to a row. Closing the pane clears the key.
 */
import { useState } from "react";
import type { KeepaBrandSummary } from "#core/api/records/brands.ts";
import { ValueOrUnknown } from "#features/sellers/entity-parts.tsx";
import { OpportunityScoreBadge } from "#features/sellers/opportunity-score.tsx";
import { pluralize } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { filterByText } from "#ui/controls/typed-text.ts";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { Age } from "#ui/display/relative-time.tsx";
import { FilterBar } from "#ui/filter/filter-bar.tsx";
import { getRowNavigation, SplitView } from "#ui/page/split-view.tsx";
import { NoMatches } from "#ui/status/states.tsx";

import {
  FIGURE_FORMATTERS,
  getKeepaBrandUrl,
  getUnknownReason,
  type KeepaBrandListProps,
  KeepaBrandTable,
} from "./keepa-brand-table.tsx";

/**
 * The remaining props go to the table unchanged. `onRemove` is also handed to the detail pane, so
 * removal is offered in both places or in neither.
 */
export function KeepaBrandList({ rows, ...tableProps }: KeepaBrandListProps) {
  const [text, setText] = useState("");
  // Stores the key and not the row, so the pane shows current data when `rows` is replaced by
  // newer objects.
  const [selectedKey, setSelectedKey] = useState<string | null>(null);
  // The text is compared with the brand name and the main category, so notes aren't searched.
  const matchingRows = filterByText(rows, text, (row) => [row.brand, row.main_category]);
  // Looked up among the matching rows, so the pane empties when the search hides the selected
  // brand. The key itself remains, and the brand is selected again once the search lets it
  // through.
  const selectedRow = matchingRows.find(({ brand_key }) => brand_key === selectedKey);

  // The counter's noun follows the total and not the matches, as in "1 of 12 brands". Row
  // navigation gets the keys of the matching rows only, so it can't step to a brand that the
  // search has hidden. Clearing the search leaves the selection alone.
  return (
    <>
      <FilterBar
        label="Brand list filters"
        search={{
          value: text,
          onChange: setText,
          placeholder: "Brand or category",
          label: "Search these brands",
          slash: false,
        }}
        onClear={() => setText("")}
        actions={
          <span className="px-2 text-ink-3 text-label">
            {matchingRows.length} of {rows.length} {pluralize(rows.length, "brand")}
          </span>
        }
      />
      {matchingRows.length === 0 ? (
        <NoMatches onClear={() => setText("")}>No brands match “{text.trim()}”.</NoMatches>
      ) : (
        <SplitView
          storageKey="brand-list-keepa"
          inspectorLabel={selectedRow?.brand ?? "Brand"}
          caption="Keepa research"
          fullPageHref={selectedRow && getKeepaBrandUrl(selectedRow)}
          {...getRowNavigation(
            matchingRows.map(({ brand_key }) => brand_key),
            selectedKey,
            setSelectedKey,
          )}
          onClose={() => setSelectedKey(null)}
          inspector={selectedRow && <KeepaBrandDetail row={selectedRow} onRemove={tableProps.onRemove} />}
          list={
            <KeepaBrandTable
              {...tableProps}
              rows={matchingRows}
              selectedKey={selectedKey}
              onSelect={setSelectedKey}
            />
          }
        />
      )}
    </>
  );
}

/**
 * Rows come straight from `FIGURE_FORMATTERS`, so a figure added there appears here too, in the
 * same order. Being a `const`, this component isn't hoisted for use; it works below
 * `KeepaBrandList` because it is first read when that renders, after the module has loaded.
 * Removal passes the brand name, not the `brand_key` used for selection.
 */
const KeepaBrandDetail = ({
  row,
  onRemove,
}: { row: KeepaBrandSummary } & Pick<KeepaBrandListProps, "onRemove">) => (
  <>
    <p className="font-semibold text-subhead">
      <OpportunityScoreBadge score={row.score} />
    </p>
    <KeyValueList>
      {Object.entries(FIGURE_FORMATTERS).map(([label, formatFigure]) => (
        <KeyValueRow key={label} label={label}>
          <ValueOrUnknown v={formatFigure(row)} reason={getUnknownReason(row)} />
        </KeyValueRow>
      ))}
    </KeyValueList>
    <p className="text-ink-3 text-label">
      {row.researched_at ? (
        <>
          Researched <Age timestamp={row.researched_at} />
        </>
      ) : (
        "Not researched yet"
      )}
    </p>
    {row.notes && <p className="wrap-anywhere whitespace-pre-line text-copy text-ink-2">{row.notes}</p>}
    <div className="flex flex-wrap gap-2">
      <LinkButton variant="keepa" size="sm" href={getKeepaBrandUrl(row)}>
        Open Keepa brand view
      </LinkButton>
      {onRemove && (
        <Button variant="danger" size="sm" onClick={() => onRemove(row.brand)}>
          Remove from watchlist
        </Button>
      )}
    </div>
  </>
);
