/*
 * Renders two sections of the report: who sold on the listing during the window, and how the Buy
 * Box was shared among winners. Each section checks its own `available` flag first and shows a
 * note instead of figures when there is no history. Seller rows turn the `censoring` value into
 * words, because a stay that touches the edge of the window has no known start or end date.
 */
import type { IpRiskAssessment, IpRiskSeller } from "#core/api/records/ip-risk.ts";
import { clampPercent } from "#shared/arithmetic.ts";
import { formatCount, formatDate, formatDateTime, joinWithDots, yesNo } from "#shared/format.ts";
import {
  Table,
  TableBody,
  TableCaption,
  TableCell,
  TableHead,
  TableHeader,
  TableRow,
} from "#ui/table/table.tsx";
import { describeObservedStay, formatIpRiskNumber } from "../wording/figures.ts";
import {
  IP_RISK_AFFILIATION_LABELS,
  IP_RISK_PARTICIPATION_LABELS,
  ipRiskSellerName,
} from "../wording/labels.ts";
import { parseIpRiskTime } from "../wording/times.ts";
import { IpRiskFigures, IpRiskReportSection, ReportNote } from "./report-section.tsx";

export function SellerParticipation({ lifecycle }: Pick<IpRiskAssessment, "lifecycle">) {
  // `reason` and `tokens` are only used when `available` is false. A missing `reason` gets a
  // general sentence, and the cost hint is added only if `tokens` is a number, so a cost of 0
  // would still be printed.
  const { available, reason, enrichment_cost_tokens: tokens, metrics, sellers } = lifecycle;
  return (
    <IpRiskReportSection id="ipr-sellers" title="Seller participation">
      {available ? (
        <>
          <IpRiskFigures
            figures={{
              "Distinct sellers": formatIpRiskNumber(metrics.distinct_sellers),
              "Short stays": formatIpRiskNumber(metrics.short_lived),
              "Came back": formatIpRiskNumber(metrics.returning),
              "Stayed throughout": formatIpRiskNumber(metrics.persistent),
              "Median observed stay": formatIpRiskNumber(metrics.median_observed_tenure_days, " days"),
              "Stays cut off by the window": formatIpRiskNumber(metrics.censored_share_pct, "%"),
            }}
          />
          <Table resizableColumns={false} className="text-label">
            <TableCaption className="sr-only">
              Sellers Keepa recorded on this listing in the window
            </TableCaption>
            <TableHeader>
              <TableRow>
                <TableHead>Seller</TableHead>
                <TableHead>First seen</TableHead>
                <TableHead>Last seen</TableHead>
                <TableHead>Observed for</TableHead>
                <TableHead>Status</TableHead>
                <TableHead numeric>In · out</TableHead>
                <TableHead numeric>Buy Box</TableHead>
                <TableHead>Brand relationship</TableHead>
              </TableRow>
            </TableHeader>
            <TableBody>
              {sellers.map((seller) => (
                <SellerRow key={seller.seller_id} seller={seller} />
              ))}
            </TableBody>
          </Table>
        </>
      ) : (
        <ReportNote>
          {reason || "Seller-by-seller history isn't part of this check."}
          {typeof tokens === "number" &&
            ` Seller-history enrichment (in Settings) adds it for about ${tokens} Keepa tokens per check.`}
        </ReportNote>
      )}
    </IpRiskReportSection>
  );
}

