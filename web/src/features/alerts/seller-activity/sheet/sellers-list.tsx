/*
 * Lists the sellers in the alert with search, sorting and row actions for viewing, saving,
 * renaming, pausing and removing. Search text and sort key live here and are applied on each
 * render, so the table receives rows that are ready to show. Renaming and removing take two steps:
 * the menu stores the seller in state, which mounts a dialog, and the dialog starts the write.
 * Pausing and resuming are sent straight from the menu.
 */
import { useState } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import type { OfferWatchSeller } from "#core/api/records/alerts.ts";
import { SaveToFolderSubmenu } from "#features/sourcing/save-to-folder.tsx";
import { FilterSearch } from "#ui/filter/filter-search.tsx";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { useOfferWatchPermissions, useOfferWatchWrite } from "../use-offer-watch.ts";
import { offerWatchSellerName } from "../vocabulary.ts";
import { FilteredPanel } from "./filtered-panel.tsx";
import { FilterSelect } from "./parts.tsx";
import { RenameSellerDialog } from "./rename-seller-dialog.tsx";
import { findSellers, SELLER_SORT_ORDERS } from "./seller-sort-orders.ts";
import { SellersTable } from "./sellers-table.tsx";

/**
 * Object.entries keeps the order in which the record was written, so that order is also the order
 * of the menu.
 */
const SORT_OPTIONS = Object.entries(SELLER_SORT_ORDERS).map(([key, { label }]) => [key, label] as const);

/**
 * The id says which seller to change, and only the fields present are sent. A display_name of null
 * clears the name, whereas leaving it out keeps the name as it is.
 */
type SellerUpdate = Pick<OfferWatchSeller, "id"> & Partial<Pick<OfferWatchSeller, "status" | "display_name">>;

interface SellersListProps {
  sellers: readonly OfferWatchSeller[];
  onViewProducts: (id: string) => void;
}

export function OfferWatchSellersList({ sellers, onViewProducts }: SellersListProps) {
  const { canEdit } = useOfferWatchPermissions();
  const [search, setSearch] = useState("");
  const [sortKey, setSortKey] = useState("name");
  // Holds the seller object from the moment the menu was used, not just its id. The dialog is
  // mounted while this is set, and the save handler compares the object by identity.
  const [sellerToRename, setSellerToRename] = useState<OfferWatchSeller | null>(null);
  const [sellerToRemove, setSellerToRemove] = useState<OfferWatchSeller | null>(null);
  // One write serves both renaming and pausing, so its pending flag covers both: a running pause
  // also locks the rename dialog, and a running rename disables the pause entry.
  const update = useOfferWatchWrite({
    send: ({ id, ...changes }: SellerUpdate) => endpoints.updateCompetitor(id, changes),
    successMessage: (seller) =>
      `${seller.status === "paused" ? "Paused" : "Saved"} ${offerWatchSellerName(seller)}`,
  });
  // The message uses the second argument, the seller that was passed in, and ignores the response
  // to the removal.
  const removal = useOfferWatchWrite({
    send: ({ id }: OfferWatchSeller) => endpoints.removeCompetitor(id),
    successMessage: (_, seller) => `Stopped tracking ${offerWatchSellerName(seller)}`,
  });

  // Without edit permission the rename, pause and stop entries become false, which leaves viewing
  // products and saving to a folder.
  function getActions(seller: OfferWatchSeller): RowActionSet {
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
        canEdit && { label: "Rename…", onSelect: () => setSellerToRename(seller) },
        canEdit && {
          label: isPaused ? "Resume tracking" : "Pause tracking",
          disabled: update.pending,
          // Sends the opposite of the status on this row. Only "paused" leads to "active"; any
          // other status is paused.
          onSelect: () => update.run({ id, status: isPaused ? "active" : "paused" }),
        },
        "separator",
        canEdit && {
          label: "Stop tracking…",
          destructive: true,
          disabled: removal.pending,
          // Only opens the confirmation. The removal itself runs from the dialog's confirm button.
          onSelect: () => setSellerToRemove(seller),
        },
      ],
    };
  }

  // Covers an alert without sellers; a search without matches is handled inside the table, where
  // the search field stays visible. The return comes after all hooks, so their order doesn't
  // change when the first seller is added.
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
            <FilterSelect label="Sort sellers" value={sortKey} options={SORT_OPTIONS} onChange={setSortKey} />
          </>
        }
      >
        <SellersTable
          rows={findSellers(sellers, search, sortKey)}
          search={search}
          getActions={getActions}
          onOpen={onViewProducts}
        />
      </FilteredPanel>
      {sellerToRename && (
        <RenameSellerDialog
          name={sellerToRename.display_name ?? ""}
          isSaving={update.pending}
          onSave={(display_name) =>
            update.run(
              { id: sellerToRename.id, display_name },
              {
                // Closes the dialog only if it still belongs to the seller just saved. If the user
                // closed it and opened another seller's before the response came, the current
                // value differs and that dialog stays open.
                onSuccess: () =>
                  setSellerToRename((current) => (current === sellerToRename ? null : current)),
              },
            )
          }
          onClose={() => setSellerToRename(null)}
        />
      )}
      {sellerToRemove && (
        <ConfirmDialog
          title={`Stop tracking ${offerWatchSellerName(sellerToRemove)}?`}
          description="Its observed products, history and alerts are deleted from Zanquill. Your monitored products stay."
          confirmLabel="Stop tracking"
          onConfirm={() => removal.runAsync(sellerToRemove)}
          onClose={() => setSellerToRemove(null)}
        />
      )}
    </>
  );
}
