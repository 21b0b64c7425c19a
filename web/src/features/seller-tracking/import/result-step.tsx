import { trackedSellerLink } from "#frame/navigation/page-links.ts";
import { TextLink } from "#ui/controls/text-link.tsx";
import { tintedBox } from "#ui/status/callout.tsx";
import { importStatusOf } from "./review-rows.ts";
import type { ImportOutcome } from "./use-seller-import.ts";

const MOST_SKIPPED_SHOWN = 20;

export function ResultStep({
  outcome: { result, already, updated },
  onLeave,
}: {
  outcome: ImportOutcome;
  onLeave: () => void;
}) {
  const skipped = result.skipped.filter(({ status }) => status !== "already_tracked");
  return (
    <div role="status" className="grid gap-4">
      <p className="font-semibold text-section">
        {result.created} sellers added, {result.updated} updated, {skipped.length} skipped
        {already.length > 0 && !updated && `, ${already.length} already tracked`}.
      </p>
      {already.length > 0 && (
        <section className={tintedBox("caution")}>
          <h3 className="font-semibold">
            Already tracked: {updated ? "updated in place" : "skipped"} ({already.length})
          </h3>
          <ul className="mt-1.5 grid max-h-48 gap-1 overflow-y-auto">
            {already.map(({ key, name, sellerId, competitorId }) => (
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
      {skipped.length > 0 && (
        <ul className="grid gap-1 break-words text-ink-2">
          {skipped.slice(0, MOST_SKIPPED_SHOWN).map(({ line, input, reason, status }) => (
            <li key={`${line} ${input}`}>
              {input}: {reason || importStatusOf(status).label}
            </li>
          ))}
          {skipped.length > MOST_SKIPPED_SHOWN && <li>and {skipped.length - MOST_SKIPPED_SHOWN} more</li>}
        </ul>
      )}
      <p className="text-ink-3 text-label">
        Storefront monitoring starts with a baseline: the first check stores the products and sends no alerts.
      </p>
    </div>
  );
}
