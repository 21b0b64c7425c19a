import { useState } from "react";
import { formatCurrency, formatInteger } from "#shared/format.ts";
import { Button } from "../controls/button.tsx";
import { KeyValueList, KeyValueRow } from "../display/key-value.tsx";
import { SplitView } from "../page/split-view.tsx";
import { DataTable } from "../table/data-table.tsx";
import { INVENTORY_COLUMNS, inventoryRows } from "./inventory-sample.tsx";

const ROWS = inventoryRows(14);

function Demo() {
  const [position, setPosition] = useState<number | null>(null);
  const row = position === null ? undefined : ROWS[position];
  const goTo = (next: number) => (ROWS[next] ? () => setPosition(next) : undefined);
  return (
    <SplitView
      storageKey="gallery"
      defaultWidth={380}
      onClose={() => setPosition(null)}
      onPrev={position === null ? undefined : goTo(position - 1)}
      onNext={position === null ? undefined : goTo(position + 1)}
      inspectorLabel={row?.title ?? ""}
      caption={row?.asin}
      fullPageHref={`/research/${row?.asin}`}
      footer={<Button size="sm">Restock</Button>}
      list={
        <DataTable
          id="gallery.split"
          caption="Products with details"
          rows={ROWS}
          rowKey={({ asin }) => asin}
          rowProps={({ asin }) => ({ "aria-current": asin === row?.asin || undefined })}
          columns={INVENTORY_COLUMNS.filter(({ id }) => id !== "actions")}
          onRowOpen={(opened) => setPosition(ROWS.indexOf(opened))}
        />
      }
      inspector={
        row && (
          <>
            <img src={row.image} alt="" className="size-24 rounded-card" />
            <KeyValueList>
              <KeyValueRow label="Brand">{row.brand}</KeyValueRow>
              <KeyValueRow label="Price">{formatCurrency(row.price) ?? "Not offered"}</KeyValueRow>
              <KeyValueRow label="Your cost">{formatCurrency(row.cost)}</KeyValueRow>
              <KeyValueRow label="Available">{formatInteger(row.available)}</KeyValueRow>
            </KeyValueList>
          </>
        )
      }
    />
  );
}

export default { title: "Split view", order: 105, Demo };
