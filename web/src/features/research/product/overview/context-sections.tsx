import { useQuery } from "@tanstack/react-query";
import { ArrowRight } from "lucide-react";
import { notesQuery } from "#core/api/queries.ts";
import type { ProductOpportunity } from "#core/api/records/research.ts";
import { opportunityWithheldText } from "#features/profit/product-helpers.ts";
import { leadLink } from "#features/sourcing/lead-saved.ts";
import { useLeadOf } from "#features/sourcing/use-lead-of.ts";
import { countOf, formatDate, formatInteger, humanizeLabel } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { LEAD_STATUS_LABELS } from "#ui/product/lead-status.ts";
import { failureText } from "#ui/status/failure-toasts.ts";
import { Muted } from "#ui/status/quiet-line.tsx";
import { weightText } from "../product-words.ts";
import { ScoreBar } from "../score-bar.tsx";
import { FigureRows, HeadlineFigure, type Opens, OverviewSection } from "./overview-parts.tsx";

export function OpportunitySummarySection({
  opportunity,
  onOpen,
}: Opens & { opportunity: ProductOpportunity }) {
  const { confidence, components, missing } = opportunity;
  const withheld = opportunityWithheldText(opportunity);
  const score = withheld ? null : opportunity.score;
  return (
    <OverviewSection
      quiet
      title="Opportunity"
      description="A 0–100 triage score, not a forecast."
      tab="opportunity"
      onOpen={onOpen}
    >
      <HeadlineFigure
        label="Score"
        value={formatInteger(score)}
        unknown={withheld ?? "No score yet"}
        caption={`out of 100 · ${confidence} confidence`}
      />
      {score != null && <ScoreBar label="Opportunity score" score={score} />}
      {components.length > 0 && (
        <FigureRows
          aria-label="Factors"
          rows={components.slice(0, 3).map((factor) => ({
            label: humanizeLabel(factor.key),
            value: formatInteger(factor.score),
            detail: weightText(factor.weight),
          }))}
        />
      )}
      {missing.length > 0 && (
        <p className="text-ink-3 text-label">Left out (no data): {missing.map(humanizeLabel).join(", ")}</p>
      )}
    </OverviewSection>
  );
}

/** Left-aligned, because browsers don't show an ellipsis when they cut off right-aligned text. */
const CUT_NOTE = "wrap-anywhere text-left";

export function NotesSummarySection({ asin, onOpen }: Opens & { asin: string }) {
  const { data: lead, error } = useLeadOf(asin);
  const notes = useQuery(notesQuery(asin));
  const written = notes.data?.toSorted((a, b) => b.created_at.localeCompare(a.created_at)) ?? [];
  const [newest] = written;
  return (
    <OverviewSection
      quiet
      title="Your notes"
      description="Your team's notes on it, and its lead."
      tab="notes"
      onOpen={onOpen}
    >
      <KeyValueList>
        <KeyValueRow
          label="Lead"
          detail={
            lead?.notes && <span className={`ml-auto w-fit ${CUT_NOTE} line-clamp-3`}>{lead.notes}</span>
          }
        >
          {lead ? (
            <Button asChild variant="link">
              <Link href={leadLink(lead, lead.plane)}>
                {LEAD_STATUS_LABELS[lead.status ?? "discovered"]}
                <ArrowRight aria-hidden="true" />
              </Link>
            </Button>
          ) : (
            <Absent read={{ data: lead === null, error }} loading="Checking…" none="Not saved as a lead" />
          )}
        </KeyValueRow>
        <KeyValueRow
          label={newest ? `Latest of ${countOf(written.length, "note")}` : "Notes"}
          detail={formatDate(newest?.created_at)}
        >
          {newest ? (
            <span className={`${CUT_NOTE} line-clamp-2`}>{newest.body}</span>
          ) : (
            <Absent read={notes} loading="Loading…" none="No notes yet" />
          )}
        </KeyValueRow>
      </KeyValueList>
    </OverviewSection>
  );
}

interface AbsentProps {
  read: { data: unknown; error: unknown };
  loading: string;
  none: string;
}

/**
 * Says why a section is empty. If the request failed, shows the error, so that it doesn't look as if there were no
 * data.
 */
function Absent({ read: { data, error }, loading, none }: AbsentProps) {
  if (!data && error) return <PlainUnknownValue why={failureText(error)} />;
  return <Muted>{data ? none : loading}</Muted>;
}
