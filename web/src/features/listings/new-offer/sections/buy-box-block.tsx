/*
 * Shows the Buy Box price held for the ASIN, says where it came from, and offers to copy it into
 * the offer or fetch it again. The price, the fetching state and both actions come from the
 * `buyBox` object passed in; this block adds the permission check and the layout's wording.
 * `BLOCK_OPTIONS` holds what differs between layouts, including whether the block appears before
 * an ASIN is known.
 */
import type { ReactNode } from "react";
import { Button } from "#ui/controls/button.tsx";
import { Figure } from "#ui/display/figure.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { PlaneMark } from "#ui/product/data-plane.tsx";
import { useListingPermissions } from "../../data/permissions.ts";
import { ListingProvenanceLine } from "../../parts/facts.tsx";
import { isAmountSet, moneyText } from "../../parts/format.ts";
import { Note } from "../../parts/notices.tsx";
import { ButtonRow } from "../../parts/page-frame.tsx";
import type { BuyBox } from "./use-buy-box.ts";

const BLOCK_OPTIONS = byLayout<{
  needsAsin: boolean;
  label: ReactNode;
  renderSource: (buyBox: BuyBox) => ReactNode;
}>(
  {
    needsAsin: true,
    label: "Stored Buy Box (New)",
    // The fetching text appears just when there is no record yet. During a repeated fetch the old
    // price and its source stay visible. The provenance note is shown as text but hidden from
    // screen readers.
    renderSource: ({ record, isFetching }) => (
      <>
        {!record && isFetching ? (
          <Note>Fetching the current Buy Box…</Note>
        ) : (
          <ListingProvenanceLine provenance={record?.provenance} />
        )}
        {record?.provenance?.note && <Note aria-hidden="true">{record.provenance.note}</Note>}
      </>
    ),
  },
  {
    needsAsin: false,
    label: (
      <>
        Buy Box <PlaneMark plane="amazon" essential />
      </>
    ),
    // Provenance is shown just for a price that is set. Otherwise the record's note explains the
    // gap, and `||` lets an empty note fall back to the standard sentence too.
    renderSource: ({ record }) =>
      isAmountSet(record?.price) ? (
        <ListingProvenanceLine provenance={record?.provenance} />
      ) : (
        <Note>{record?.provenance?.note || "No Buy Box price stored for this ASIN."}</Note>
      ),
  },
);

export function BuyBoxBlock({ buyBox, hasAsin }: { buyBox: BuyBox; hasAsin: boolean }) {
  const { canDraft } = useListingPermissions();
  const { record, isFetching } = buyBox;
  // Must stay below the hook call, since React needs the same hooks on every render. Where the
  // block stays without an ASIN, the fetch button is left out, and the price button is disabled
  // until a price is set.
  if (BLOCK_OPTIONS.needsAsin && !hasAsin) return null;
  return (
    <div className="grid content-start gap-2.5 rounded-card p-3 inset-ring inset-ring-line">
      <div className="grid gap-0.5">
        <div className="flex items-baseline justify-between gap-3">
          <span className="flex items-center gap-1.5 text-ink-2 text-label">{BLOCK_OPTIONS.label}</span>
          <Figure value={moneyText(record?.price, record?.currency)} />
        </div>
        {BLOCK_OPTIONS.renderSource(buyBox)}
      </div>
      <ButtonRow>
        <Button size="sm" disabled={!isAmountSet(record?.price)} onClick={buyBox.applyPrice}>
          Use Buy Box price
        </Button>
        {canDraft && hasAsin && (
          <Button
            size="sm"
            variant="amazon"
            disabled={isFetching}
            loading={isFetching}
            onClick={buyBox.fetch}
          >
            {record ? "Fetch again" : "Fetch current Buy Box"}
          </Button>
        )}
      </ButtonRow>
    </div>
  );
}
