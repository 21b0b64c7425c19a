/*
 * Shows a product table next to an inspector for the opened row. `openIndex` drives both sides:
 * opening a row sets it, the previous and next handlers move it by one, and closing resets it to
 * null.
 */
import { useState } from "react";
import { formatCurrency, formatInteger } from "#shared/format.ts";
import { Button } from "../controls/button.tsx";
import { KeyValueList, KeyValueRow } from "../display/key-value.tsx";
import { SplitView } from "../page/split-view.tsx";
import { DataTable } from "../table/data-table.tsx";
import { createInventoryRows, INVENTORY_COLUMNS } from "./inventory-sample.tsx";

/**
 * Created once, outside the component, because `onRowOpen` finds the opened row with `indexOf`,
 * which compares by identity. Rows created anew on each render would also lose that link.
 */
const ROWS = createInventoryRows(14);

function Demo() {
  const [openIndex, setOpenIndex] = useState<number | null>(null);
  const row = openIndex === null ? undefined : ROWS[openIndex];
  // Returns undefined when there's no row at the index, so there is no step past either end. With
  // 14 rows, index 13 asks for `ROWS[14]` and gets no next handler, and index 0 asks for
  // `ROWS[-1]` and gets no previous one.
  const getStepHandler = (index: number) => (ROWS[index] ? () => setOpenIndex(index) : undefined);
  // `|| undefined` leaves `aria-current` off the other rows instead of setting it to false.
  return (
    <SplitView
      storageKey="gallery"
      defaultWidth={380}
      onClose={() => setOpenIndex(null)}
      onPrev={openIndex === null ? undefined : getStepHandler(openIndex - 1)}
      onNext={openIndex === null ? undefined : getStepHandler(openIndex + 1)}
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
          onRowOpen={(opened) => setOpenIndex(ROWS.indexOf(opened))}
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
