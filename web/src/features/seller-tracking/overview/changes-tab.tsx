/*
 * Shows one kind of storefront change at a time, with a filter to switch between kinds. The
 * selected change comes from the parent and picks an entry of `CHANGE_FEEDS`, which supplies the
 * event kinds, the empty state and the explanation.
 */
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { StorefrontChangesFeed } from "../changes/storefront-changes-feed.tsx";
import type { TrackingChange } from "../links.ts";

/**
 * Each value must also be a key of `CHANGE_FEEDS`, since the selected one is used to look up the
 * feed.
 */
const CHANGE_KIND_LABELS = [
  { value: "new", label: "New products" },
  { value: "removed", label: "Removed products" },
  { value: "prices", label: "Price and other changes" },
] as const;

/**
 * An `explanation` of null leaves out the paragraph above the feed.
 */
const CHANGE_FEEDS = {
  new: {
    kinds: ["sf_new_listing", "sf_new", "sf_returned", "sf_bulk_new"],
    emptyState: {
      title: "No new products yet",
      body: "New products appear here after a seller's baseline check.",
    },
    explanation: (
      <>
        <b>New listing</b> means the product entered the seller's storefront list and Keepa dates the listing
        as recent. <b>Newly observed</b> means it entered the list but the listing existed before (or its age
        is unknown). When you add a seller, its first check also lists the new listings from the week before,
        tagged <b>Newly added seller</b>; those send no alerts.
      </>
    ),
  },
  removed: {
    kinds: ["sf_removed"],
    emptyState: {
      title: "No removed products",
      body: "Products a seller stops listing appear here once confirmed.",
    },
    explanation: (
      <>
        Keepa keeps a product in a seller's list for 7 days after it last sees it. Zanquill reports a product
        as no longer offered only after repeated checks without it, and never after an incomplete list.
        Products Keepa had already stopped seeing when you added a seller are tagged <b>Newly added seller</b>{" "}
        until later checks confirm them.
      </>
    ),
  },
  prices: {
    kinds: ["sf_price", "sf_count", "sf_mix", "sf_resumed"],
    emptyState: {
      title: "No other storefront changes",
      body: "Buy Box price changes, big changes in a seller's product count or catalogue mix, and resumed activity appear here, for the sellers whose alert settings include them.",
    },
    explanation: null,
  },
};

interface ChangesTabProps {
  change: TrackingChange;
  onChange: (change: TrackingChange) => void;
  /**
   * Undefined while availability isn't known yet. The explanation then stays hidden, as it does
   * when Keepa is unavailable.
   */
  keepaAvailable: boolean | undefined;
}

export function ChangesTab({ change, onChange, keepaAvailable }: ChangesTabProps) {
  // Takes the explanation out, so that only `kinds` and `emptyState` are passed on to the feed.
  // The feed is keyed by the change, so switching kinds mounts a new one and no state carries over
  // from the previous kind.
  const { explanation, ...feedProps } = CHANGE_FEEDS[change];
  return (
    <div className="grid gap-3">
      <SegmentedFilter label="Kind of change" items={CHANGE_KIND_LABELS} value={change} onChange={onChange} />
      {keepaAvailable && explanation && (
        <p className="max-w-[120ch] text-ink-3 text-label [&_b]:font-semibold [&_b]:text-ink-2">
          {explanation}
        </p>
      )}
      <StorefrontChangesFeed key={change} keepaAvailable={keepaAvailable} {...feedProps} />
    </div>
  );
}
