/*
 * Renders the read-only facts of one lead as rows of labels and values: its figures, its stage
 * with eligibility and supplier, and its warnings. The components keep no state. They take the
 * lead, or just its flags, and pass it through text and format helpers before drawing. Where a
 * formatter has no result, the row shows a muted note or a mark that carries the reason, so a
 * missing figure isn't mistaken for zero.
 */
import { ExternalLink } from "lucide-react";
import type { Lead } from "#core/api/records/sourcing.ts";
import { LEAD_STATUS_LABELS } from "#features/sourcing/lead-status.ts";
import { formatCurrency, formatInteger, formatPercent } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { TimeDependentText } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { getStage, LEAD_STAGE_TONES } from "../../lead-stages.ts";
import { LeadEligibility } from "../lead-marks.tsx";
import {
  explainLeadScore,
  formatLeadScore,
  leadAnalysisAge,
  leadFigureWhy,
  NO_SALES_ESTIMATE,
  sortRiskFlags,
  supplierHref,
} from "../lead-texts.ts";

/**
 * The `*:` variants style the direct children of a list, so the rows share one height without a
 * class on each of them.
 */
const ROW_STYLE = "*:min-h-8 *:py-1";
/**
 * Stands in for the cost and the sale price, which have no reason to explain, unlike the figures
 * that fall back to UnknownValue.
 */
const NOT_SET = <MutedText>Not set</MutedText>;

export function LeadNumbers({ lead }: { lead: Lead }) {
  const score = formatLeadScore(lead);
  // The headline is shown in one of two places: as the row's hint when there is a score, or as the
  // reason behind the unknown mark when there isn't.
  const { headline } = explainLeadScore(lead);
  return (
    <>
      <KeyValueList className={ROW_STYLE}>
        <KeyValueRow label="Margin">
          {formatPercent(lead.margin_pct) ?? <UnknownValue why={leadFigureWhy(lead)} />}
        </KeyValueRow>
        <KeyValueRow label="Your cost">{formatCurrency(lead.acquisition_cost) ?? NOT_SET}</KeyValueRow>
        <KeyValueRow label="Sale price">{formatCurrency(lead.sale_price) ?? NOT_SET}</KeyValueRow>
        <KeyValueRow label="Sales / month">
          {formatInteger(lead.est_monthly_sales) ?? <UnknownValue why={NO_SALES_ESTIMATE} />}
        </KeyValueRow>
        <KeyValueRow label="Score" hint={score && headline}>
          {score ?? <UnknownValue why={headline} />}
        </KeyValueRow>
      </KeyValueList>
      <p className="text-ink-3 text-label">
        <TimeDependentText getText={() => leadAnalysisAge(lead)} />
      </p>
    </>
  );
}

/**
 * Tone and label both come from getStage, not from the stored status, so the colour can't disagree
 * with the words.
 */
const LeadStageBadge = ({ lead }: { lead: Lead }) => (
  <StatusText tone={LEAD_STAGE_TONES[getStage(lead)]}>{LEAD_STATUS_LABELS[getStage(lead)]}</StatusText>
);

/**
 * The supplier row needs a name or a URL, and an empty string counts as missing. SupplierLink
 * decides for itself whether the URL becomes a link, so a row can have a name alone.
 */
export const LeadStatusDetails = ({ lead }: { lead: Lead }) => (
  <KeyValueList className={ROW_STYLE}>
    <KeyValueRow label="Stage">
      <LeadStageBadge lead={lead} />
    </KeyValueRow>
    <KeyValueRow label="Eligibility">
      <LeadEligibility lead={lead} />
    </KeyValueRow>
    {(lead.supplier_name || lead.supplier_url) && (
      <KeyValueRow label="Supplier" valueClassName="flex-nowrap items-center">
        <span className="truncate">{lead.supplier_name}</span>
        <SupplierLink address={lead.supplier_url} />
      </KeyValueRow>
    )}
  </KeyValueList>
);

function SupplierLink({ address }: { address: string | null }) {
  // The title below passes this result to `new URL`, which throws on a relative address.
  // supplierHref must therefore return an absolute URL or something falsy.
  const href = supplierHref(address);
  if (!href) return null;
  return (
    <Button asChild variant="ghost" size="xs">
      <a
        href={href}
        target="_blank"
        rel="noopener noreferrer"
        title={`Open ${new URL(href).hostname.replace(/^www\./, "")} in a new tab`}
      >
        <ExternalLink aria-hidden="true" />
        Open supplier site
      </a>
    </Button>
  );
}

export function LeadWarningsList({ flags }: { flags: Lead["risk_flags"] }) {
  const sortedFlags = sortRiskFlags(flags);
  if (sortedFlags.length === 0) return <p className="text-ink-3">No warnings for this lead.</p>;
  // The key joins label and detail, so two flags with the same label stay separate rows as long as
  // their details differ.
  return (
    <KeyValueList className={`${ROW_STYLE} *:grid-cols-[minmax(0,1fr)_auto]`}>
      {sortedFlags.map(({ label, detail, tone, severityLabel }) => (
        <KeyValueRow
          key={label + detail}
          label={
            <>
              {label}
              {detail && <span className="block text-ink-3 text-label">{detail}</span>}
            </>
          }
        >
          <StatusText tone={tone}>{severityLabel}</StatusText>
        </KeyValueRow>
      ))}
    </KeyValueList>
  );
}
