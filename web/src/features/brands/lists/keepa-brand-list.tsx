import { useState } from "react";
import type { KeepaBrandSummary } from "#core/api/records/brands.ts";
import { ValueOrUnknown } from "#features/sellers/entity-parts.tsx";
import { OpportunityScoreBadge } from "#features/sellers/opportunity-score.tsx";
import { plural } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { matching } from "#ui/controls/typed-text.ts";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { Age } from "#ui/display/relative-time.tsx";
import { FilterBar } from "#ui/filter/filter-bar.tsx";
import { rowSteps, SplitView } from "#ui/page/split-view.tsx";
import { NoMatches } from "#ui/status/states.tsx";

import {
  FIGURES,
  type KeepaBrandListProps,
  KeepaBrandTable,
  linkOf,
  reasonOf,
} from "./keepa-brand-table.tsx";

export function KeepaBrandList({ rows, ...table }: KeepaBrandListProps) {
  const [text, setText] = useState("");
  const [selected, setSelected] = useState<string | null>(null);
  const shown = matching(rows, text, (row) => [row.brand, row.main_category]);
  const open = shown.find(({ brand_key }) => brand_key === selected);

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
            {shown.length} of {rows.length} {plural(rows.length, "brand")}
          </span>
        }
      />
      {shown.length === 0 ? (
        <NoMatches onClear={() => setText("")}>No brands match “{text.trim()}”.</NoMatches>
      ) : (
        <SplitView
          storageKey="brand-list-keepa"
          inspectorLabel={open?.brand ?? "Brand"}
          caption="Keepa research"
          fullPageHref={open && linkOf(open)}
          {...rowSteps(
            shown.map(({ brand_key }) => brand_key),
            selected,
            setSelected,
          )}
          onClose={() => setSelected(null)}
          inspector={open && <KeepaBrandDetail row={open} onRemove={table.onRemove} />}
          list={<KeepaBrandTable {...table} rows={shown} selected={selected} onSelect={setSelected} />}
        />
      )}
    </>
  );
}

const KeepaBrandDetail = ({
  row,
  onRemove,
}: { row: KeepaBrandSummary } & Pick<KeepaBrandListProps, "onRemove">) => (
  <>
    <p className="font-semibold text-subhead">
      <OpportunityScoreBadge score={row.score} />
    </p>
    <KeyValueList>
      {Object.entries(FIGURES).map(([label, textOf]) => (
        <KeyValueRow key={label} label={label}>
          <ValueOrUnknown v={textOf(row)} reason={reasonOf(row)} />
        </KeyValueRow>
      ))}
    </KeyValueList>
    <p className="text-ink-3 text-label">
      {row.researched_at ? (
        <>
          Researched <Age at={row.researched_at} />
        </>
      ) : (
        "Not researched yet"
      )}
    </p>
    {row.notes && <p className="wrap-anywhere whitespace-pre-line text-copy text-ink-2">{row.notes}</p>}
    <div className="flex flex-wrap gap-2">
      <LinkButton variant="keepa" size="sm" href={linkOf(row)}>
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
