/*
 * Lists the seller account's marketplaces as badges and marks those that don't participate or have
 * suspended listings.
 */
import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { joinWithDots } from "#shared/format.ts";
import { Badge } from "#ui/display/badge.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";

export function SellerMarketplacesList() {
  const { data, error, refetch } = useQuery({
    queryKey: qk.marketplaces,
    queryFn: endpoints.sellerMarketplaces,
  });
  // Looks at the data before the error, so a failed refetch leaves an already loaded list in
  // place.
  if (!data)
    return error ? (
      <ErrorState dataName="your marketplaces" error={error} onRetry={refetch} />
    ) : (
      <TableSkeleton rows={2} />
    );
  if (data.length === 0) return <p>Amazon reported no marketplace participations.</p>;
  // `participating` is compared with false, so a missing value isn't reported as "not
  // participating". An empty name falls back to the ID, then to "Unknown".
  return (
    <div className="grid gap-2">
      <h4 className="font-medium text-ink">Marketplaces on this seller account</h4>
      <ul aria-label="Marketplaces" className="flex flex-wrap gap-1.5">
        {data.map(({ marketplace_id, name, country, currency, participating, has_suspended_listings }) => (
          <Badge key={marketplace_id} variant="outline" asChild>
            <li>
              {joinWithDots(name || marketplace_id || "Unknown", country, currency)}
              {participating === false && <span className="text-warning"> · not participating</span>}
              {has_suspended_listings && <span className="text-negative"> · suspended listings</span>}
            </li>
          </Badge>
        ))}
      </ul>
    </div>
  );
}
