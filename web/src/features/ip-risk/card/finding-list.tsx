/*
 * Renders the findings of an assessment as a list of native disclosure elements: the title, label
 * and tone stay visible, and the summary and details appear on opening. `ipRiskFindingSections`
 * builds the rows, so this component only lays them out and picks the one that starts open. No
 * React state tracks what is open, because the browser does that and the chevron turns through its
 * `group-open` class.
 */
import { ChevronDown } from "lucide-react";
import type { IpRiskAssessment } from "#core/api/records/ip-risk.ts";
import { BulletList } from "#ui/display/bullet-list.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { ExplainText } from "#ui/overlay/explain.tsx";
import { ipRiskFindingSections } from "../wording/finding-sections.ts";

interface IpRiskFindingListProps {
  assessment: IpRiskAssessment;
  /** Whether unusual seller exits are expanded when the list first appears. */
  openFirst?: boolean;
}

/**
 * Despite its name, `openFirst` doesn't open whichever row comes first. It opens the `seller_exit`
 * row, wherever that is, and only if its tone is `warn`.
 */
export function IpRiskFindingList({ assessment, openFirst = false }: IpRiskFindingListProps) {
  const rows = ipRiskFindingSections(assessment);
  // Avoids leaving an empty list named Findings for screen readers to announce.
  if (rows.length === 0) return null;
  return (
    <ul aria-label="Findings" className="divide-y divide-rule">
      {rows.map(({ key, level, title, help, label, tone, summary, details }) => (
        <li key={key} data-finding={key} data-level={level}>
          <details open={openFirst && key === "seller_exit" && tone === "warn"} className="group/finding">
            <summary className="flex cursor-pointer list-none items-center gap-3 rounded-tag py-2 outline-focus focus-visible:outline-2">
              <span className="w-40 shrink-0 text-ink-2">
                <ExplainText why={help}>{title}</ExplainText>
              </span>
              <StatusText tone={tone} className="flex-1">
                {label}
              </StatusText>
              <ChevronDown
                aria-hidden="true"
                className="size-3.5 shrink-0 text-ink-3 transition-transform group-open/finding:rotate-180"
              />
            </summary>
            <div className="grid gap-1 pb-3 text-ink-2">
              <p>{summary}</p>
              <BulletList items={details} className="text-ink-2" />
            </div>
          </details>
        </li>
      ))}
    </ul>
  );
}
