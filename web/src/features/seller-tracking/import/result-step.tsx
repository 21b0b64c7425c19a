/*
 * Shows the outcome of an import: a sentence with the counts, then the sellers already tracked,
 * then the skipped rows with their reasons. The tracked sellers come ready-made in the outcome,
 * while the skipped rows are filtered here from the service's result.
 */
import { trackedSellerLink } from "#frame/navigation/page-links.ts";
import { TextLink } from "#ui/controls/text-link.tsx";
import { getTintedBoxClasses } from "#ui/status/callout.tsx";
import { getStatusDisplay } from "./review-rows.ts";
import type { ImportOutcome } from "./use-seller-import.ts";

/**
 * With 23 skipped rows, 20 are listed and a last line says "and 3 more". The count in the summary
 * still covers all 23.
 */
const MAX_SKIPPED_ROWS = 20;

export function ResultStep({
  outcome: { result, alreadyTracked, isUpdated },
  onLeave,
}: {
  outcome: ImportOutcome;
  /**
   * Called when a link to a tracked seller is followed, so that the sheet can close and doesn't
   * cover the page behind it.
   */
  onLeave: () => void;
}) {
  // Sellers already tracked have their own section, so counting them here too would report them
  // twice. If they were updated, the summary sentence leaves out their separate count, and the
  // section says "updated in place" instead of "skipped".
  const skippedRows = result.skipped.filter(({ status }) => status !== "already_tracked");
  return (
    <div role="status" className="grid gap-4">
      <p className="font-semibold text-section">
        {result.created} sellers added, {result.updated} updated, {skippedRows.length} skipped
        {alreadyTracked.length > 0 && !isUpdated && `, ${alreadyTracked.length} already tracked`}.
      </p>
      {alreadyTracked.length > 0 && (
        <section className={getTintedBoxClasses("caution")}>
          <h3 className="font-semibold">
            Already tracked: {isUpdated ? "updated in place" : "skipped"} ({alreadyTracked.length})
          </h3>
          <ul className="mt-1.5 grid max-h-48 gap-1 overflow-y-auto">
            {alreadyTracked.map(({ key, name, sellerId, competitorId }) => (
              <li key={key}>
                {competitorId ? (
                  <TextLink href={trackedSellerLink(competitorId)} onClick={onLeave}>
                    {name}
                  </TextLink>
                ) : (
                  name
                )}
                {name !== sellerId && (
                  <span className="text-ink-2">
                    <span className="aura:hidden"> ·</span>{" "}
                    <span className="font-mono text-label">{sellerId}</span>
                  </span>
                )}
              </li>
            ))}
          </ul>
        </section>
      )}
      {skippedRows.length > 0 && (
        <ul className="grid gap-1 break-words text-ink-2">
          {skippedRows.slice(0, MAX_SKIPPED_ROWS).map(({ line, input, reason, status }) => (
            <li key={`${line} ${input}`}>
              {input}: {reason || getStatusDisplay(status).label}
            </li>
          ))}
          {skippedRows.length > MAX_SKIPPED_ROWS && <li>and {skippedRows.length - MAX_SKIPPED_ROWS} more</li>}
        </ul>
      )}
      <p className="text-ink-3 text-label">
        Storefront monitoring starts with a baseline: the first check stores the products and sends no alerts.
      </p>
    </div>
  );
}
