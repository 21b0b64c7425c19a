import type { ReactNode } from "react";
import type { ListingIssue } from "#core/api/records/listings.ts";
import { countOf, formatDateTime } from "#shared/format.ts";
import { Badge } from "#ui/display/badge.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { BadgeRow, Code, ListingToneBadge } from "./badges.tsx";
import { ISSUE_SEVERITIES, issueCounts, severityOf } from "./statuses.ts";
import { codeText } from "./words.ts";

const LOOK = byLayout<{ label: string; counted: boolean; code: (code: string) => ReactNode }>(
  { label: "Amazon issues", counted: false, code: (code) => `Code ${code}` },
  { label: "Issues reported by Amazon", counted: true, code: (code) => <Code>{code}</Code> },
);

export function AmazonIssueList({
  issues,
  empty = "Amazon reports no issues.",
}: {
  issues: readonly ListingIssue[];
  empty?: string;
}) {
  if (issues.length === 0) return <p className="text-ink-3">{empty}</p>;
  const { errors, warnings, info } = issueCounts(issues);
  const mostSevereFirst = Object.keys(ISSUE_SEVERITIES).flatMap((severity) =>
    issues.filter((issue) => severityOf(issue) === severity),
  );
  return (
    <div className="grid w-full gap-2">
      {LOOK.counted && (
        <p className="text-ink-3 text-label">
          {countOf(errors, "error")}, {countOf(warnings, "warning")}, {info} info
        </p>
      )}
      <ul aria-label={LOOK.label} className="grid gap-2">
        {mostSevereFirst.map((issue) => (
          <Issue key={issues.indexOf(issue)} issue={issue} />
        ))}
      </ul>
    </div>
  );
}

function Issue({ issue }: { issue: ListingIssue }) {
  const { code, exemption, exemption_expires: expires } = issue;
  const until = expires ? ` until ${formatDateTime(expires) ?? expires}` : "";
  const details = Object.entries({
    Attributes: issue.attribute_names.join(", "),
    Categories: issue.categories.map(codeText).join(", "),
    Enforcement: issue.enforcement_actions.map(codeText).join(", "),
    Exemption: exemption && codeText(exemption) + until,
  }).filter(([, value]) => value);

  return (
    <li className="grid gap-1.5 rounded-card bg-well p-3">
      <BadgeRow>
        <ListingToneBadge {...ISSUE_SEVERITIES[severityOf(issue)]} />
        {code && <span className="text-ink-2 text-label">{LOOK.code(code)}</span>}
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
