/*
 * Renders the standard body of an open flag. It reads the flag's IP lines, its collected details
 * and its section, which `sectionToFinding` turns into a title, figures and lists of reasons,
 * evidence and limitations. Parts without content are left out, and extra content from the caller
 * goes between the findings and the approval links.
 */
import type { ReactNode } from "react";
import { findingPeriodLabel, sectionToFinding } from "#features/ip-risk/findings.ts";
import { BulletList } from "#ui/display/bullet-list.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { ApprovalLinks } from "./approval-links.tsx";
import type { ProductFlag } from "./flag-model.ts";
import { FlagStatusLabel } from "./flag-status.tsx";

export function FlagDetails({ flag, children }: { flag: ProductFlag; children?: ReactNode }) {
  const { id, ip, section, details, links } = flag;
  // Stays undefined for a flag that was built only from checks or risk flags, which then shows
  // just its details and links.
  const finding = section && sectionToFinding(section);
  const period = findingPeriodLabel(section?.period_days);
  // The IP flag already shows the complaints result in its own line at the top, so evidence that
  // starts with "Reported-complaints list:" would say it twice. Other flags keep all their
  // evidence.
  const isNewEvidence = (line: string) => id !== "ip" || !/^Reported-complaints list:/i.test(line);
  // The set removes a detail equal to the finding's title, which also keeps the paragraph keys
  // unique. The filter drops the undefined title of a flag without a section.
  return (
    <>
      {ip && <IpChecksLines ip={ip} />}
      {[...new Set([finding?.title, ...details])].filter(Boolean).map((text) => (
        <p key={text} className="max-w-[90ch]">
          {text}
        </p>
      ))}
      {finding && id !== "ip" && finding.metrics.length > 0 && (
        <div>
          <PanelSubhead as="h4">Key figures</PanelSubhead>
          <dl className="flex flex-wrap gap-x-8 gap-y-2">
            {finding.metrics.map(({ key, label, value }) => (
              <div key={key}>
                <dt className="text-ink-3 text-label">{label}</dt>
                <dd className="font-medium text-ink">{value}</dd>
              </div>
            ))}
          </dl>
        </div>
      )}
      {finding && (
        <div className="grid gap-x-8 gap-y-2 empty:hidden @3xl:grid-cols-3">
          <FlagDetailList title="Why" lines={finding.why} />
          <FlagDetailList
            title={period ? `Evidence · ${period}` : "Evidence"}
            lines={finding.evidence.filter(isNewEvidence)}
          />
          <FlagDetailList title="Limitations" lines={finding.limitations} />
        </div>
      )}
      {children}
      <ApprovalLinks links={links} />
    </>
  );
}

/**
 * Renders nothing for an empty list. If all three lists are empty, the surrounding grid has no
 * children and its `empty:hidden` class removes the gap.
 */
const FlagDetailList = ({ title, lines }: { title: string; lines: readonly string[] }) =>
  lines.length > 0 && (
    <div>
      <PanelSubhead as="h4">{title}</PanelSubhead>
      <BulletList items={lines} />
    </div>
  );

const IpChecksLines = ({ ip }: { ip: NonNullable<ProductFlag["ip"]> }) => (
  <ul aria-label="IP checks" className="grid gap-2">
    {[ip.complaints, ip.patterns].map(({ status, text, note }) => (
      <li key={text} className="grid grid-cols-[4.5rem_minmax(0,1fr)] gap-x-3">
        <FlagStatusLabel status={status} />
        <span className="sr-only">: </span>
        <span className="font-medium text-ink">{text}</span>
        {note && <span className="col-start-2 text-ink-3 text-label">{note}</span>}
      </li>
    ))}
  </ul>
);
