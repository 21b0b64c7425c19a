import { useState } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import type { OfferWatchSeller } from "#core/api/records/alerts.ts";
import { SaveToFolderSubmenu } from "#features/sourcing/save-to-folder.tsx";
import { FilterSearch } from "#ui/filter/filter-search.tsx";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { useOfferWatchRights, useOfferWatchWrite } from "../use-offer-watch.ts";
import { offerWatchSellerName } from "../vocabulary.ts";
import { FilteredPanel } from "./filtered-panel.tsx";
import { FilterSelect } from "./parts.tsx";
import { RenameSellerDialog } from "./rename-seller-dialog.tsx";
import { findSellers, SELLER_ORDERS } from "./seller-orders.ts";
import { SellersTable } from "./sellers-table.tsx";

const ORDERS = Object.entries(SELLER_ORDERS).map(([key, { label }]) => [key, label] as const);

type Update = Pick<OfferWatchSeller, "id"> & Partial<Pick<OfferWatchSeller, "status" | "display_name">>;

interface SellersListProps {
  sellers: readonly OfferWatchSeller[];
  onViewProducts: (id: string) => void;
}

export function OfferWatchSellersList({ sellers, onViewProducts }: SellersListProps) {
  const { canEdit } = useOfferWatchRights();
  const [search, setSearch] = useState("");
  const [order, setOrder] = useState("name");
  const [renamed, setRenamed] = useState<OfferWatchSeller | null>(null);
  const [removed, setRemoved] = useState<OfferWatchSeller | null>(null);
  const update = useOfferWatchWrite({
    send: ({ id, ...changes }: Update) => endpoints.updateCompetitor(id, changes),
    says: (seller) => `${seller.status === "paused" ? "Paused" : "Saved"} ${offerWatchSellerName(seller)}`,
  });
  const removal = useOfferWatchWrite({
    send: ({ id }: OfferWatchSeller) => endpoints.removeCompetitor(id),
    says: (_, seller) => `Stopped tracking ${offerWatchSellerName(seller)}`,
  });

  function actionsOf(seller: OfferWatchSeller): RowActionSet {
    const { id, seller_id, status } = seller;
    const name = offerWatchSellerName(seller);
    const isPaused = status === "paused";
    return {
      heading: name,
      menuLabel: `Actions for ${name}`,
      menu: [
        { label: "View products", onSelect: () => onViewProducts(id) },
        <SaveToFolderSubmenu
          key="save"
          item={{ entity_type: "seller", entity_key: seller_id, label: name, data: {}, shared: false }}
        />,
        canEdit && { label: "Rename…", onSelect: () => setRenamed(seller) },
        canEdit && {
          label: isPaused ? "Resume tracking" : "Pause tracking",
          disabled: update.pending,
          onSelect: () => update.run({ id, status: isPaused ? "active" : "paused" }),
        },
        "separator",
        canEdit && {
          label: "Stop tracking…",
          destructive: true,
          disabled: removal.pending,
          onSelect: () => setRemoved(seller),
        },
      ],
    };
  }

  if (sellers.length === 0) {
    return (
      <EmptyState title="No sellers in the alert yet">
        Add sellers to your seller activity alert (it needs your Amazon account connected). Zanquill then
        checks the public offers on the products it watches and tells you when one of them starts or stops
        offering one.
      </EmptyState>
    );
  }
  return (
    <>
      <FilteredPanel
        title="Sellers in the alert"
        count="Right-click a row for its actions"
        filters={
          <>
            <FilterSearch placeholder="Search sellers" value={search} onChange={setSearch} />
            <FilterSelect label="Sort sellers" value={order} options={ORDERS} onChange={setOrder} />
          </>
        }
      >
        <SellersTable
          rows={findSellers(sellers, search, order)}
          search={search}
          actionsOf={actionsOf}
          onOpen={onViewProducts}
        />
      </FilteredPanel>
      {renamed && (
        <RenameSellerDialog
          name={renamed.display_name ?? ""}
          busy={update.pending}
          onSave={(display_name) =>
            update.run(
              { id: renamed.id, display_name },
              { onSuccess: () => setRenamed((open) => (open === renamed ? null : open)) },
            )
          }
          onClose={() => setRenamed(null)}
        />
      )}
      {removed && (
        <ConfirmDialog
          title={`Stop tracking ${offerWatchSellerName(removed)}?`}
          description="Its observed products, history and alerts are deleted from Zanquill. Your monitored products stay."
          confirmLabel="Stop tracking"
          onConfirm={() => removal.runAsync(removed)}
          onClose={() => setRemoved(null)}
        />
      )}
    </>
  );
}
