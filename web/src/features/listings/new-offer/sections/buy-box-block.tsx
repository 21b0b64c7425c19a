import type { ReactNode } from "react";
import { Button } from "#ui/controls/button.tsx";
import { Figure } from "#ui/display/figure.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { PlaneMark } from "#ui/product/data-plane.tsx";
import { useListingPermissions } from "../../data/permissions.ts";
import { ListingProvenanceLine } from "../../parts/facts.tsx";
import { Note } from "../../parts/notices.tsx";
import { ButtonRow } from "../../parts/page-frame.tsx";
import { moneyText, optionalMoney } from "../../parts/words.ts";
import type { BuyBox } from "./use-buy-box.ts";

const BLOCK = byLayout<{ needsAsin: boolean; label: ReactNode; origin: (buyBox: BuyBox) => ReactNode }>(
  {
    needsAsin: true,
    label: "Stored Buy Box (New)",
    origin: ({ record, running }) => (
      <>
        {!record && running ? (
          <Note>Fetching the current Buy Box…</Note>
        ) : (
          <ListingProvenanceLine p={record?.provenance} />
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
    origin: ({ record }) =>
      optionalMoney(record?.price) ? (
        <ListingProvenanceLine p={record?.provenance} />
      ) : (
        <Note>{record?.provenance?.note || "No Buy Box price stored for this ASIN."}</Note>
      ),
  },
);

export function BuyBoxBlock({ buyBox, hasAsin }: { buyBox: BuyBox; hasAsin: boolean }) {
  const { canDraft } = useListingPermissions();
  const { record, running } = buyBox;
  if (BLOCK.needsAsin && !hasAsin) return null;
  return (
    <div className="grid content-start gap-2.5 rounded-card p-3 inset-ring inset-ring-line">
      <div className="grid gap-0.5">
        <div className="flex items-baseline justify-between gap-3">
          <span className="flex items-center gap-1.5 text-ink-2 text-label">{BLOCK.label}</span>
          <Figure value={moneyText(record?.price, record?.currency)} />
        </div>
        {BLOCK.origin(buyBox)}
      </div>
      <ButtonRow>
        <Button size="sm" disabled={!optionalMoney(record?.price)} onClick={buyBox.takePrice}>
          Use Buy Box price
        </Button>
        {canDraft && hasAsin && (
          <Button size="sm" variant="amazon" disabled={running} loading={running} onClick={buyBox.fetch}>
            {record ? "Fetch again" : "Fetch current Buy Box"}
          </Button>
        )}
      </ButtonRow>
    </div>
  );
}
