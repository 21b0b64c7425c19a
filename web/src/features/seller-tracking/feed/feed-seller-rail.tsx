import { memo } from "react";
import { sumOf } from "#shared/arithmetic.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { ListRailEntry, ListRailNav } from "#ui/page/list-rail.tsx";
import { RowsSkeleton } from "#ui/status/rows-skeleton.tsx";
import { Paused } from "../parts/seller-parts.tsx";
import { sellerDisplayName } from "../tracked-sellers.ts";
import { useTrackedSellers } from "../use-tracked-sellers.ts";
import { formatCompactCount } from "./feed-words.ts";

interface FeedSellerRailProps {
  picked: string | null;
  onPick: (choice: { seller: string | null }) => void;
}

export const FeedSellerRail = memo(function FeedSellerRail({ picked, onPick }: FeedSellerRailProps) {
  const { data: sellers, isPending } = useTrackedSellers({ mode: "storefront" });
  return (
    <ListRailNav label="Tracked sellers" long>
      <ListRailEntry
        name="All sellers"
        count={formatCompactCount(sellers && sumOf(sellers, ({ sf_asin_count }) => sf_asin_count ?? 0))}
        current={picked === null}
        onChoose={() => onPick({ seller: null })}
      />
      {isPending && (
        <div className="@max-5xl/main:my-2.5 @max-5xl/main:h-8 @max-5xl/main:w-96 @max-5xl/main:overflow-hidden">
          <RowsSkeleton rows={4} />
        </div>
      )}
      {sellers?.map((seller) => (
        <ListRailEntry
          key={seller.id}
          name={sellerDisplayName(seller)}
          detail={
            <>
              {seller.status === "paused" ? <Paused /> : <StatusText tone="pass">Active</StatusText>} ·{" "}
              {seller.seller_id}
            </>
          }
          count={formatCompactCount(seller.sf_asin_count)}
          current={picked === seller.id}
          onChoose={() => onPick({ seller: seller.id })}
        />
      ))}
    </ListRailNav>
  );
});
