/*
 * Lists the issues that Amazon reports for a listing, grouped by severity, with a card for each.
 * The summary counts and the grouping both rely on `getSeverity`, which treats any unlisted
 * severity as INFO, so no issue is lost between the groups. The layout decides the list's label,
 * whether counts are shown and how an issue's code looks.
 */
import type { ReactNode } from "react";
import type { ListingIssue } from "#core/api/records/listings.ts";
import { formatCount, formatDateTime } from "#shared/format.ts";
import { Badge } from "#ui/display/badge.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { BadgeRow, Code, ListingToneBadge } from "./badges.tsx";
import { formatCode } from "./format.ts";
import { getSeverity, ISSUE_SEVERITIES, issueCounts } from "./statuses.ts";

/**
 * The first set is Sleek's.
 */
const LIST_OPTIONS = byLayout<{
  label: string;
  showsCounts: boolean;
  renderCode: (code: string) => ReactNode;
}>(
  { label: "Amazon issues", showsCounts: false, renderCode: (code) => `Code ${code}` },
  { label: "Issues reported by Amazon", showsCounts: true, renderCode: (code) => <Code>{code}</Code> },
);

export function AmazonIssueList({
  issues,
  empty = "Amazon reports no issues.",
}: {
  issues: readonly ListingIssue[];
  empty?: string;
}) {
  // Returns early so that an empty list shows a sentence instead of zero counts and a list without
  // items.
  if (issues.length === 0) return <p className="text-ink-3">{empty}</p>;
  const { errors, warnings, info } = issueCounts(issues);
  // The keys are in the order ERROR, WARNING, INFO, and `filter` keeps the given order within each
  // group: INFO a, ERROR b, ERROR c becomes b, c, a. The issues remain the same objects, which is
  // why `indexOf` can find their original positions for the React keys.
  const sortedIssues = Object.keys(ISSUE_SEVERITIES).flatMap((severity) =>
    issues.filter((issue) => getSeverity(issue) === severity),
  );
  return (
    <div className="grid w-full gap-2">
      {LIST_OPTIONS.showsCounts && (
        <p className="text-ink-3 text-label">
          {formatCount(errors, "error")}, {formatCount(warnings, "warning")}, {info} info
        </p>
      )}
      <ul aria-label={LIST_OPTIONS.label} className="grid gap-2">
        {sortedIssues.map((issue) => (
          <Issue key={issues.indexOf(issue)} issue={issue} />
        ))}
      </ul>
    </div>
  );
}

function Issue({ issue }: { issue: ListingIssue }) {
  const { code, exemption, exemption_expires: expires } = issue;
  // Starts with a space because it is appended to the exemption. A date that can't be formatted is
  // shown as received.
  const expiryText = expires ? ` until ${formatDateTime(expires) ?? expires}` : "";
  // Empty lists join to "" and a missing exemption is falsy, so the filter drops their rows. An
  // expiry without an exemption isn't shown either, since `&&` applies to the whole sum.
  const details = Object.entries({
    Attributes: issue.attribute_names.join(", "),
    Categories: issue.categories.map(formatCode).join(", "),
    Enforcement: issue.enforcement_actions.map(formatCode).join(", "),
    Exemption: exemption && formatCode(exemption) + expiryText,
  }).filter(([, value]) => value);

  return (
    <li className="grid gap-1.5 rounded-card bg-well p-3">
      <BadgeRow>
        <ListingToneBadge {...ISSUE_SEVERITIES[getSeverity(issue)]} />
        {code && <span className="text-ink-2 text-label">{LIST_OPTIONS.renderCode(code)}</span>}
        {issue.enforcement_labels.map((label) => (
          <Badge key={label} variant="outline">
            {label}
          </Badge>
        ))}
      </BadgeRow>
      <p className="text-ink">{issue.message}</p>
      {details.length > 0 && (
        <dl className="grid grid-cols-[auto_minmax(0,1fr)] gap-x-3 gap-y-0.5 text-ink-2 text-label">
          {details.map(([label, value]) => (
            <div key={label} className="contents">
              <dt>{label}</dt>
              <dd className="wrap-anywhere text-ink">{value}</dd>
            </div>
          ))}
        </dl>
      )}
      {issue.hint && <p className="text-ink-2 text-label">How to fix: {issue.hint}</p>}
    </li>
  );
}
