/*
 * Renders the body of the Keepa profile panel: headline figures, ratings by period, the sellers
 * with the most shared listings, and a source note. The whole profile is passed in, and each part
 * copes with its own missing fields. Figures without a value drop out through KnownFigures, the
 * ratings table falls back to a sentence, and the competitor and note blocks are omitted.
 */
import type { KeepaSellerProfile } from "#core/api/records/sellers.ts";
import { sellerLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { NameLink } from "#ui/controls/name-link.tsx";
import { useAge } from "#ui/hooks/use-age.ts";
import { PlainUnknownValue, UnknownValue } from "#ui/overlay/explain.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { MutedParagraph } from "#ui/status/muted-text.tsx";
import {
  Table,
  TableBody,
  TableCaption,
  TableCell,
  TableHead,
  TableHeader,
  TableRow,
} from "#ui/table/table.tsx";
import { fbaText, formatExactPercent } from "../entity-format.ts";
import { KnownFigures } from "./known-figures.tsx";
import { MAIN_FIGURES, ShareBar } from "./plane-panel.tsx";

/**
 * The length is wrapped in Boolean because React would print a bare 0 for an empty list. A
 * competitor's missing percent defaults to null, so one check covers both null and undefined: the
 * bar gets 0 while the text says the share is unknown.
 */
export const MarketplaceProfile = ({ profile }: { profile: KeepaSellerProfile }) => (
  <>
    <ProfileFigures profile={profile} />
    <div className="grid gap-4">
      <div role="group" aria-label="Rating breakdown">
        <PanelSubhead>Ratings by period</PanelSubhead>
        <RatingWindowsTable windows={profile.rating_windows} />
      </div>
      {Boolean(profile.competitors?.length) && (
        <div role="group" aria-label="Top competitors">
          <PanelSubhead>Sellers offering the most of the same products</PanelSubhead>
          <ul className="grid grid-cols-[auto_auto] items-center gap-x-4 gap-y-2 text-copy tabular-nums aura:grid-cols-[auto_1fr_auto]">
            {profile.competitors?.map(({ seller_id, percent = null }) => (
              <li key={seller_id} className="col-span-full grid grid-cols-subgrid items-center">
                <NameLink href={sellerLink(seller_id)} className="w-fit">
                  {seller_id}
                </NameLink>
                <ShareBar plane="keepa" percent={percent ?? 0} />
                <span className="text-right text-ink-2">
                  {percent === null ? "Unknown share" : `${formatInteger(percent)}% shared listings`}
                </span>
              </li>
            ))}
          </ul>
        </div>
      )}
      {profile.source_note && <p className="text-ink-3 text-label">{profile.source_note}</p>}
    </div>
  </>
);

/**
 * A missing value normally removes its figure, but the positive rating falls back to an element,
 * which is truthy, so that cell stays and explains the gap. The FBA figure tests for a boolean
 * first, so a reported false still reaches fbaText while an absent value is dropped.
 */
function ProfileFigures({ profile }: { profile: KeepaSellerProfile }) {
  // When the page header already carries the main figures, the three entries guarded by this
  // become false and are filtered out, so they don't appear twice.
  const showsMainFigures = !MAIN_FIGURES.areInHeader;
  const ratings = formatInteger(profile.rating_count);
  // Added to the hint only when there is an age to show; otherwise the hint ends after its second
  // sentence.
  const asinCountAge = useAge(profile.storefront_asins_at);
  return (
    <KnownFigures
      cols={4}
      figures={[
        showsMainFigures && {
          label: "Positive rating",
          size: "lg",
          value: formatExactPercent(profile.rating_pct) ?? <UnknownValue why="Keepa didn't report it" />,
          detail: ratings ? `of ${ratings} lifetime ratings` : "Keepa has no rating count",
        },
        { label: "Ratings, last 30 days", value: formatInteger(profile.ratings_30d) },
        showsMainFigures && {
          label: "Storefront ASINs",
          value: formatInteger(profile.storefront_asins),
          hint: `Keepa's count of the seller's verified listings. It can miss slow-selling listings.${asinCountAge ? ` Counted ${asinCountAge}.` : ""}`,
        },
        showsMainFigures && {
          label: "Buy Box ownership",
          value: formatInteger(profile.buybox_new_rate)?.concat("%"),
        },
        { label: "Avg Buy Box competitors", value: profile.avg_buybox_competitors?.toFixed(1) },
        { label: "Uses FBA", value: typeof profile.has_fba === "boolean" && fbaText(profile.has_fba) },
        {
          label: "Tracked by Keepa since",
          value: profile.tracked_since && new Date(profile.tracked_since).getFullYear(),
        },
      ]}
    />
  );
}

/**
 * The order is a contract with the data: a period's position here is the index read from each
 * rating_windows array, so index 1 is 90 days. Reordering or inserting a label would put figures
 * under the wrong heading.
 */
const PERIODS = ["30 days", "90 days", "365 days", "Lifetime"];
/**
 * Each field names an array in rating_windows. "as const" keeps the names as literal types, so
 * they can index the windows, and each row brings the formatter for its own unit.
 */
const RATING_ROWS = [
  { field: "positive", label: "Positive (4–5 stars)", format: formatExactPercent },
  { field: "neutral", label: "Neutral (3 stars)", format: formatExactPercent },
  { field: "negative", label: "Negative (1–2 stars)", format: formatExactPercent },
  { field: "count", label: "Ratings", format: formatInteger },
] as const;

function RatingWindowsTable({ windows }: { windows: KeepaSellerProfile["rating_windows"] }) {
  // Keeps the rows whose field is present. With no windows at all, every lookup is undefined, so
  // no row remains and the sentence below replaces the table.
  const rows = RATING_ROWS.filter(({ field }) => windows?.[field]);
  if (rows.length === 0)
    return <MutedParagraph>Keepa has no rating breakdown for this seller.</MutedParagraph>;
  return (
    <Table density="compact" resizableColumns={false}>
      <TableCaption className="sr-only">Ratings by period</TableCaption>
      <TableHeader>
        <TableRow>
          <TableHead>
            <span className="sr-only">Rating</span>
          </TableHead>
          {PERIODS.map((period) => (
            <TableHead key={period} numeric>
              {period}
            </TableHead>
          ))}
        </TableRow>
      </TableHeader>
      <TableBody>
        {rows.map(({ field, label, format }) => (
          <TableRow key={field}>
            <TableCell role="rowheader" className="text-ink-2">
              {label}
            </TableCell>
            {PERIODS.map((period, index) => {
              // Null needs its own test because Number(null) is 0, which would pass as a real
              // figure. For example, -1 and null both show as unknown, while a true 0 is
              // formatted.
              const value = windows?.[field]?.[index];
              // Keepa returns -1 for a period without ratings.
              const isUnknown = value === null || Number(value) < 0;
              return (
                <TableCell key={period} numeric>
                  {isUnknown ? <PlainUnknownValue why="Keepa has no value for this period" /> : format(value)}
                </TableCell>
              );
            })}
          </TableRow>
        ))}
      </TableBody>
    </Table>
  );
}
