/*
 * Shows the comparison that the address asks for. The ids parameter is the source of truth: with
 * two to five IDs the page loads and shows the comparison, otherwise it shows the picker filled
 * with whatever IDs were found. The picker and the table's links change the address, which leads
 * back through the same check. One request supplies the profiles, the shared products and the
 * notes.
 */
import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { SellerComparison } from "#core/api/records/sellers.ts";
import { useSearchParams } from "#core/page/router-hooks.ts";
import { formatInteger } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { MutedParagraph, MutedText } from "#ui/status/muted-text.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { DiscoveryUnavailableNotice } from "../discovery-notices.tsx";
import { createFigureColumn } from "../parts/cells.tsx";
import { canCompare, parseIdsParameter } from "./comparison.ts";
import { ComparisonTable } from "./comparison-table.tsx";
import { SellerComparePicker } from "./seller-compare-picker.tsx";

export function SellerComparisonPage() {
  // A missing parameter gives an empty list and so an empty picker. Six IDs are kept rather than
  // cut, which lets the picker report the limit.
  const ids = parseIdsParameter(useSearchParams().get("ids"));
  return (
    <div>
      <PageHeader
        title="Compare sellers"
        description="Profiles side by side, then the products each pair shares."
        about="Profiles and shared products, side by side. Only details that exist for at least one seller are shown; the highest value of a row, where higher means a stronger seller, is shown in green."
        actions={<LinkButton href="/sellers">Choose other sellers</LinkButton>}
      />
      {canCompare(ids) ? (
        <Comparison ids={ids} />
      ) : (
        <Panel
          title="Choose 2 to 5 sellers"
          description="Paste seller IDs here, or select sellers in Discover or your sellers database and choose Compare."
        >
          <SellerComparePicker current={ids} />
        </Panel>
      )}
    </div>
  );
}

/**
 * One row is one pair of sellers on one basis. The table's row key joins a, b and basis, so a pair
 * listed on two bases still has distinct keys.
 */
const OVERLAP_COLUMNS: DataTableColumn<SellerComparison["overlap"][number]>[] = [
  {
    id: "sellers",
    header: "Sellers",
    cell: ({ a, b }) => (
      <>
        {a} <MutedText>and</MutedText> {b}
      </>
    ),
  },
  createFigureColumn("Shared products", ({ shared }) => formatInteger(shared)),
  { id: "basis", header: "Basis", className: "text-ink-2", cell: ({ basis }) => basis },
];

/**
 * Rendered only after canCompare has accepted the IDs, so the query needs no condition of its own
 * and no request goes out for one seller or for six.
 */
function Comparison({ ids }: { ids: string[] }) {
  // The IDs are part of the cache key, so adding or removing a seller loads a separate result
  // instead of reusing the previous one.
  const { data, error, refetch } = useQuery({
    queryKey: qk.sellerComparison(ids),
    queryFn: () => endpoints.compareSellers(ids),
  });
  // Tests for data before the error: if a later refetch fails, the comparison already loaded stays
  // on screen. The error replaces the page content only when there is nothing to show.
  if (!data) {
    return error ? (
      <ErrorState dataName="this comparison" error={error} onRetry={refetch} />
    ) : (
      <Panel>
        <TableSkeleton rows={10} />
      </Panel>
    );
  }

  // Missing Keepa profiles don't end the render. The notice is added above, and both panels still
  // show what came back, such as the tracked product counts.
  const { sellers, overlap, notes } = data;
  return (
    <div className="grid gap-4">
      {!data.keepa_available && (
        <DiscoveryUnavailableNotice
          title="Seller profiles aren't available for this workspace yet"
          reason={data.keepa_reason}
        />
      )}
      <Panel
        flush
        title="Profiles side by side"
        description="Zanquill never estimates revenue, sales or units: no licensed source provides them. Offers from your Amazon connection have their own comparison pages and stay out of this one."
      >
        <ComparisonTable sellers={sellers} />
      </Panel>
      <Panel
        flush={overlap.length > 0}
        title="Shared products"
        description="How many products each pair of sellers has in common."
        footer={notes.length > 0 && <p role="note">{notes.join(" ")}</p>}
      >
        {overlap.length === 0 ? (
          <MutedParagraph>
            No shared products found between these sellers in what this workspace can see.
          </MutedParagraph>
        ) : (
          <DataTable
            id="seller-overlap"
            frame="none"
            caption="Pairs of sellers"
            rows={overlap}
            rowKey={({ a, b, basis }) => `${a} ${b} ${basis}`}
            columns={OVERLAP_COLUMNS}
          />
        )}
      </Panel>
    </div>
  );
}
