/*
 * Shows the rules that fired recently in a panel that the user can collapse. The rules come from
 * the same useAlertRules hook that the watchlist form reads, and recentlyFiredRules picks the ones
 * to show.
 */
import { ChevronRight } from "lucide-react";
import { useId, useState } from "react";
import { Link } from "#ui/controls/link.tsx";
import { CountBadge } from "#ui/display/badge.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { alertRuleProductLabel, alertRuleSummary, formatAlertValue } from "../alert-rule-texts.ts";
import { recentlyFiredRules, useAlertRules } from "../use-alert-rules.ts";

export function FiredRecentlyFeed() {
  const { data, isLoading } = useAlertRules();
  const firedRules = recentlyFiredRules(data);
  // The open state lives in this component, so it starts open again after each mount. Collapsing
  // hides the list and the empty text, but the count badge stays in the heading.
  const [isOpen, setOpen] = useState(true);
  const id = useId();
  // The empty list has three causes that need different words: the rules are still loading, they
  // ended up without data, or they loaded and none has fired.
  let emptyText = "No rule has fired yet. When one does, it shows here and under Notifications.";
  if (isLoading) emptyText = "Loading…";
  else if (!data) emptyText = "Recent alerts appear here once your rules have loaded.";
  // The list key joins plane and id, so rules from two planes that share an id stay distinct. The
  // value is compared with null and not tested for truth, so a last value of 0 is still shown.
  return (
    <Panel aria-labelledby={id}>
      <div className="flex flex-wrap items-baseline justify-between gap-x-3 px-panel py-3">
        <h2 id={id} className="font-semibold text-ink text-subhead">
          <button
            type="button"
            aria-expanded={isOpen}
            className="-ml-1 flex items-baseline gap-1 rounded-tag"
            onClick={() => setOpen(!isOpen)}
          >
            <ChevronRight
              aria-hidden="true"
              className="size-4 self-center text-ink-3 transition-transform in-aria-expanded:rotate-90"
            />
            Fired recently {firedRules.length > 0 && <CountBadge count={firedRules.length} />}
          </button>
        </h2>
        <Link href="/notifications?tab=alerts" className="text-accent-text text-label hover:underline">
          All alert notifications
        </Link>
      </div>
      {isOpen && firedRules.length === 0 && <p className="px-panel pb-4 text-copy text-ink-3">{emptyText}</p>}
      {isOpen && firedRules.length > 0 && (
        <ul>
          {firedRules.map((rule) => (
            <li key={`${rule.plane} ${rule.id}`} className="border-rule border-t px-panel py-2">
              <div className="flex items-baseline justify-between gap-3">
                <span title={rule.name} className="truncate font-medium text-copy text-ink">
                  {rule.name}
                </span>
                <RelativeTime timestamp={rule.last_triggered_at} className="shrink-0 text-ink-3 text-label" />
              </div>
              <p className="text-ink-2 text-label">
                {alertRuleSummary(rule)}
                {rule.last_value != null && ` (at ${formatAlertValue(rule.metric, rule.last_value)})`} ·{" "}
                {alertRuleProductLabel(rule)}
              </p>
            </li>
          ))}
        </ul>
      )}
    </Panel>
  );
}