function SellerRow({ seller }: { seller: IpRiskSeller }) {
  // `fba` is compared with both true and false further down, so an unknown value adds neither
  // "FBA" nor "FBM" to the seller ID.
  const { seller_id, fba, censoring, status, returned, gaps, entries, exits } = seller;
  // "both" counts for either side. With "left", the first date reads "Before the window" and the
  // last one stays a date; with "both", the cells read "Before the window" and "Still listed".
  const isCensored = (side: typeof censoring) => censoring === side || censoring === "both";
  // The Buy Box share needs its own "Unknown", since a table cell doesn't get the fallback that
  // `IpRiskFigures` adds. Gaps are mentioned only above 0.
  return (
    <TableRow>
      <TableCell>
        <p className="font-medium">{ipRiskSellerName(seller)}</p>
        <p className="text-ink-3">{joinWithDots(seller_id, fba === true && "FBA", fba === false && "FBM")}</p>
      </TableCell>
      <SeenDateCell time={seller.first_seen} overrideText={isCensored("left") && "Before the window"} />
      <SeenDateCell time={seller.last_seen} overrideText={isCensored("right") && "Still listed"} />
      <TableCell>{describeObservedStay(seller)}</TableCell>
      <TableCell>
        <p>{joinWithDots(IP_RISK_PARTICIPATION_LABELS[status], returned && "came back")}</p>
        {gaps > 0 && <p className="text-ink-3">{formatCount(gaps, "gap")} in Keepa's record</p>}
      </TableCell>
      <TableCell numeric>
        {entries} · {exits}
      </TableCell>
      <TableCell numeric>{formatIpRiskNumber(seller.bb_share_pct, "%") ?? "Unknown"}</TableCell>
      <TableCell>{IP_RISK_AFFILIATION_LABELS[seller.affiliation]}</TableCell>
    </TableRow>
  );
}

/**
 * Shows a date, or `overrideText` in its place when the window cut the stay off. False means there
 * is nothing to override.
 */
function SeenDateCell({ time, overrideText }: { time: string | null; overrideText: string | false }) {
  const timestamp = parseIpRiskTime(time);
  // The tooltip keeps the recorded time even when the visible text is overridden, so "Still
  // listed" can still reveal when the seller was last seen. A time that can't be formatted gives
  // "Unknown" and no tooltip.
  return (
    <TableCell title={formatDateTime(timestamp) ?? undefined}>
      {overrideText || (formatDate(timestamp) ?? "Unknown")}
    </TableCell>
  );
}

/**
 * Draws one bar for each winner, in the order received, above the summary figures. The six figures
 * fill the three-column layout of `IpRiskFigures` evenly.
 */
export function BuyBoxConcentration({ buy_box: buyBox }: Pick<IpRiskAssessment, "buy_box">) {
  return (
    <IpRiskReportSection id="ipr-buybox" title="Buy Box concentration">
      {buyBox.available ? (
        <>
          <ul aria-label="Buy Box winners by share" className="grid gap-2">
            {buyBox.winners.map((winner) => (
              <BuyBoxWinner key={winner.seller_id} winner={winner} />
            ))}
          </ul>
          <IpRiskFigures
            figures={{
              "Top winner's share": formatIpRiskNumber(buyBox.top_share_pct, "%"),
              "Concentration (HHI)": formatIpRiskNumber(buyBox.hhi),
              "Winner changes": formatIpRiskNumber(buyBox.changes),
              "Amazon's share": formatIpRiskNumber(buyBox.amazon_share_pct, "%"),
              "No winner": formatIpRiskNumber(buyBox.no_winner_pct, "%"),
              "Shifts at the drops": yesNo(buyBox.coincides_with_drops),
            }}
          />
        </>
      ) : (
        <ReportNote>Keepa has no Buy Box history for this window.</ReportNote>
      )}
    </IpRiskReportSection>
  );
}

function BuyBoxWinner({ winner }: { winner: IpRiskAssessment["buy_box"]["winners"][number] }) {
  // `affiliation` controls the line under the name: "none" leaves it out, "possible" gets the
  // warning colour, and other values stay muted. `is_amazon` only changes the colour of the bar.
  const { seller_id, is_amazon, affiliation, share_pct } = winner;
  // The width passes through `clampPercent` because it becomes CSS, while the number on the right
  // is formatted from the original share. The name may be cut off, so the seller ID is kept in the
  // tooltip.
  return (
    <li className="grid grid-cols-[minmax(0,12rem)_1fr_3.5rem] items-center gap-3">
      <div>
        <p title={seller_id} className="truncate">
          {ipRiskSellerName(winner)}
        </p>
        {affiliation !== "none" && (
          <p className={`text-label ${affiliation === "possible" ? "text-warning" : "text-ink-3"}`}>
            {IP_RISK_AFFILIATION_LABELS[affiliation]}
          </p>
        )}
      </div>
      <div className="h-1.5 overflow-hidden rounded-pill bg-track">
        <div
          className={`h-full rounded-pill ${is_amazon ? "bg-(--chart-ink-2)" : "bg-(--chart-bar)"}`}
          style={{ width: `${clampPercent(share_pct)}%` }}
        />
      </div>
      <span className="text-right font-medium">{formatIpRiskNumber(share_pct, "%")}</span>
    </li>
  );
}
