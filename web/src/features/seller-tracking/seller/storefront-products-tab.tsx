import { useQuery } from "@tanstack/react-query";
import { Download } from "lucide-react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { countOf } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { fileDate, saveCsv } from "#ui/hooks/use-export.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { EmptyState } from "#ui/status/states.tsx";
import { StorefrontProductsFeed } from "../feed/storefront-products-feed.tsx";
import type { OfSeller } from "../parts/seller-parts.tsx";
import { trackingErrorText } from "../tracked-sellers.ts";
import {
  readAllStorefrontAsins,
  StorefrontExportIncomplete,
  storefrontAsinRows,
} from "./storefront-export.ts";

/** Only used to get the total and the source. */
const PROBE = { page: 1, page_size: 1 };

export function StorefrontProductsTab({ seller, keepaOk }: OfSeller & { keepaOk: boolean }) {
  const { data: probe } = useQuery({
    queryKey: qk.storefrontAsins(seller.id, PROBE),
    queryFn: () => endpoints.storefrontAsins(seller.id, PROBE),
    enabled: keepaOk,
  });
  const exporting = useWrite({
    key: ["export-storefront", seller.id],
    send: () => readAllStorefrontAsins((query) => endpoints.storefrontAsins(seller.id, query)),
    onSuccess: (products) =>
      saveCsv(
        `storefront-${seller.seller_id}-${fileDate()}.csv`,
        storefrontAsinRows(products),
        `Exported ${countOf(products.length, "product")}`,
      ),
    fails: (error) =>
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
  if (!seller.storefront_enabled && !probe?.total) {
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
          {probe?.source || "Keepa storefront list."} The first check is a baseline. Products leave this list
          only after repeated checks without them.
        </p>
        <Button
          variant="ghost"
          size="sm"
          loading={exporting.pending}
          disabled={exporting.pending || !probe?.total}
          onClick={() => exporting.run()}
        >
          <Download aria-hidden="true" />
          Export CSV
        </Button>
      </div>
      <StorefrontProductsFeed sellerId={seller.id} keepaAvailable />
    </div>
  );
}
