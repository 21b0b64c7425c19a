/*
 * Summarises one Keepa research run and offers what can be done next: research the brand again,
 * export its products or open the report built from the user's own Amazon observations. The
 * figures are read from the profile, while the research handle and the export callback come from
 * the parent, so this tab holds no state.
 */
import { Download, FileText } from "lucide-react";
import { formatDateTime, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { StatGrid } from "#ui/display/stat-grid.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { getBrandReportUrl } from "../parts/brand-actions.ts";
import type { KeepaBrandResearch } from "../parts/use-keepa-brand-research.ts";
import { KeepaStat, type ProfileProps } from "./keepa-stat.tsx";
import { KeepaBrandResearchButton } from "./research-button.tsx";

/**
 * `research` is passed on whole to the button, which uses it both to start a run and to see
 * whether one is in progress for this brand.
 */
export function ReportsTab({
  profile,
  research,
  onExport,
}: ProfileProps & { research: KeepaBrandResearch; onExport: () => void }) {
  // The same brand name feeds the new research, the report link and the text below, so they all
  // refer to the brand of the profile on display.
  const { brand } = profile;
  // "Kept until" is fixed text and isn't calculated from `researched_at`. If the retention period
  // changes, this wording has to be changed by hand.
  return (
    <Panel title="This research">
      <StatGrid cols={4}>
        <KeepaStat size="sm" label="Researched" value={formatDateTime(profile.researched_at)} />
        <KeepaStat size="sm" label="Keepa tokens" value={formatInteger(profile.tokens)} />
        <KeepaStat size="sm" label="Products sampled" value={formatInteger(profile.products.length)} />
        <KeepaStat size="sm" label="Kept until" value="30 days after research" />
      </StatGrid>
      <div className="flex flex-wrap gap-2 not-last:mb-4">
        <KeepaBrandResearchButton label="Research again" brand={brand} research={research} />
        <Button variant="primary" onClick={onExport}>
          <Download aria-hidden="true" />
          Export products (CSV)
        </Button>
        <LinkButton href={getBrandReportUrl(brand)}>
          <FileText aria-hidden="true" />
          Report on your Amazon observations
        </LinkButton>
      </div>
      <p className="max-w-[100ch] text-ink-3 text-label">
        That report uses what your own Amazon account has observed for {brand}, not this Keepa research, so
        its products and figures can differ, and it is empty if your account hasn't seen the brand. To keep
        this Keepa research, export its products as CSV.
      </p>
    </Panel>
  );
}
