/*
 * Lists the tracked storefront sellers beside the feed, so that one of them or all can be chosen.
 * The selection belongs to the parent: `selectedId` marks the current entry, and a click reports
 * the new one through `onPick`. "All sellers" is shown from the start, while a skeleton stands in
 * for the others.
 */
import { memo } from "react";
import { sumBy } from "#shared/arithmetic.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { ListSidebar, ListSidebarEntry } from "#ui/page/list-sidebar.tsx";
import { RowsSkeleton } from "#ui/status/rows-skeleton.tsx";
import { PausedStatus } from "../parts/seller-parts.tsx";
import { sellerDisplayName } from "../tracked-sellers.ts";
import { useTrackedSellers } from "../use-tracked-sellers.ts";
import { formatCompactCount } from "./feed-texts.ts";

/**
 * null stands for all sellers, both in `selectedId` and in the selection passed to `onPick`.
 */
interface FeedSellerRailProps {
  selectedId: string | null;
  onPick: (selection: { seller: string | null }) => void;
}

/**
 * `memo` skips renders only if `onPick` stays the same function, so the parent should pass a
 * stable one.
 */
export const FeedSellerRail = memo(function FeedSellerRail({ selectedId, onPick }: FeedSellerRailProps) {
  // `sellers` is undefined until loaded, and the total then has no count instead of 0. Once
  // loaded, the total adds up the sellers' counts, with a missing count as 0: 1,200, null and 300
  // give "1.5k". A product that two sellers offer is counted twice.
  const { data: sellers, isPending } = useTrackedSellers({ mode: "storefront" });
  return (
    <ListSidebar label="Tracked sellers" hasScrollArea>
      <ListSidebarEntry
        name="All sellers"
        count={formatCompactCount(sellers && sumBy(sellers, ({ sf_asin_count }) => sf_asin_count ?? 0))}
        isCurrent={selectedId === null}
        onChoose={() => onPick({ seller: null })}
      />
      {isPending && (
        <div className="@max-5xl/main:my-2.5 @max-5xl/main:h-8 @max-5xl/main:w-96 @max-5xl/main:overflow-hidden">
          <RowsSkeleton rows={4} />
        </div>
      )}
      {sellers?.map((seller) => (
        <ListSidebarEntry
          key={seller.id}
          name={sellerDisplayName(seller)}
          detail={
            <>
              {seller.status === "paused" ? <PausedStatus /> : <StatusText tone="pass">Active</StatusText>} ·{" "}
              {seller.seller_id}
            </>
          }
          count={formatCompactCount(seller.sf_asin_count)}
          isCurrent={selectedId === seller.id}
          onChoose={() => onPick({ seller: seller.id })}
        />
      ))}
    </ListSidebar>
  );
});
