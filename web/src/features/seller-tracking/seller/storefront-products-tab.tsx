/*
 * Shows a seller's storefront products with a button that exports them as CSV. A request for a
 * single row supplies the total and the source text, the feed gets just the seller's id, and a
 * click on the button reads every page anew. Two empty states come first: one for a workspace
 * without storefront data, one for a seller whose monitoring is off and who has no known products.
 */
import { useQuery } from "@tanstack/react-query";
import { Download } from "lucide-react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { formatCount } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { getFileDate, saveCsv } from "#ui/hooks/use-export.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { EmptyState } from "#ui/status/states.tsx";
import { StorefrontProductsFeed } from "../feed/storefront-products-feed.tsx";
import type { SellerProps } from "../parts/seller-parts.tsx";
import { trackingErrorText } from "../tracked-sellers.ts";
import { readAllStorefrontAsins, StorefrontExportIncomplete, toCsvRows } from "./storefront-export.ts";

/** Only used to get the total and the source. */
const LIST_INFO_QUERY = { page: 1, page_size: 1 };

export function StorefrontProductsTab({ seller, keepaOk }: SellerProps & { keepaOk: boolean }) {
  // Skipped when Keepa isn't available. Until an answer arrives the total is unknown, which keeps
  // the export button disabled.
  const { data: listInfo } = useQuery({
    queryKey: qk.storefrontAsins(seller.id, LIST_INFO_QUERY),
    queryFn: () => endpoints.storefrontAsins(seller.id, LIST_INFO_QUERY),
    enabled: keepaOk,
  });
  // The export changes nothing on the server, but running it as a write gives it the pending state
  // and the messages of a save.
  const exportCsv = useWrite({
    key: ["export-storefront", seller.id],
    send: () => readAllStorefrontAsins((query) => endpoints.storefrontAsins(seller.id, query)),
    // Reached only after the reader has returned a full list, so a failed export saves no file.
    onSuccess: (products) =>
      saveCsv(
        `storefront-${seller.seller_id}-${getFileDate()}.csv`,
        toCsvRows(products),
        `Exported ${formatCount(products.length, "product")}`,
      ),
    // The reader's own message is written for users and fits into this sentence, as in "Nothing
    // was downloaded: Only 200 of 201 products could be read. Try again."
    errorMessage: (error) =>
      error instanceof StorefrontExportIncomplete
        ? `Nothing was downloaded: ${error.message} Try again.`
        : trackingErrorText(error, "Couldn't export the products"),
  });

  if (!keepaOk) {
    return (
      <EmptyState title="No storefront products to show">
        This seller's products appear here once storefront changes are available to this workspace.
      </EmptyState>
    );
  }
  // Products stored before monitoring was turned off stay visible, because a total above zero
  // skips this state.
  if (!seller.storefront_enabled && !listInfo?.total) {
    return (
      <EmptyState title="Storefront monitoring is off for this seller">
        Turn on Seller tracking under This seller to store a baseline of their observed storefront products.
      </EmptyState>
    );
  }
  return (
    <div className="grid gap-3">
      <div className="flex items-center justify-between gap-4">
        <p className="text-ink-3 text-label">
          {listInfo?.source || "Keepa storefront list."} The first check is a baseline. Products leave this
          list only after repeated checks without them.
        </p>
        <Button
          variant="ghost"
          size="sm"
          loading={exportCsv.pending}
          disabled={exportCsv.pending || !listInfo?.total}
          onClick={() => exportCsv.run()}
        >
          <Download aria-hidden="true" />
          Export CSV
        </Button>
      </div>
      <StorefrontProductsFeed sellerId={seller.id} keepaAvailable />
    </div>
  );
}
